#include "rules/employeemandatoryfieldhelper.h"

#include "foundation/payrolltracking.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/log.h"
#include "host/corekit/text.h"
#include "host/hostbase/states.h"
#include "host/hostbase/switches.h"
#include "host/recordstore/records.h"
#include "host/small/statereset.h"
#include "host/storedsettings/dbpreferences.h"
#include "host/storehost/failedreads.h"
#include "host/wageassets/resources.h"
#include "host/wagecalc/employee.h"
#include "host/windows/paths.h"
#include "resources/texts/employeedetails.h"
#include "rules/mandatedstates.h"
#include "service/fsfeatures.h"
#include "service/payrollstatus.h"
#include "service/trackedrealm.h"
#include "service/validate.h"

#include <algorithm>
#include <exception>

namespace {

using Helper = EmployeeMandatoryFieldHelper;

constexpr char ssnLabel[] = "SOCIAL SECURITY NUMBER";
constexpr char birthDateLabel[] = "DATE OF BIRTH";
constexpr char nttfPreference[] = "EMPLOYEE_REQUIRED_INFO_NTTF";

template <class Test>
bool AnyActiveEmployee(Test test) {
    return std::ranges::any_of(Records<CPayrollEmployee>(EmployeeView, HideInactive), test);
}

bool IsEligible() {
    const PrefsTag* const preferences = PrefGetPrefHandle();
    return KillSwitchHelper::getInstance().IsFeatureKeyExistAndEnabled("CleanData", "EnableEmployeeRequiredInfoV2") &&
           !IsCompanySample() && preferences && preferences->GetIsAccntntCopy() == 0 &&
           PayrollStatus::IsFullPayrollServiceEnabled() && !IsFeatureIncluded(FeatureTFP);
}

const char* YesOrNo(bool yes) { return yes ? "Yes" : "No"; }

} // namespace

std::shared_ptr<Helper> Helper::instance;
std::shared_ptr<bool> Helper::m_IsCompanyEligible;
std::shared_ptr<bool> Helper::m_AnyMissingFields;
std::shared_ptr<OptionalFieldMandatoryStatus> Helper::m_MandatoryStatus;

Helper::EmployeeMandatoryFieldHelper() { m_JobTitleFieldMandateHelper.InitializeJobTitleMandateStateMap(); }

std::shared_ptr<Helper> Helper::GetInstance() {
    if (!instance) instance.reset(new Helper);
    return instance;
}

// --- one employee

std::vector<std::string> Helper::GetRequiredFieldsMissingListForEmployee(const CPayrollEmployee* employee,
                                                                         OptionalFieldMandatoryStatus status) const {
    // The printed address skips empty lines, so it has a second line only if a street comes before the city.
    constexpr std::int16_t lineAfterStreet = 2;
    const EmpType* data = employee->GetEmpDataPtr();
    const auto isMandatory = [&](std::uint8_t EmpType::*excused) {
        return status == AllMandatory || (status == MandatoryUnlessExcused && data && data->*excused == 0);
    };
    const struct {
        const char* label;
        bool missing;
    } fields[] = {
        {"FIRST NAME", employee->GetFirst().IsEmpty()},
        {"LAST NAME", employee->GetLast().IsEmpty()},
        {ssnLabel, employee->GetTaxID().IsEmpty()},
        {birthDateLabel, status != NotMandatoryNoBirthDate && employee->GetBirthDate().IsZero()},
        {"HIRE DATE", employee->GetHireDate().IsZero()},
        {"ADDRESS", employee->GetAddr(lineAfterStreet).IsEmpty()},
        {"CITY", employee->GetCity().IsEmpty()},
        {"STATE", employee->GetState().IsEmpty()},
        {"ZIP CODE", employee->GetZip().IsEmpty()},
        {"PHONE NUMBER", isMandatory(&EmpType::phoneExcused) && employee->GetTel1().IsEmpty()},
        {"EMAIL ID", isMandatory(&EmpType::emailExcused) && employee->GetEmail().IsEmpty()},
    };
    std::vector<std::string> missing;
    for (const auto& field : fields) {
        if (field.missing) missing.push_back(field.label);
    }
    return missing;
}

Util::TString Helper::ListToString(const std::vector<std::string>& labels, std::int16_t prefixId,
                                   std::int16_t suffixId) const {
    Util::TString message = ResourceText(textlist::EmployeeDetails.Entry(prefixId));
    for (std::size_t i = 0; i < labels.size(); ++i) {
        if (i > 0) message += i + 1 < labels.size() ? ", " : " and ";
        message += labels[i];
    }
    return message += ResourceText(textlist::EmployeeDetails.Entry(suffixId));
}

EmpFieldsValidationStatus Helper::GetEmpFieldsMissingStatus(const CPayrollEmployee* employee, std::uint8_t isNotNew,
                                                            Util::TString& message) try {
    if (!employee) return ValidationFailed;
    const std::vector<std::string> missing = GetRequiredFieldsMissingListForEmployee(employee, NotMandatory);
    if (missing.empty()) return NoFieldsMissing;
    message = ListToString(missing, text::BeforeMissingFields.entry, text::AfterMissingFields.entry);
    return isNotNew && !IsCompanyNTTFForEmployeeRequiredInfo() ? FieldsMissingForExistingEmployee : FieldsMissing;
} catch (...) {
    Log::Error("GetEmpFieldsMissingStatus: Failed after OK button click, GetLastError - %d", GetLastError());
    return ValidationFailed;
}

EmpFieldsValidationStatus Helper::ValidateSSNAndDOB(
    const CPayrollEmployee* employee, std::vector<std::string>& invalidFields, Util::TString& detail) const {
    constexpr auto taxIdMalformed = static_cast<std::int32_t>(0x80042750);
    EmpFieldsValidationStatus status = SSNAndDOBValid;
    std::int32_t code = 0;
    if (employee->IsTaxIDValidAndUnique(employee->GetTaxID(), code, detail) < 0) {
        if (code == taxIdMalformed || code == CName::taxIdNotValid) {
            invalidFields.push_back(ssnLabel);
            status = InvalidFields;
        } else if (code == CName::taxIdTaken) {
            status = SSNNotUnique;
        } else {
            Log::Error("ValidateSSNAndDOB: Failed after IsTaxIDValidAndUnique(), GetLastError - %d", GetLastError());
        }
    }
    if (employee->ValidateDobAndCheckIfInFuture(employee->GetBirthDate(), code) >= 0) return status;
    invalidFields.push_back(birthDateLabel);
    return InvalidFields;
}

EmpFieldsValidationStatus Helper::GetEmpFieldsValidationStatus(CName* name, Util::TString& message) try {
    const CPayrollEmployee* const employee = CPayrollEmployee::DownCast(name);
    if (!employee) return ValidationFailed;
    std::vector<std::string> invalid;
    Util::TString detail;
    const EmpFieldsValidationStatus status = ValidateSSNAndDOB(employee, invalid, detail);
    if (status == SSNAndDOBValid) return GetEmpFieldsMissingStatus(employee, employee->IsNotNew(), message);
    if (status == SSNNotUnique) message.Format(ResourceText(text::SsnNotUnique), detail);
    else message = ListToString(invalid, text::BeforeInvalidFields.entry, text::AfterInvalidFields.entry);
    return status;
} catch (...) {
    Log::Error("GetEmpFieldsValidationStatus: Failed after OK button click, GetLastError - %d", GetLastError());
    return ValidationFailed;
}

// --- the company

void Helper::SetCompanyEligibilityForEmployeeRequiredInfo() try {
    const ReadWatch reads;
    m_IsCompanyEligible = std::make_shared<bool>(IsEligible());
    if (reads.Failed()) return m_IsCompanyEligible.reset(); // the next call tries again
    Log::Trace("EmployeeMandatoryFieldHelper::SetCompanyEligibleForEmployeeRequiredInfo - Resetting the values: "
               "m_IsCompanyEligible=%d",
               *m_IsCompanyEligible);
} catch (const std::exception& error) {
    Log::Error(
        "IsCompanyEligibleForEmployeeRequiredInfo:: Exception while checking entry conditions : %s", error.what());
    m_IsCompanyEligible = std::make_shared<bool>(false);
}

bool Helper::IsCompanyEligibleForEmployeeRequiredInfo() try {
    if (!m_IsCompanyEligible) SetCompanyEligibilityForEmployeeRequiredInfo();
    return m_IsCompanyEligible && *m_IsCompanyEligible;
} catch (const std::exception& error) {
    Log::Error("IsCompanyEligibleForEmployeeRequiredInfo:: Exception while reading company eligibility preference : %s",
               error.what());
    return false;
}

Util::Status Helper::SetCompanyPrefForEmployeeRequiredInfo() try {
    const ReadWatch reads;
    Util::TString stored;
    if (DBPreferences::GetCompanyDBPreference(nttfPreference, stored).Succeeded()) return Util::Status::GetSucceeded();
    const std::int32_t employees = EdListViewIter(EdListTypeToList(nameList), EmployeeView, ShowInactive).GetTotal();
    if (reads.Failed()) return Util::Status::GetFailed(); // the preference may exist, and must never change
    const Util::Status status = DBPreferences::SetCompanyDBPreference(nttfPreference, employees == 0 ? "1" : "0");
    if (status.Succeeded())
        Log::Trace("SetCompanyPrefForEmployeeRequiredInfo: %s DB preference set successfully", nttfPreference);
    return status;
} catch (const std::exception& error) {
    Log::Error("SetCompanyPrefForEmployeeRequiredInfo:: Exception while setting NTTF preference : %s", error.what());
    return Util::Status::GetFailed();
}

bool Helper::IsCompanyNTTFForEmployeeRequiredInfo() try {
    Util::TString value;
    if (!DBPreferences::GetCompanyDBPreference(nttfPreference, value).Succeeded()) {
        if (!SetCompanyPrefForEmployeeRequiredInfo().Succeeded()) {
            Log::Error("Failed to set company preference for employee required info");
            return false;
        }
        DBPreferences::GetCompanyDBPreference(nttfPreference, value);
    }
    return value == "1";
} catch (const std::exception& error) {
    Log::Error("IsCompanyNTTFForEmployeeRequiredInfo:: Exception while reading NTTF preference : %s", error.what());
    return false;
}

void Helper::SetAnyRequiredFieldMissingForAnyEmployee(OptionalFieldMandatoryStatus status) try {
    const bool missing = AnyActiveEmployee([&](const CPayrollEmployee& employee) {
        return !GetRequiredFieldsMissingListForEmployee(&employee, status).empty() ||
               m_JobTitleFieldMandateHelper.IsEmployeeWorkStateInDCEAndMissingJobTitle(&employee, VisualCue);
    });
    m_MandatoryStatus = std::make_shared<OptionalFieldMandatoryStatus>(status);
    m_AnyMissingFields = std::make_shared<bool>(missing);
    Log::Trace("EmployeeMandatoryFieldHelper::SetAnyRequiredFieldMissingForAnyEmployee - Resetting the values: "
               "m_AnyMissingFields=%d and m_MandatoryStatus=%d",
               missing, std::int32_t{status});
} catch (const std::exception& error) {
    Log::Error("SetAnyRequiredFieldMissingForAnyEmployee:: Exception while setting required field missing for any "
               "employee preference : %s",
               error.what());
    m_MandatoryStatus.reset(); // an employee could not be read, so the next call tries again
    m_AnyMissingFields = std::make_shared<bool>(false);
}

bool Helper::AnyRequiredFieldMissingForAnyEmployee(OptionalFieldMandatoryStatus status) try {
    if (!m_MandatoryStatus || *m_MandatoryStatus != status || !m_AnyMissingFields)
        SetAnyRequiredFieldMissingForAnyEmployee(status);
    return *m_AnyMissingFields;
} catch (const std::exception& error) {
    Log::Error("AnyRequiredFieldMissingForAnyEmployee:: Exception while reading required field missing for any "
               "employee preference : %s",
               error.what());
    return false;
}

bool Helper::IsCompanyHavingEmployeeWithMissingJobTitle() try {
    std::vector<std::string> states = SplitList(ReadMandatedStates(), ',');
    if (states.empty()) states.push_back(defaultMandatedState);
    return AnyActiveEmployee([&](const CPayrollEmployee& employee) {
        const Util::TString worked = StateNameFromStateType(employee.GetStateWorked());
        const auto isWorked = [&](const std::string& state) {
            return Util::CompareStrings(state, worked, Util::CaseIgnored) == 0;
        };
        return std::ranges::any_of(states, isWorked) && employee.GetHrJobTitle().IsEmpty();
    });
} catch (...) {
    Log::Error("IsCompanyHavingEmployeeWithMissingJobTitle(): Failed to check jobtitle missing for workstate, "
               "GetLastError - %d",
               GetLastError());
    return false;
}

void Helper::ClearCaches() {
    m_IsCompanyEligible.reset();
    m_AnyMissingFields.reset();
    m_MandatoryStatus.reset();
}

void Helper::ResetEmployeeRequiredInfoFields() {
    ClearCaches();
    m_JobTitleFieldMandateHelper.ResetJobTitleStateMap();
}

void Helper::TrackEmployeeRequiredInfo(std::string userAction, std::string accessPoint, std::int32_t employeeRecNum,
                                       std::uint8_t isInactive, Util::TString extra) {
    Util::TString parameters;
    parameters.Format(
        "REALMID=%s; PSID=%s; EMPRECNUM=%s; EMPLOYEESTATUS=%s; CUSTOMERTYPE=%s; OSTREL=%s; SRK=%s; DIRECTDEPOSIT=%s; ",
        TrackedRealm(), PayrollStatus::GetCompanyPSID(), std::to_string(employeeRecNum),
        isInactive ? "Inactive" : "Active", IsCompanyNTTFForEmployeeRequiredInfo() ? "NTTF" : "Existing",
        YesOrNo(IsFeatureIncluded(FeatureTFP)), YesOrNo(IsFeatureAvailable(FeatureSRK2)),
        YesOrNo(IsFeatureIncluded(FeatureDD)));
    parameters += extra;
    TrackAction("EMPLOYEE_REQUIRED_INFO", std::move(userAction), std::move(accessPoint), parameters.str());
}

const StateReset Helper::m_stateReset([] {
    instance.reset();
    ClearCaches();
});
