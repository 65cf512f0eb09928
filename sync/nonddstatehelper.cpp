#include "sync/nonddstatehelper.h"

#include "host/corekit/log.h"
#include "host/hostbase/clocktime.h"
#include "host/hostbase/switches.h"
#include "host/small/statereset.h"
#include "host/storedsettings/dbpreferences.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/transactionguards.h"
#include "sync/markingsupport.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <optional>

namespace {

// Indexed by state.
constexpr std::array stateNames{
    "NOT_STARTED", "PAYROLL_ITEMS_MARKED", "ALL_EMPLOYEES_MARKED", "HISTORICAL_PAYCHECKS_MARKED", "COMPLETED",
};
constexpr char statePreference[] = "NON_DD_STATE";

const char* NameOf(NonDDState state) {
    return state >= NOT_STARTED && state <= COMPLETED ? stateNames[static_cast<std::size_t>(state)] : stateNames[0];
}

NonDDState StateOf(const std::string& name) {
    const auto found = std::ranges::find(stateNames, name);
    return found == stateNames.end() ? NOT_STARTED : static_cast<NonDDState>(found - stateNames.begin());
}

bool Store(const char* preference, const char* value) {
    return DBPreferences::SetCompanyDBPreference(preference, value).Succeeded();
}

std::int32_t DefaultThreshold(const std::string& accessPoint) {
    constexpr std::int32_t whileUserWaits = 10;
    constexpr std::int32_t inBackground = 50;
    return accessPoint == "POST_PAYCHECK_CREATION" ? whileUserWaits : inBackground;
}

// Returns the value of the switch if it is an unsigned integer.
std::optional<std::int32_t> SwitchedThreshold(const char* key, const char* operation, Log::Place place = {}) {
    std::optional<std::int32_t> threshold;
    try {
        const std::string value = KillSwitchHelper::getInstance().GetKeyValueFromIniOrDCE("NonDD", key);
        if (value.find_first_not_of("0123456789") != value.npos) return std::nullopt;
        std::int32_t number = 0;
        if (std::from_chars(value.data(), value.data() + value.size(), number).ec == std::errc()) threshold = number;
    } catch (...) {
        Log::EncounteredException(operation, place);
    }
    return threshold;
}

// The start is kept aside, because the paychecks written before a restart are new also after it.
bool EmptyPaycheckStart() {
    const ReadWatch reads;
    const std::string start = CompanyPreference(nonDDPaycheckStart);
    if (reads.Failed()) return false;
    return (start.empty() || Store(nonDDFormerStart, start.c_str())) && Store(nonDDPaycheckStart, "");
}

} // namespace

NonDDStateHelper& NonDDStateHelper::GetInstance() {
    static NonDDStateHelper helper;
    return helper;
}

NonDDState NonDDStateHelper::GetNonDDState() {
    NonDDState state = NOT_STARTED;
    try {
        std::string name;
        if (!DBPreferences::GetCompanyDBPreference(statePreference, name).Succeeded()) return NOT_STARTED;
        state = StateOf(name);
        Log::Trace("NonDDStateHelper::GetNonDDState: current state = %s", name);
    } catch (...) {
        Log::EncounteredException("NonDDStateHelper::GetNonDDState");
    }
    return state;
}

bool NonDDStateHelper::SetNonDDState(NonDDState state) {
    try {
        const std::string name = NameOf(state);
        if (!Store(statePreference, name.c_str())) return false;
        TrackNonDD("COMPLETE_WORKFLOW", "NonDDState=" + name);
        Log::Trace("NonDDStateHelper::SetNonDDState: setting state to %s", name);
        return true;
    } catch (...) {
        Log::EncounteredException("NonDDStateHelper::SetNonDDState");
        return false;
    }
}

bool NonDDStateHelper::Reset(bool allEmployeesMarked) {
    try {
        RollbackOnExit transaction; // a late state without its start time would never mark a paycheck again
        if (!transaction || (!allEmployeesMarked && !SetNonDDState(NOT_STARTED))) return false;
        const char* last = allEmployeesMarked ? allRecordsMarked : "";
        return Store(nonDDActiveProgress, last) && Store(nonDDInactiveProgress, last) && EmptyPaycheckStart() &&
               transaction.Commit();
    } catch (...) {
        Log::EncounteredException("NonDDStateHelper::Reset");
        return false;
    }
}

std::uint32_t NonDDStateHelper::GetEmployeeMarkingThreshold() const {
    const auto threshold =
        SwitchedThreshold("EmployeeMarkingThreshold", "NonDDStateHelper::GetEmployeeMarkingThreshold");
    if (!threshold) return static_cast<std::uint32_t>(DefaultThreshold(m_accessPoint));
    Log::Trace("NonDDStateHelper::GetEmployeeMarkingThreshold: Employee Marking Threshold set to %d.", *threshold);
    return static_cast<std::uint32_t>(*threshold);
}

std::int32_t NonDDStateHelper::GetPaycheckMarkingThreshold() const {
    return SwitchedThreshold("PaycheckMarkingThreshold", "NonDDStateHelper::GetPaycheckMarkingThreshold")
        .value_or(DefaultThreshold(m_accessPoint));
}

void NonDDStateHelper::SetAccessPoint(Util::TString accessPoint) {
    m_accessPoint = accessPoint.str();
    TrackNonDD("COMPLETE_WORKFLOW", "ACCESS_POINT_SET");
    Log::Trace("NonDDStateHelper: trigger point set to %s", m_accessPoint);
}

const StateReset stateReset([] { NonDDStateHelper::GetInstance().SetAccessPoint(""); });
