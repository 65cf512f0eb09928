#include "rules/employeemandatoryfieldhelper.h"

#include "host/wagecalc/employee.h"

std::shared_ptr<EmployeeMandatoryFieldHelper> EmployeeMandatoryFieldHelper::GetInstance() {
    static const std::shared_ptr<EmployeeMandatoryFieldHelper> helper(new EmployeeMandatoryFieldHelper);
    return helper;
}

std::vector<std::string> EmployeeMandatoryFieldHelper::GetRequiredFieldsMissingListForEmployee(
    const CPayrollEmployee* employee, OptionalFieldMandatoryStatus status) const {
    constexpr std::int16_t streetLine = 2;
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
        {"SOCIAL SECURITY NUMBER", employee->GetTaxID().IsEmpty()},
        {"DATE OF BIRTH", status != NotMandatoryNoBirthDate && employee->GetBirthDate().IsZero()},
        {"HIRE DATE", employee->GetHireDate().IsZero()},
        {"ADDRESS", employee->GetAddr(streetLine).IsEmpty()},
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
