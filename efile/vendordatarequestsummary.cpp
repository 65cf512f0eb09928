#include "efile/vendordatarequestsummary.h"

#include "host/corekit/log.h"
#include "host/hostbase/money.h"
#include "host/hostbase/query.h"
#include "host/journalengine/transtag.h"
#include "host/ledgerentries/name.h"
#include "service/behaviours.h"
#include "service/payqueries.h"
#include "service/psdates.h"
#include "service/serviceutils.h"

#include <algorithm>
#include <utility>

namespace {
// The result columns of the two payment queries.
enum ResultColumn : std::int32_t { recordColumn, statusColumn };

constexpr std::int32_t daysToSend = 7; // an older payment is not sent
} // namespace

void VendorDataRequestSummary::CalculateVendorRequestTotals() {
    m_total = refBalEmptyDollar;
    DQEWrapper checks;
    PrepareQueryForDD4VChecks(checks);
    if (checks.DoQuery().Succeeded()) AddPayments(checks);
    else Log::CheckFailed("(dqeChecks.DoQuery()).Succeeded()");

    DQEWrapper billPayments;
    PrepareQueryForDD4VBillPaymentChecks(billPayments);
    if (billPayments.DoQuery().Succeeded()) AddPayments(billPayments);
    else Log::CheckFailed("(dqeBillChecks.DoQuery()).Succeeded()");
}

void VendorDataRequestSummary::AddPayments(DQEWrapper& query) {
    for (bool row = query.First(); row; row = query.Next()) {
        const std::uint32_t record = query.GetTransPtrType(recordColumn);
        TransTag payment;
        if (!TransTag::ReadTrans(record, &payment) || !payment.GetTargetByIndex(0)) continue;
        switch (query.GetInt(statusColumn)) {
        case VendorDepositToSend: AddUnsent(record, payment); break;
        case VendorDepositCountedOnly: ++m_secondPending; break;
        case VendorDepositVoidToSend: m_voided.push_back(record); break;
        default: break;
        }
    }
}

void VendorDataRequestSummary::AddUnsent(std::uint32_t record, const TransTag& payment) {
    const DateType32 date = payment.GetMaster()->GetDate();
    const TargType& line = *payment.GetTargetByIndex(0);
    const BalType amount = BalAbs(line.GetAmount());
    std::string payee = line.GetName().GetName();
    m_total = BalAdd(m_total, amount);

    // The service confirms a payment that it has at any date, and pays it only once.
    const bool unanswered = payment.GetMaster()->Fields().payrollEverSent == SentUnanswered;
    if (!unanswered && date < DateSub(GetSystemDate(), daysToSend))
        m_tooOld.push_back({date.AsTaxDate(), DateToString(date, FourDigitYear), payee, "Vendor", Money2Str(amount)});
    if (HasTooOldPayments()) return;
    m_unsent.push_back(record);
    m_late =
        m_late || (!unanswered && date < GetCutoffDateForWarning(static_cast<std::int16_t>(GetFundingModelFromDB())));
    AddToRun(date, {std::move(payee), amount});
}

void VendorDataRequestSummary::AddToRun(DateType32 date, Payment payment) {
    auto run = std::ranges::lower_bound(m_runs, date, {}, &Run::date);
    if (run == m_runs.end() || run->date != date) run = m_runs.insert(run, {date, {}, {}});
    run->total = BalAdd(run->total, payment.amount);
    run->payments.push_back(std::move(payment));
}

void VendorDataRequestSummary::GetUnsentDD4VPayments(std::vector<std::uint32_t>& payments) const {
    if (!AreHeldBack()) payments = m_unsent;
}

void VendorDataRequestSummary::GetVoidedDD4VPayments(std::vector<std::uint32_t>& payments) const {
    if (!HasTooOldPayments()) payments = m_voided;
}

void VendorDataRequestSummary::HoldBackPayments() {
    m_heldBack = true;
    if (m_voided.empty()) COnlineFeatureSendStatus::SetShowDD4VInSendCenter(0);
}
