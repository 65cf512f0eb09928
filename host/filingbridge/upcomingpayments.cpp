/*
 * Gives each model a copy of one process-wide payment list, so a model keeps what it loaded until
 * InitializeUpcomingPayments runs again, even if SetUpcomingPayments or the reset changes that
 * list meanwhile.
 */
#include "host/filingbridge/upcomingpayments.h"

#include "host/small/statereset.h"

#include <utility>

namespace {

std::vector<UpcomingPayment> upcoming;

} // namespace

ISubmitMethodAdapter UpcomingPayment::GetSubmitMethod(const Util::TString& name) const {
    const auto found = submitMethods.find(name);
    return found == submitMethods.end() ? ISubmitMethodAdapter() : found->second;
}

void FilingsAndPaymentsModel::InitializeUpcomingPayments(const Util::TString&, DateType32, DateType32) {
    m_payments = upcoming;
}

void FilingsAndPaymentsModel::SetUpcomingPayments(std::vector<UpcomingPayment> payments) {
    upcoming = std::move(payments);
}

const StateReset stateReset([] { upcoming.clear(); });
