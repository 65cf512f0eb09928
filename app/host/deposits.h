#pragma once
// Direct deposits that the payroll service does not pay, and voids that do not stop a payment.
#include "app/host/edits.h"
#include "app/host/sendcenter.h"
#include "host/corekit/baltype.h"
#include "host/hostbase/dates.h"

#include <cstdint>
#include <string>
#include <vector>

namespace host {

struct UnpaidDeposit {
    std::uint32_t paycheck = 0;
    std::string employee;
    DateType32 date;
    BalType amount;
    bool mayBePaid = false; // it was sent, but the response was lost
};

// The deposits of accepted paychecks for whose date the service withdrew nothing for deposits. The company's status
// alone cannot tell this: direct deposit may have ended after a send that was paid and whose response was lost.
std::vector<UnpaidDeposit> UnpaidDeposits();

// A company that leaves the service loses its send marks, so these must be read before anything that can end the
// service.
struct WaitingDeposits {
    std::vector<UnpaidDeposit> toPay;  // the service has not confirmed them yet
    std::vector<UnpaidDeposit> toStop; // their paychecks are void, which the service does not know; their amounts are 0
    std::vector<UnpaidDeposit> taxesToReturn; // the same for checks of a company with the tax service

    // Leaves out what the service knows all the same, as after a lost response.
    void LeaveOutKnown(const PaychecksAtService& reported);
};
WaitingDeposits ReadWaitingDeposits();

bool AnyDepositIsAhead(); // dated today or later, and not void

// The deposits of void paychecks that wait to be sent, but can no longer stop the payment. Their amounts are 0.
std::vector<UnpaidDeposit> DepositsVoidedTooLate();
// The newest pay date of a void deposit that the service may have paid, also if it has been told of the void; else
// zero.
DateType32 NewestVoidThatMayBeTooLate();

// Turns a stored paycheck into a check to be printed, for its whole net pay.
EditResult PayByCheck(std::uint32_t paycheck);

} // namespace host
