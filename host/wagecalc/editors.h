#pragma once
// The application's editors for the payroll data of an employee. They are dialogs of the desk.
#include "host/hostbase/dates.h"

#include <cstdint>

class CPayrollEmployee;

#pragma GCC visibility push(default)

enum EmpTaxTabIDType : std::int32_t { FederalTaxTab = 0, StateTaxTab = 1, LocalTaxTab = 2 };
inline constexpr std::int32_t taxEditorOfWizards = 3; // a `mode` of VXPEditEmpTaxes

struct VXPEditEmpTaxResult {
    bool changed = false;
    bool federalChanged = false;
    bool stateChanged = false;
};

// Shows the dialog "employee_taxes" with the fields of one tab. If the user changes any, the employee is saved, with
// the caller's changes too. Otherwise, and after the warning that the save has failed, the object is left as it was
// and the result is all false. The caller holds the locks of the employee and of the name list.
VXPEditEmpTaxResult VXPEditEmpTaxes(const void* form, std::int32_t mode, CPayrollEmployee& employee, DateType32 today,
                                    EmpTaxTabIDType tab);

// Shows the dialog "employee_deposit" with the employee's bank accounts and an empty one. An account whose number is
// emptied is removed, and without any the employee gets checks. Returns whether the object was changed; the caller
// saves it.
bool VXPEditEmpDirectDeposit(CPayrollEmployee& employee);

// Shows the dialog "ytd_setup", for pay that this file lacks.
void DoSetupYTD();

#pragma GCC visibility pop
