#include "rules/employeejobtitlefieldmandatehelper.h"

#include "foundation/fields.h"
#include "foundation/payrolltracking.h"
#include "host/corekit/log.h"
#include "host/corekit/remoteconfig.h"
#include "host/corekit/text.h"
#include "host/filingbridge/subscriptionstatus.h"
#include "host/hostbase/states.h"
#include "host/hostbase/switches.h"
#include "host/recordstore/records.h"
#include "host/wageassets/resources.h"
#include "host/wagecalc/employee.h"
#include "resources/texts/employeedetails.h"
#include "resources/texts/paychecks.h"
#include "resources/texts/statenames.h"
#include "rules/mandatedstates.h"
#include "service/payrollstatus.h"
#include "service/putils.h"

#include <exception>

namespace {

using Mandate = EmployeeJobTitleFieldMandateHelper;
using Details = JobTitleMandateStateDetails;

constexpr char section[] = "JobTitleMandateInitiative";

void AddForm(Details& details, const Util::TString& state, const std::string& form, const std::string& effectiveDate) {
    details.m_FormEffectiveDates.emplace(form, effectiveDate);
    details.m_StateForms[state].push_back(form);
}

Details DefaultDetails() {
    Details details;
    AddForm(details, defaultMandatedState, "WVUC-A-154", "04/01/2024");
    return details;
}

Details ReadDetails(const std::string& state) {
    Details details;
    std::string present;
    FileSystem::DCE::GetValue2(section, state, present);
    if (present.empty()) return details;
    const auto read = [&](const char* key) {
        std::string value;
        FileSystem::DCE::GetValue3(section, state, key, value);
        return value;
    };
    details.m_VisualCueEnabled = read("VisualCueEnabled") != "0";
    details.m_EmployeePopUpEnabled = read("EmployeePopUpEnabled") != "0";
    details.m_AsteriskEnabled = read("AsteriskEnabled") != "0";
    const Util::TString forms = read("FormIDs_EffectiveDate"); // "FORM:DATE,FORM:DATE"
    if (forms.IsEmpty()) {
        Log::Trace("EmployeeJobTitleFieldMandateHelper::InitializeJobTitleMandateMap: %s has no forms mandated Job "
                   "Title for PSID=%s.",
                   state, GetPsid());
    }
    std::vector<Util::TString> pairs;
    forms.Tokenize(",", pairs);
    for (const Util::TString& pair : pairs) {
        if (const std::vector<std::string> pieces = SplitList(pair, ':'); pieces.size() >= 2) {
            AddForm(details, state, pieces[0], pieces[1]);
        } else {
            Log::Trace("EmployeeJobTitleFieldMandateHelper::InitializeJobTitleMandateMap: Could not tokenize Form ID "
                       "%s for Company with PSID=%s.",
                       pair, GetPsid());
        }
    }
    return details;
}

} // namespace

Util::TString ReadMandatedStates() {
    return KillSwitchHelper::getInstance().GetKeyValueFromIniOrDCE(section, "MandatedStates");
}

std::vector<std::string> SplitList(Util::TextView text, char separator) {
    std::vector<std::string> fields;
    for (const std::string_view field : Fields(text, separator)) {
        if (!field.empty()) fields.emplace_back(field);
    }
    return fields;
}

// --- the configuration

void Mandate::InitializeJobTitleMandateStateMap() try {
    const KillSwitchHelper& switches = KillSwitchHelper::getInstance();
    m_IsJobTitleInOFXEnabled = switches.IsFeatureEnabled(section, "EmployeeJobTitleInOFXEnabled");
    m_IsJobTitleMandateEnabled = switches.IsFeatureEnabled(section, "IsMandateEnabledForAnyState");
    if (!m_IsJobTitleMandateEnabled) {
        Log::Trace("EmployeeJobTitleFieldMandateHelper::InitializeJobTitleMandateMap: IsMandateEnabledForAnyState is "
                   "set to 0 in DCE for PSID=%s.",
                   GetPsid());
        return;
    }
    const Util::TString states = ReadMandatedStates();
    if (states.IsEmpty()) m_JobTitleStateMap.emplace(defaultMandatedState, DefaultDetails());
    for (const std::string& state : SplitList(states, ',')) m_JobTitleStateMap.emplace(state, ReadDetails(state));
} catch (const std::exception& error) {
    Log::Error("EmployeeJobTitleFieldMandateHelper::InitializeJobTitleMandateMap: Exception while fetching Job Title "
               "Details for Company with PSID=%s from DCE: %s",
               GetPsid(), error.what());
}

void Mandate::ResetJobTitleStateMap() {
    *this = Mandate();
    InitializeJobTitleMandateStateMap();
}

bool Mandate::IsStateInListOfMandatedStates(const VxEnumerations::StateType& state, Util::TString& stateName) const {
    stateName = StateNameFromStateType(state);
    return m_JobTitleStateMap.contains(stateName);
}

std::vector<std::string> Mandate::GetStateFormList(const Util::TString& stateName) const {
    const auto state = m_JobTitleStateMap.find(stateName);
    if (state == m_JobTitleStateMap.end() || !state->second.m_StateForms.contains(stateName)) return {};
    return state->second.m_StateForms.at(stateName);
}

Util::TString Mandate::GetStateFormListAsString(const Util::TString& stateName) const {
    std::string joined;
    for (const std::string& form : GetStateFormList(stateName)) joined += (joined.empty() ? "" : ",") + form;
    return joined;
}

// --- employees and forms

bool Mandate::IsEmployeeWorkStateInDCEAndMissingJobTitle(const CPayrollEmployee* employee,
                                                         const JobTitleFeature& feature) const {
    if (!m_IsJobTitleMandateEnabled) {
        Log::Trace("EmployeeJobTitleFieldMandateHelper::IsEmployeeWorkStateInDCEAndMissingJobTitle: Job Title is not "
                   "mandated for any state for Company with PSID=%s.",
                   GetPsid());
        return false;
    }
    if (!employee) {
        Log::Error("EmployeeJobTitleFieldMandateHelper::IsEmployeeWorkStateInDCEAndMissingJobTitle: cEmp is null for "
                   "Company with PSID=%s",
                   GetPsid());
        return false;
    }
    Util::TString stateName;
    if (!IsStateInListOfMandatedStates(employee->GetStateWorked(), stateName)) return false;
    if (feature != Asterisk && !employee->GetHrJobTitle().IsEmpty()) return false;
    const Details& details = m_JobTitleStateMap.at(stateName);
    switch (feature) {
    case VisualCue: return details.m_VisualCueEnabled;
    case EmployeePopUp: return details.m_EmployeePopUpEnabled;
    case Asterisk: return details.m_AsteriskEnabled;
    }
    return true;
}

bool Mandate::IsAnyEmpMissingJobTitleAndPaidInPeriod(const DateType32& periodStart, const DateType32& periodEnd,
                                                     const DateType32& effectiveDate,
                                                     const VxEnumerations::StateType& state) const try {
    const EdListTag* const list = EdListTypeToList(nameList);
    if (!list) {
        Log::Error("EmployeeJobTitleFieldMandateHelper::IsAnyEmpMissingJobTitleAndPaidInPeriod: pList is null for "
                   "PSID=%s.",
                   GetPsid());
        return false;
    }
    Util::TString stateName;
    if (!IsStateInListOfMandatedStates(state, stateName)) return false;
    for (const CPayrollEmployee& employee : Records<CPayrollEmployee>(EmployeeView, ShowInactive)) {
        if (employee.GetStateWorked() != state || !employee.GetHrJobTitle().IsEmpty()) continue;
        if (!employee.GetIsHidden()) return true;
        if (periodStart >= effectiveDate && employee.HasPayChecksInAPeriod(periodStart, periodEnd)) return true;
    }
    return false;
} catch (const std::exception& error) {
    Log::Error("EmployeeJobTitleFieldMandateHelper::IsAnyEmpMissingJobTitleAndPaidInPeriod: Exception while checking "
               "if employee is missing Job Title: %s",
               error.what());
    return false;
}

bool Mandate::ShouldShowFormPopup(const Util::TString& formId, const VxEnumerations::StateType& state,
                                  const DateType32& periodStart, const DateType32& periodEnd) const {
    if (!m_IsJobTitleMandateEnabled) {
        Log::Trace("EmployeeJobTitleFieldMandateHelper::ShouldShowFormPopup: Job Title is not mandated for any state "
                   "for Company with PSID=%s.",
                   GetPsid());
        return false;
    }
    Util::TString stateName;
    if (!IsStateInListOfMandatedStates(state, stateName)) return false;
    const auto& dates = m_JobTitleStateMap.at(stateName).m_FormEffectiveDates;
    if (dates.empty()) return false;
    DateType32 effectiveDate;
    if (!dates.contains(formId) || !StringToDate(dates.at(formId), effectiveDate)) {
        Log::Trace("EmployeeJobTitleFieldMandateHelper::ShouldShowFormPopup: %s form has not mandated Job Title for "
                   "Company with PSID=%s.",
                   formId, GetPsid());
        return false;
    }
    return IsAnyEmpMissingJobTitleAndPaidInPeriod(periodStart, periodEnd, effectiveDate, state);
}

// --- the message

MessageReturnTag Mandate::ShowPopup(const bool& allowLater, const bool& fromEmployeeForm,
                                    const VxEnumerations::StateType& state, const Util::TString& formList) const {
    Util::TString message; // HTML, and the form IDs come from the remote configuration
    message.Format(ResourceText(fromEmployeeForm ? text::JobTitleNeeded : text::JobTitlesNeeded),
                   ResourceText(textlist::StateNames.Entry(state)), Util::XMLEncode(formList));
    Choice choice{.module = GetVXWinInstance(),
                  .icon = IconWarning,
                  .buttonSet = ButtonSet::Labelled,
                  .list = textlist::EmployeeDetails.number,
                  .caption = fromEmployeeForm ? text::JobTitleNeededCaption : text::JobTitlesNeededCaption,
                  .buttons = {text::AddJobTitleNowButton},
                  .text = message};
    if (allowLater) choice.buttons.emplace_back(text::AddJobTitleLaterButton);
    const MessageReturnTag answer = MessageContextContainer({HERE}).VXMSG_MessageOHTML(choice);
    TrackEvent(answer == addJobTitleNow ? "ADD_NOW" : "MAYBE_LATER",
               fromEmployeeForm ? "EDIT_EMPLOYEE_FORM" : "FILE_FORM", "");
    return answer;
}

void Mandate::TrackEvent(Util::TString userAction, Util::TString accessPoint, Util::TString extra) const {
    Util::TString parameters;
    parameters.Format("%s;PSID=%s;SubscriptionType=%s;RealmID=%s", extra, GetPsid(),
                      CSubscriptionStatus::GetInstance()->GetPayrollSubscriptionType(), PayrollStatus::GetRealmID());
    TrackAction("JOBTITLE_MANDATE", userAction.str(), accessPoint.str(), parameters.str());
}
