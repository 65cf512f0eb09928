#pragma once
// How the panes of the verification wizards change an employee or a payroll item: under its lock, in one host
// transaction, and marked for the next upload.
#include "host/ledgerentries/payitem.h"
#include "host/wagecalc/employee.h"

#include <cstdint>
#include <functional>

enum class PaneEdit : std::uint8_t {
    Saved,
    InUse,  // another user has the record; the user has not been told
    Failed, // the user has been told
};

// `edit` changes the object, which holds the latest stored state, and returns false to roll everything back. If the
// employee list cannot be locked, `listError` is set.
PaneEdit ChangeEmployee(CPayrollEmployee& employee, bool& listError, const std::function<bool()>& edit);
PaneEdit ChangePayItem(CCPayItem& item, const std::function<bool()>& edit);

// Tells the user that a record could not be read or written.
void WarnOfFailedEdit();
