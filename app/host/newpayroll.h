#pragma once
// A new payroll, written as the application writes one: everybody who was paid before and works here in the next pay
// period gets a paycheck for all of it.
#include "app/host/deposits.h"
#include "app/host/edits.h"

#include <cstdint>
#include <string>
#include <vector>

namespace host {

struct NewPaycheck {
    // Why an employee who is paid by direct deposit gets a check.
    enum class CheckReason : std::uint8_t { None, NoDirectDeposit, NoBankAccount };

    std::string employee;
    CheckReason checkReason = CheckReason::None;
    bool marked = true;   // false if it may not be sent to the service
    DateType32 outdated;  // the date of the copied paycheck if a newer one of the employee is void, else zero
    DateType32 firstDay;  // of an employee who comes back within the pay period, else zero
    DateType32 lastDay;   // of an employee who leaves within the pay period, else zero
    DateType32 paidUntil; // the end of the employee's last pay period if this one does not follow it, else zero
};

// An employee who has not left before the pay period, but gets no paycheck.
struct UnpaidEmployee {
    enum class Reason : std::uint8_t { NoPaycheckToCopy, Inactive, NotHiredYet };

    std::string name;
    Reason reason = Reason::NoPaycheckToCopy;
};

struct NewPayroll {
    DateType32 firstDay, lastDay; // of the longest pay period; zero if there are no new paychecks
    std::vector<NewPaycheck> paychecks;
    std::vector<UnpaidEmployee> unpaid;
    std::vector<UnpaidDeposit> replaced; // earlier deposits that have become checks
    std::string failure;                 // if it is not empty, nothing was written
    bool depositsNotActive = false;      // the failure: direct deposit is only applied for
};

// Writes all of it or nothing. `day` is the checked NextPayDate. Throws std::runtime_error if a query fails.
NewPayroll WriteNextPayroll(const CheckedPayDate& day);

// NewestPayPeriodEnd, but without the payroll of an unfinished step, whose note it renews. The step counts as finished
// once the next payroll is due. Throws std::runtime_error if a query fails.
DateType32 PaidUntilBeforeStep();

// Whether the next payroll has checks in place of deposits that the service does not pay. Call this after the exchange
// that shows which ones it has paid. Throws std::runtime_error if a query fails.
bool NextPayrollReplacesDeposits();

// Whether the next payroll has anybody who is set up for direct deposit. Throws std::runtime_error if a query fails.
bool AnyoneUsesDirectDeposit();

} // namespace host
