#pragma once
// The user's edits of payroll data, each with everything that the payroll library wants to hear of it. An edit happens
// whole or not at all: one that was refused or failed leaves the record, the counters of IDs, the marks and the logs as
// they were. Its object may hold values that nobody stored, so it is of no further use.
#include "host/confirmkit/confirm.h"

#include <cstdint>
#include <memory>
#include <string>

class CCPayItem;
class CPaycheck;
class CPayrollEmployee;
class CPayrollTransaction;

namespace host {

enum class EditOutcome : std::uint8_t {
    Done,
    Refused, // by a rule
    InUse,   // somebody else has the record
    Failed,  // the company file could not be written
};

struct EditResult {
    EditOutcome outcome = EditOutcome::Done;
    std::int32_t code = 0; // of the rule that refused it, when it has one
    std::string reason;    // for the user; "" when the user has been told already
    bool marked = true;    // false = a paycheck was saved, but the payroll service may not hear of it

    explicit operator bool() const { return outcome == EditOutcome::Done; }
};

// Payroll transactions of any kind, changed in memory or new.
EditResult SaveTransaction(CPayrollTransaction& transaction);
EditResult VoidTransaction(CPayrollTransaction& transaction);
EditResult DeleteTransaction(CPayrollTransaction& transaction);
// A new paycheck with the pay of a stored one, still to be dated and saved; null when that one cannot be read.
std::unique_ptr<CPaycheck> CopyPaycheck(std::uint32_t transaction, std::unique_ptr<TXNConfirm> confirm = nullptr);
// After the window has closed in which paychecks were made.
void PaychecksWereMade();

// New ones too.
EditResult SaveEmployee(CPayrollEmployee& employee);
EditResult SavePayItem(CCPayItem& item);
// Refused while transactions or employees use them; they can be made inactive.
EditResult DeleteEmployee(CPayrollEmployee& employee);
EditResult DeletePayItem(CCPayItem& item);

} // namespace host
