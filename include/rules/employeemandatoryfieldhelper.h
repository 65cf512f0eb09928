#pragma once
// The employee fields that the payroll service requires.
#include "api.h"
#include "host/corekit/status.h"
#include "host/corekit/tstring.h"
#include "rules/employeejobtitlefieldmandatehelper.h"

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

class StateReset;

class CName;
class CPayrollEmployee;

// Whether the phone number, the e-mail address and the date of birth are mandatory.
enum OptionalFieldMandatoryStatus : std::int32_t {
    AllMandatory = 0,
    MandatoryUnlessExcused = 1, // the employee's own data may excuse phone number and e-mail address
    NotMandatory = 2,           // only the date of birth is mandatory
    NotMandatoryNoBirthDate = 3,
};

enum EmpFieldsValidationStatus : std::int32_t {
    SSNAndDOBValid = 0, // an intermediate result, never returned to the host
    NoFieldsMissing = 1,
    InvalidFields = 2, // the social security number, the date of birth or both
    SSNNotUnique = 3,
    FieldsMissing = 4,
    FieldsMissingForExistingEmployee = 5, // only in a company that is not NTTF
    ValidationFailed = 7,                 // the check could not be made
};

class PAYROLL_API EmployeeMandatoryFieldHelper {
public:
    static std::shared_ptr<EmployeeMandatoryFieldHelper> GetInstance();

    // --- one employee; `message` is set only if a field is missing or invalid

    // Returns the labels of the missing fields; empty if the profile is complete.
    std::vector<std::string> GetRequiredFieldsMissingListForEmployee(const CPayrollEmployee* employee,
                                                                     OptionalFieldMandatoryStatus status) const;
    EmpFieldsValidationStatus GetEmpFieldsMissingStatus(const CPayrollEmployee* employee, std::uint8_t isNotNew,
                                                        Util::TString& message);
    // The full check before an employee is saved: invalid fields first, then missing ones.
    EmpFieldsValidationStatus GetEmpFieldsValidationStatus(CName* name, Util::TString& message);

    // --- the company

    // These results are cached, and the Set functions compute them again. The caches don't follow the company file:
    // the host resets them when it opens one. The reset also reads the job-title mandate again.
    bool IsCompanyEligibleForEmployeeRequiredInfo();
    void SetCompanyEligibilityForEmployeeRequiredInfo();
    bool AnyRequiredFieldMissingForAnyEmployee(OptionalFieldMandatoryStatus status); // or a mandated job title
    void SetAnyRequiredFieldMissingForAnyEmployee(OptionalFieldMandatoryStatus status);
    void ResetEmployeeRequiredInfoFields();

    // A company is NTTF if it had no employees when this was first checked. The result is stored and never changes.
    bool IsCompanyNTTFForEmployeeRequiredInfo();
    Util::Status SetCompanyPrefForEmployeeRequiredInfo();

    EmployeeJobTitleFieldMandateHelper GetEmployeeJobTitleFieldMandateHelper() const {
        return m_JobTitleFieldMandateHelper;
    }
    // Checks the active employees of the configured states, even while the mandate is switched off.
    bool IsCompanyHavingEmployeeWithMissingJobTitle();

    void TrackEmployeeRequiredInfo(std::string userAction, std::string accessPoint, std::int32_t employeeRecNum,
                                   std::uint8_t isInactive, Util::TString extra);

private:
    EmployeeMandatoryFieldHelper();

    EmpFieldsValidationStatus ValidateSSNAndDOB(const CPayrollEmployee* employee,
                                                std::vector<std::string>& invalidFields, Util::TString& detail) const;
    Util::TString ListToString(const std::vector<std::string>& labels, std::int16_t prefixId,
                               std::int16_t suffixId) const;
    static void ClearCaches();

    static std::shared_ptr<EmployeeMandatoryFieldHelper> instance;
    static std::shared_ptr<bool> m_IsCompanyEligible;
    static std::shared_ptr<bool> m_AnyMissingFields;
    static std::shared_ptr<OptionalFieldMandatoryStatus> m_MandatoryStatus; // for which m_AnyMissingFields holds
    static const StateReset m_stateReset;

    EmployeeJobTitleFieldMandateHelper m_JobTitleFieldMandateHelper;
};
