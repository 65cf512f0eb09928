// Queries about service IDs: which transaction has an ID, and what the service already knows.
#include "service/psidqueries.h"

#include "foundation/supportreset.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/hostbase/select.h"
#include "host/journalengine/transtag.h"
#include "host/ofxmodel/string.h"
#include "host/wagecalc/employee.h"
#include "service/putils.h"
#include "sync/psmanage.h"

#include <cstdlib>
#include <string>

namespace {

// Builds a query for the main lines of transactions with that ID: of paychecks, or of all other payroll transactions.
DQEWrapper LinesWithID(bool paychecks, SelectOp op, const QueryValue& id) {
    DQEWrapper query = DQE::Select(
        {RowKind::Adjustments, paychecks ? RowKind::Paychecks : RowKind::LiabilityPayments}, {Col::Line, Col::View});
    query.SetStatement(Col::View, SelectOp::In,
                       paychecks ? InList({TVIEW_PAYCHECK, TVIEW_BEGINBALCHECK})
                                 : InList({TVIEW_LIABCHECK, TVIEW_EFPLIABCHECK, TVIEW_LIABADJUST, TVIEW_PRIORPMT,
                                           TVIEW_REFUNDCHECK, TVIEW_CARRYOVER}));
    query.SetStatement(Col::ServiceId, op, id);
    return query;
}

std::uint32_t FindLine(bool paychecks, std::uint32_t id, TViewType* view) {
    DQEWrapper lines = LinesWithID(paychecks, SelectOp::Equal, id);
    if (!lines.DoQuery().Succeeded() || !lines.First()) return 0;
    if (view) *view = lines.GetInt(1);
    return lines.GetUnsignedLong(0);
}

void FindLines(bool paychecks, std::uint32_t id, std::vector<std::uint32_t>& found) {
    found.clear();
    DQEWrapper lines = LinesWithID(paychecks, SelectOp::Equal, id);
    const bool ran = lines.DoQuery().Succeeded();
    for (bool row = ran && lines.First(); row; row = lines.Next()) found.push_back(lines.GetUnsignedLong(0));
}

bool HasAmount(const TargType& line, std::int32_t flags) {
    return line.GetAmount().IsNonZero() || ((flags & VoidWageBases) && line.GetWageBase().IsNonZero()) ||
           ((flags & VoidTaxableIncome) && line.GetIncomeSubjectToTax().IsNonZero()) ||
           ((flags & VoidTips) && line.GetTipsWageBase().IsNonZero());
}

} // namespace

std::uint32_t PayCheckTargFromID(std::uint32_t id, TViewType* view) { return FindLine(true, id, view); }

std::uint32_t PayrollTxTargFromID(std::uint32_t id, TViewType* view) { return FindLine(false, id, view); }

void PayCheckTargsFromID(std::vector<std::uint32_t>& lines, std::uint32_t id) { FindLines(true, id, lines); }

void PayrollTxTargsFromID(std::vector<std::uint32_t>& lines, std::uint32_t id) { FindLines(false, id, lines); }

std::vector<LineOfID> TargsFromIDs(bool paychecks, const std::vector<std::uint32_t>& ids) {
    std::vector<LineOfID> found;
    if (ids.empty()) return found;
    std::string list = "(";
    for (const std::uint32_t id : ids) list += std::to_string(id) + ',';
    list.back() = ')';
    DQEWrapper lines = LinesWithID(paychecks, SelectOp::In, list);
    lines.SetSelect(Col::ServiceId);
    lines.SetSorting(Col::ServiceId, DQE::Ascending);
    const bool ran = lines.DoQuery().Succeeded();
    for (bool row = ran && lines.First(); row; row = lines.Next())
        found.push_back({lines.GetUnsignedLong(2), lines.GetUnsignedLong(0)});
    return found;
}

bool ReadTransWithListID(const OEString& listId, TargType& line) {
    const auto record = static_cast<std::uint32_t>(std::strtoul(listId.GetText(), nullptr, /*base=*/10));
    return record != 0 && line.ReadFromMaster(record) &&
           listId.View() == AssembleUniqueID(record, line.Head().timeStamp).str();
}

bool WendraIDEverAcked(TViewType view, std::uint32_t id) {
    const CPayrollDynPrefs& counters = *GetPPayrollDynPrefs();
    const bool isPaycheck = PSGetTxKind(view) == PSTXN_PAYCHECK;
    return id != 0 && id < (isPaycheck ? counters.GetServerNextPayCheckID() : counters.GetServerNextPayrollTxID());
}

bool WendraTargEverSent(TargType* line) { return ViewIsPayroll(line->GetView()) && line->GetPayrollEverSent(); }

bool WendraTargEverAcked(TargType* line) {
    return WendraTargEverSent(line) &&
           WendraEverAcked(line->GetView(), line->GetPayrollServiceID(), line->GetPayrollEverSent());
}

bool WendraEverAcked(TViewType view, std::uint32_t id, std::uint8_t everSent) {
    if (everSent == NeverSent || everSent == SentUnanswered) return false;
    return WendraIDEverAcked(view, id) || SupportResetIsInEffect();
}

bool WendraEmployeeIsNew(CPayrollEmployee& employee) {
    return employee.GetPayrollServiceID() >= GetPPayrollDynPrefs()->GetServerNextEmployeeID();
}

bool WendraPayrollItemIsNew(CCPayItem& item) {
    return item.GetPayrollServiceID() >= GetPPayrollDynPrefs()->GetServerNextPayrollItemID();
}

bool WendraIsVoid(const TransTag* transaction, std::int32_t flags) {
    if (!ViewIsPayroll(transaction->GetMaster()->Fields().view)) return false;
    for (std::int32_t i = 0; i <= transaction->GetNumTargets(); ++i) {
        if (HasAmount(*transaction->GetTarget(i), flags)) return false;
    }
    return true;
}

std::int32_t PSGetTxKind(TViewType view) {
    switch (view) {
    case TVIEW_PAYCHECK:
    case TVIEW_BEGINBALCHECK: return PSTXN_PAYCHECK;
    case TVIEW_LIABCHECK:
    case TVIEW_PRIORPMT:
    case TVIEW_REFUNDCHECK: return PSTXN_PAYMENT;
    case TVIEW_LIABADJUST: return PSTXN_ADJUSTMENT;
    default: return PSTXN_OTHER;
    }
}

bool PayrollServiceDownloadingData() {
    const CPayrollServiceManager* manager = GetActivePayrollServiceManager();
    return manager && manager->m_bDownloading;
}

bool PayrollServiceInDisasterRecovery() {
    const CPayrollServiceManager* manager = GetActivePayrollServiceManager();
    return manager && manager->m_bDisasterRecovery;
}
