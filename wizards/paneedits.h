#pragma once
// How the panes of the verification wizards read and change employees and payroll items. A change is made under the
// record's lock, in one host transaction, and is marked for the next upload.
#include "host/ledgerentries/payitem.h"
#include "host/storehost/failedreads.h"
#include "host/wagecalc/employee.h"

#include <cstdint>
#include <functional>
#include <vector>

enum class PaneEdit : std::uint8_t {
    Saved,
    InUse,  // another user has the record; the user has not been told
    Failed, // the user has been told
};

// `edit` changes the object, which holds the latest stored state, and returns false to roll everything back. If the
// employee list cannot be locked, `listError` is set.
PaneEdit ChangeEmployee(CPayrollEmployee& employee, bool& listError, const std::function<bool()>& edit);
PaneEdit ChangePayItem(CCPayItem& item, const std::function<bool()>& edit);

// Tells the user that a change was not saved.
void WarnOfFailedEdit();
// Returns whether the change was saved. The user is told if it was not.
bool CheckEdited(PaneEdit result);

// Returns all payroll items, also inactive ones, in list order. After a failed read it returns none: see CheckReads.
std::vector<CCPayItem> AllPayItems();
// Returns false, and tells the user, if a read has failed. A list that was read in part would hide rows or skip a pane.
bool CheckReads(const ReadWatch& reads);
