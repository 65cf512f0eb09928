#include "host/windows/alertstore.h"

#include "host/small/statereset.h"

#include <utility>

namespace {

using Key = std::pair<std::string, std::string>;

struct State {
    std::map<Key, std::map<std::string, std::string>> alerts;
    std::vector<std::string> items;
    bool evaluator = true;
    HRESULT error = S_OK;
};
State& Store() {
    static State state;
    return state;
}

Key KeyOf(const char* profile, const char* name) {
    return {profile && *profile ? profile : payrollAlertProfile, name ? name : ""};
}

void CheckStore() {
    if (FAILED(Store().error)) RaiseComError(Store().error);
}

} // namespace

void AlertStore::AddAlert(const char* profile, const char* name, std::map<std::string, std::string> values) {
    Store().alerts[KeyOf(profile, name)] = std::move(values);
}

bool AlertStore::AlertExists(const char* profile, const char* name) {
    CheckStore();
    return Store().alerts.contains(KeyOf(profile, name));
}

std::vector<std::string> AlertStore::Items(const char*, const char*, const char*, const char*, std::int32_t) {
    CheckStore();
    return Store().items;
}

bool AlertStore::ConditionEvaluatorFound() { return Store().evaluator; }

void AlertStore::SetItems(std::vector<std::string> items) { Store().items = std::move(items); }

void AlertStore::SetConditionEvaluator(bool found) { Store().evaluator = found; }

void AlertStore::Fail(HRESULT error) { Store().error = error; }

std::map<std::string, std::string> AlertStore::Values(const char* profile, const char* name) {
    const auto found = Store().alerts.find(KeyOf(profile, name));
    return found == Store().alerts.end() ? std::map<std::string, std::string>() : found->second;
}

void AlertStore::Reset() { Store() = {}; }

const StateReset stateReset(AlertStore::Reset);
