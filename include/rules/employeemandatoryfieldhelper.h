#pragma once
// The employee fields that the payroll service requires.
#include "api.h"

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

class CPayrollEmployee;

// Whether the phone number, the e-mail address and the date of birth are mandatory.
enum OptionalFieldMandatoryStatus : std::int32_t {
    AllMandatory = 0,
    MandatoryUnlessExcused = 1, // the employee's own data may excuse phone number and e-mail address
    NotMandatory = 2,           // only the date of birth is mandatory
    NotMandatoryNoBirthDate = 3,
};

class PAYROLL_API EmployeeMandatoryFieldHelper {
public:
    static std::shared_ptr<EmployeeMandatoryFieldHelper> GetInstance();

    // Returns the labels of the missing fields; empty if the profile is complete.
    std::vector<std::string> GetRequiredFieldsMissingListForEmployee(const CPayrollEmployee* employee,
                                                                     OptionalFieldMandatoryStatus status) const;

private:
    EmployeeMandatoryFieldHelper() = default;
};
