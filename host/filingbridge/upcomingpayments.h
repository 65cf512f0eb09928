#pragma once
// The payments of payroll liabilities that the company has still to make.
#include "host/corekit/baltype.h"
#include "host/corekit/tstring.h"
#include "host/filingbridge/filingrules.h"
#include "host/hostbase/dates.h"

#include <cstdint>
#include <map>
#include <vector>

#pragma GCC visibility push(default)

struct UpcomingPayment {
    Util::TString GetJurisdictionID() const { return jurisdiction; }
    ISubmitMethodAdapter GetSubmitMethod(const Util::TString& name) const; // empty if the payment has no such method

    DateType32 dueDate1 = {}; // zero = not set
    DateType32 dueDate2 = {};
    Util::TString jurisdiction = {};
    Util::TString recordName = {};
    Util::TString text = {};
    DateType32 periodStart = {}; // the tax period
    DateType32 periodEnd = {};
    std::uint32_t number = 0;
    std::map<std::int32_t, BalType> wageBases = {};                   // by record number of the payroll item
    std::map<Util::TString, ISubmitMethodAdapter> submitMethods = {}; // by name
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
