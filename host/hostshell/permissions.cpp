#include "host/hostshell/permissions.h"

#include "host/small/statereset.h"

#include <deque>
#include <set>
#include <utility>

namespace {

struct State {
    std::set<std::pair<std::int32_t, std::int32_t>> refused;
    std::set<std::int32_t> notApproved;
    std::deque<PermissionCheck> checks;
};
State& Permissions() {
    static State state;
    return state;
}

void Remember(const PermissionCheck& check) {
    constexpr std::size_t maxRemembered = 1000;
    auto& checks = Permissions().checks;
    if (checks.size() == maxRemembered) checks.pop_front();
    checks.push_back(check);
}

} // namespace

bool FeaturePermissionAvailable(std::int32_t feature, std::int32_t action, bool showReason) {
    Remember({feature, action, false, showReason});
    return !Permissions().refused.contains({feature, action});
}

Util::Status ApproveLaunchFeature::ApproveAll() const {
    Remember({m_feature, m_action, true, m_showReason});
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

std::vector<PermissionCheck> PermissionChecks() { return {Permissions().checks.begin(), Permissions().checks.end()}; }

void ResetPermissions() { Permissions() = {}; }

const StateReset stateReset(ResetPermissions);
