#include "host/journalengine/lists.h"

#include "host/journalengine/faults.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/statement.h"

namespace {
const std::set<TViewType>& PayrollViews() {
    static const std::set<TViewType> views{TVIEW_PAYCHECK,  TVIEW_LIABCHECK,    TVIEW_BEGINBALCHECK, TVIEW_LIABADJUST,
                                           TVIEW_CARRYOVER, TVIEW_EFPLIABCHECK, TVIEW_PRIORPMT,      TVIEW_REFUNDCHECK};
    return views;
}

// The views are integers, so they can safely be written into the SQL.
std::string ViewCondition(const TCritType& criteria) {
    if (criteria.kind == TCritType::allKinds) return {};
    const bool given = criteria.kind == TCritType::givenViews;
    std::string list;
    for (const TViewType view : given ? criteria.views : PayrollViews()) {
        list += (list.empty() ? "" : ", ") + std::to_string(view);
    }
    return " AND t.view IN (" + list + ")";
}

std::vector<std::uint32_t> FindLines(const TCritType& criteria) {
    std::string sql = "SELECT l.rec FROM line l JOIN trans t ON t.rec = l.trans WHERE t.isDraft = 0 AND "
                      "t.date BETWEEN ? AND ?" +
                      ViewCondition(criteria);
    if (criteria.flags & TCritType::ownLinesOnly) sql += " AND l.position = 0";
    sql += criteria.sortCode == TCritType::byPayrollServiceID
               ? " ORDER BY coalesce(t.payrollServiceID, 0), l.rec"
               : " ORDER BY l.rec";
    Statement statement(sql);
    statement.Bind(1, criteria.dateFrom.Raw());
    statement.Bind(2, criteria.dateTo.IsZero() ? UINT32_MAX : criteria.dateTo.Raw());
    std::vector<std::uint32_t> lines;
    while (statement.Step()) lines.push_back(static_cast<std::uint32_t>(statement.Int(0)));
    return lines;
}

void Walk(TxList& list) {
    for (list.current = 0; list.current < list.lines.size() && !(list.flags & TxList::stop); ++list.current) {
        list.line.reset();
        list.proc(&list, TxList::lineMessage);
    }
}
} // namespace

TCritType* GetTCrit() {
    if (TakeRefusal("GetTCrit") != 0) return nullptr;
    CountBuffer(1);
    return new TCritType;
}

void DefaultTCrit(TCritType* criteria) { *criteria = TCritType(); }

void FreeTCrit(TCritType* criteria) {
    if (!criteria) return;
    CountBuffer(-1);
    delete criteria;
}

TCritType TCritEditNew() { return {}; }

bool GetLatestTransDate(DateType32& date) try {
    if (!CompanyFile::Active()) return false;
    Statement statement("SELECT max(date) FROM trans WHERE isDraft = 0");
    if (!statement.Step() || statement.IsNull(0)) return false;
    date = DateType32::FromRaw(static_cast<std::uint32_t>(statement.Int(0)));
    return true;
} catch (const StoreError& error) {
    ReportFailedRead(error);
    return false;
}

TxList* CreateTxList(std::int32_t listKind, const TCritType& criteria, TxListProc proc, void* ref) try {
    if (TakeRefusal("CreateTxList") != 0) return nullptr;
    auto list = std::make_unique<TxList>();
    if (CompanyFile::Active()) list->lines = FindLines(criteria);
    list->count = static_cast<std::int32_t>(list->lines.size());
    list->refValue = ref;
    list->proc = proc;
    CountBuffer(1);
    if (proc && listKind == TxList::readOnCreation) Walk(*list);
    return list.release();
} catch (const StoreError& error) {
    ReportFailedRead(error);
    return nullptr;
}

bool TxListRead(TxList* list) {
    if (!list) return false;
    if (list->proc) Walk(*list);
    return true;
}

bool TxListTargReadNeeds(TxList* list) {
    if (!list || list->current >= list->lines.size()) return false;
    if (!list->line) {
        auto line = std::make_unique<TargType>();
        if (!line->Read(list->lines[list->current])) return false;
        list->line = std::move(line);
    }
    return true;
}

void CloseTxList(TxList* list) {
    if (!list) return;
    CountBuffer(-1);
    delete list;
}
