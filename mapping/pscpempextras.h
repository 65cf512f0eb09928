#pragma once
// Applies the parts of a downloaded employee that reach beyond the employee's record: custom fields, whose definitions
// belong to the company, and compliance settings.

class CPayrollEmployee;
class OEEmployeeMod;

// Saves the definitions that are missing, and sets the values in the object. A field for which no definition is free is
// logged and skipped. Fails in multi-user mode. Throws StoreError if the definitions cannot be read.
bool OfxEmployeeModFillVXEmployeeCustomFields(const OEEmployeeMod* change, CPayrollEmployee& employee);

// Saves the settings of an employee who is already stored. If one cannot be saved, it goes on and then returns false.
bool OfxEmployeeComplianceToVX(const OEEmployeeMod* change, CPayrollEmployee& employee);
