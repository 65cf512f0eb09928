#pragma once
// Direct deposits that the payroll service does not pay, because the company's direct deposit has ended.
#include "app/host/edits.h"
#include "host/corekit/baltype.h"
#include "host/hostbase/dates.h"

#include <cstdint>
#include <string>
#include <vector>

struct UnpaidDeposit {
    std::uint32_t paycheck = 0;
    std::string employee;
    DateType32 date;
    BalType amount;
};

// Returns the deposits of accepted paychecks for whose date the service withdrew money, but none for deposits. The
// company's status is not enough: direct deposit may have ended after a send that was paid but whose response was lost.
std::vector<UnpaidDeposit> UnpaidDeposits();

void ShowDeposits(const std::vector<UnpaidDeposit>& deposits);

// Turns a stored paycheck into a check to be printed, for its whole net pay.
host::EditResult PayByCheck(std::uint32_t paycheck);
