#pragma once
// What the payroll service needs to know of every employee.
#include "api.h"

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

class CPayrollEmployee;

// How the phone number, the e-mail address and the date of birth count.
enum OptionalFieldMandatoryStatus : std::int32_t {
    AllMandatory = 0,
    MandatoryUnlessExcused = 1, // the employee's own data may excuse phone number and e-mail address
    NotMandatory = 2,           // but the date of birth is
    NotMandatoryNoBirthDate = 3,
};

class PAYROLL_API EmployeeMandatoryFieldHelper {
public:
    static std::shared_ptr<EmployeeMandatoryFieldHelper> GetInstance();

    // The labels of the missing fields; none = the profile is complete.
    std::vector<std::string> GetRequiredFieldsMissingListForEmployee(const CPayrollEmployee* employee,
                                                                     OptionalFieldMandatoryStatus status) const;

private:
    EmployeeMandatoryFieldHelper() = default;
};
