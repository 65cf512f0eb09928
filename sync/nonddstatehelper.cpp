#include "sync/nonddstatehelper.h"

#include "foundation/payrollstatus.h"
#include "host/corekit/log.h"
#include "host/hostbase/switches.h"
#include "host/small/statereset.h"
#include "host/storedsettings/dbpreferences.h"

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

void Track(const std::string& accessPoint, const std::string& message) {
    PayrollStatus::PayrollQuickLogToSplunkAndDataLake("PAYROLL_NONDD", "COMPLETE_WORKFLOW", accessPoint, message);
}

std::int32_t DefaultThreshold(const std::string& accessPoint) {
    return accessPoint == "POST_PAYCHECK_CREATION" ? 10 : 50; // other triggers run with no user waiting
}

// Parses an unsigned integer; returns no value for any other text.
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

void NonDDStateHelper::SetNonDDState(NonDDState state) {
    try {
        const std::string name = NameOf(state);
        DBPreferences::SetCompanyDBPreference(statePreference, name);
        Track(m_accessPoint, "NonDDState=" + name);
        Log::Trace("NonDDStateHelper::SetNonDDState: setting state to %s", name);
    } catch (...) {
        Log::EncounteredException("NonDDStateHelper::SetNonDDState");
    }
}

void NonDDStateHelper::Reset(bool allEmployeesMarked) {
    try {
        if (!allEmployeesMarked) SetNonDDState(NOT_STARTED);
        const char* last = allEmployeesMarked ? allRecordsMarked : "";
        DBPreferences::SetCompanyDBPreference("NON_DD_ACTIVE_EMPLOYEES_RECNUM", last);
        DBPreferences::SetCompanyDBPreference("NON_DD_INACTIVE_EMPLOYEES_RECNUM", last);
        DBPreferences::SetCompanyDBPreference("NON_DD_PAYCHECK_START_TIMESTAMP", "");
    } catch (...) {
        Log::EncounteredException("NonDDStateHelper::Reset");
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
    Track(m_accessPoint, "ACCESS_POINT_SET");
    Log::Trace("NonDDStateHelper: trigger point set to %s", m_accessPoint);
}

const StateReset stateReset([] { NonDDStateHelper::GetInstance().SetAccessPoint(""); });
