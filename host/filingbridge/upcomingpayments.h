#pragma once
// The payments of payroll liabilities that the company has still to make.
#include "host/corekit/tstring.h"
#include "host/hostbase/dates.h"

#include <vector>

#pragma GCC visibility push(default)

struct UpcomingPayment {
    DateType32 dueDate1; // zero = not set
    DateType32 dueDate2;
};

class FilingsAndPaymentsModel {
public:
    // Loads the payments. The arguments are ignored: no caller narrows the list.
    void InitializeUpcomingPayments(const Util::TString&, DateType32, DateType32);
    const std::vector<UpcomingPayment>& GetUpcomingPayments() const { return m_payments; }

    // For the program and tests; there are none by default.
    static void SetUpcomingPayments(std::vector<UpcomingPayment> payments);

private:
    std::vector<UpcomingPayment> m_payments;
};

#pragma GCC visibility pop
