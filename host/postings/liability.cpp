#include "host/postings/liability.h"

#include "host/hostbase/query.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/statement.h"
#include "host/windows/results.h"

std::int32_t CLiabilityCheck::Create(std::uint32_t trans, std::unique_ptr<TXNConfirm> confirm,
                                     std::unique_ptr<CLiabilityCheck>& out, std::int32_t) {
    return Make<CLiabilityCheck>(trans, std::move(confirm), out);
}

CLiabilityCheck::CLiabilityCheck(std::unique_ptr<TXNConfirm> confirm)
    : CPayrollTransaction(std::move(confirm), TVIEW_LIABCHECK) {}

bool CLiabilityCheck::Accepts(const TransRecord& head) const {
    return head.view == TVIEW_LIABCHECK || head.view == TVIEW_EFPLIABCHECK;
}

std::int32_t CLiabilityCheck::GetTransactionByEfpServerId(std::uint32_t filingId, std::uint32_t& trans) try {
    trans = 0;
    if (filingId == 0) return 0; // every ordinary check has none
    static const std::string sql = "SELECT rec FROM trans WHERE efpServerId = ? AND view IN " +
                                   InList({TVIEW_LIABCHECK, TVIEW_EFPLIABCHECK}) + " ORDER BY rec LIMIT 1";
    Statement statement(sql);
    if (statement.Bind(1, filingId).Step()) trans = static_cast<std::uint32_t>(statement.Int(0));
    return 0;
} catch (const StoreError& error) {
    ReportFailedRead(error);
    return E_FAIL;
}

const TargType* CLiabilityCheck::GetPaymentLine(std::int32_t index) {
    const TargType* line = GetLine(index);
    return line && line->Fields().payItem != 0 ? line : nullptr;
}

std::int32_t CLiabilityAdjust::Create(std::uint32_t trans, std::unique_ptr<TXNConfirm> confirm,
                                      std::unique_ptr<CLiabilityAdjust>& out, std::int32_t) {
    return Make<CLiabilityAdjust>(trans, std::move(confirm), out);
}

CLiabilityAdjust::CLiabilityAdjust(std::unique_ptr<TXNConfirm> confirm)
    : CPayrollTransaction(std::move(confirm), TVIEW_LIABADJUST) {}

bool CLiabilityAdjust::Accepts(const TransRecord& head) const {
    return head.view == TVIEW_LIABADJUST || head.view == TVIEW_CARRYOVER || head.view == TVIEW_PRIORPMT;
}

std::int32_t CLiabilityRefund::Create(std::uint32_t trans, std::unique_ptr<TXNConfirm> confirm,
                                      std::unique_ptr<CLiabilityRefund>& out, std::int32_t) {
    return Make<CLiabilityRefund>(trans, std::move(confirm), out);
}

CLiabilityRefund::CLiabilityRefund(std::unique_ptr<TXNConfirm> confirm)
    : CPayrollTransaction(std::move(confirm), TVIEW_REFUNDCHECK) {}

bool CLiabilityRefund::Accepts(const TransRecord& head) const { return head.view == TVIEW_REFUNDCHECK; }
