#include "host/hostshell/permissions.h"

#include "host/small/statereset.h"

#include <deque>
#include <set>
#include <utility>

namespace {

struct State {
    std::set<std::pair<std::int32_t, std::int32_t>> refused;
    std::set<std::int32_t> notApproved;
    std::deque<PermissionQuestion> asked;
};
State& Permissions() {
    static State state;
    return state;
}

void Remember(const PermissionQuestion& question) {
    auto& asked = Permissions().asked;
    if (asked.size() == 1000) asked.pop_front();
    asked.push_back(question);
}

} // namespace

bool FeaturePermissionAvailable(std::int32_t feature, std::int32_t action, bool tell) {
    Remember({feature, action, false, tell});
    return !Permissions().refused.contains({feature, action});
}

Util::Status ApproveLaunchFeature::ApproveAll() const {
    Remember({m_feature, m_action, true, m_tell});
    return Permissions().notApproved.contains(m_feature) ? Util::Status::GetFailed() : Util::Status::GetSucceeded();
}

void SetPermission(std::int32_t feature, std::int32_t action, bool granted) {
    if (granted) Permissions().refused.erase({feature, action});
    else Permissions().refused.insert({feature, action});
}

void SetLaunchApproval(std::int32_t feature, bool approved) {
    if (approved) Permissions().notApproved.erase(feature);
    else Permissions().notApproved.insert(feature);
}

std::vector<PermissionQuestion> PermissionsAsked() { return {Permissions().asked.begin(), Permissions().asked.end()}; }

void ResetPermissions() { Permissions() = {}; }

const StateReset stateReset(ResetPermissions);
