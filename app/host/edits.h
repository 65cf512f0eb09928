#pragma once
// The user's edits of payroll data, each with the calls that the payroll library expects. An edit is atomic: if it is
// refused or fails, the record, the ID counters, the marks, the logs and the paystub messages are unchanged. The object
// may then hold unsaved values and must be discarded.
#include "host/confirmkit/confirm.h"
#include "host/hostbase/dates.h"

#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <string>

class CCPayItem;
class CPaycheck;
class CPayrollEmployee;
class CPayrollTransaction;

namespace host {

enum class EditOutcome : std::uint8_t {
    Done,
    Refused, // by a rule
    InUse,   // another user has locked the record
    Failed,  // the company file could not be read or written
};

struct EditResult {
    EditOutcome outcome = EditOutcome::Done;
    std::int32_t code = 0; // of the rule that refused it, when it has one
    std::string reason;    // for the user; "" if it has been shown already
    bool marked = true;    // false if a paycheck was saved but may not be sent to the service

    explicit operator bool() const { return outcome == EditOutcome::Done; }
};

// The codes of the library's objections to a pay date that have been overridden.
using DateOverrides = std::set<std::int32_t>;

// The checks of new paychecks that depend only on their date. They read the paychecks of several quarters and may ask
// the user, so a payroll runs them once for all its paychecks.
class CheckedPayDate {
public:
    explicit CheckedPayDate(DateType32 date);
    // Asks nothing, since a host transaction keeps other users from writing. After the rollback, pass a refusal to
    // OverridePayDate.
    CheckedPayDate(DateType32 date, const DateOverrides& overridden);

    DateType32 Date() const { return m_date; }
    const EditResult& Result() const { return m_result; }

private:
    DateType32 m_date;
    EditResult m_result;
};

// Shows why a date was refused, or asks the user to override that. Returns true if `overridden` has gained the code.
bool OverridePayDate(const EditResult& result, DateOverrides& overridden);

// Gives a new paycheck that date and saves it.
EditResult SaveNewPaycheck(CPaycheck& paycheck, const CheckedPayDate& date);
// The same for a copy of another paycheck, whose self-adjusting taxes are first calculated for that date, and whose
// deposits go to the accounts in the employee's record. Once direct deposit has ended it becomes a check. The caller
// holds a host transaction, so that nobody else pays the employee in between.
EditResult SaveWithNewTaxes(CPaycheck& copy, const CheckedPayDate& date);
// Records what an employee was paid up to that date outside this file: cents by payroll item, all positive.
EditResult SaveOpeningBalance(const CPayrollEmployee& employee, DateType32 date,
                              const std::map<std::int32_t, std::int64_t>& amounts);
// Payroll transactions of any kind, changed in memory or new.
EditResult SaveTransaction(CPayrollTransaction& transaction);
EditResult VoidTransaction(CPayrollTransaction& transaction);
EditResult DeleteTransaction(CPayrollTransaction& transaction);
// A new paycheck with the pay of a stored one, still to be dated and saved; null when that one cannot be read.
std::unique_ptr<CPaycheck> CopyPaycheck(std::uint32_t transaction, std::unique_ptr<TXNConfirm> confirm = nullptr);
// Call this after the window in which paychecks were created has closed.
void PaychecksWereMade();

// These also save new records.
EditResult SaveEmployee(CPayrollEmployee& employee);
EditResult SavePayItem(CCPayItem& item);
// Refused while transactions or employees use them; they can be made inactive.
EditResult DeleteEmployee(CPayrollEmployee& employee);
EditResult DeletePayItem(CCPayItem& item);

} // namespace host
