#pragma once
// The library's edit checks that run before a paycheck, an employee or a payroll item is locked and saved. They show
// their own messages. A check that cannot read its data fails the edit.
#include "app/host/edits.h"

namespace host {

EditResult CheckTaxTable(DateType32 payDate, bool show); // for a new paycheck or a changed date
EditResult CheckLastPaycheck(CPaycheck& newPaycheck);
EditResult CheckEmployee(CPayrollEmployee& employee);
EditResult CheckPayItem(CCPayItem& item);

} // namespace host
