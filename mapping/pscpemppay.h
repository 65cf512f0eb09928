#pragma once
// Applies the taxes, pay and hours of a downloaded employee to the record object; nothing is saved. After a failure the
// object is partly filled and must be discarded.

class CPayrollEmployee;
class OEEmployeeTaxInfo;
class OEHours;
class OEPayroll;

// Without `hasEmployeeType`, the employee's type is derived from the tax information.
bool OfxEmployeeTaxInfoFillVXEmployee(const OEEmployeeTaxInfo* taxes, CPayrollEmployee& employee, bool hasEmployeeType);
// Replaces all earnings, additions and deductions.
bool OfxPayrollFillVXEmployee(const OEPayroll* payroll, CPayrollEmployee& employee);
// The object's tag tells sick hours from vacation hours. Null changes nothing.
void OfxHoursFillVXEmployeeSickVacation(const OEHours* hours, CPayrollEmployee& employee);
