#include "host/postings/paycheck.h"

#include "host/entryeditor/paylines.h"
#include "host/hostbase/query.h"
#include "host/journalengine/faults.h"
#include "host/ledgerentries/calcpayitem.h"
#include "host/postings/setter.h"
#include "host/storehost/statement.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <map>

// A pay-item line and its state relative to the current record.
struct CCalcPayrollTransaction::PayLine {
    std::unique_ptr<CCalcPayItem> item = std::make_unique<CCalcPayItem>();
    std::int32_t initialKind = 0;
    std::vector<std::uint32_t> keys; // of its one or two lines, the major one first; none before it is booked
    LineRecord snapshot;             // the item's values when it was last read or booked
    bool rebook = true;              // its transaction lines may not match the item
    bool changed = true;             // it has unsaved changes

    bool NeedsBooking() const { return rebook || !LineTable().Equal(snapshot, LineOf(*item)); }

    // A line holds five list records and is expensive to create and destroy. An upload reads thousands of paychecks
    // one after another, so the lines of a destroyed transaction are kept for the next one.
    static std::unique_ptr<PayLine> Read(const LineRecord& fields, bool mayChange);
    static void Recycle(std::unique_ptr<PayLine> line);

private:
    static constexpr std::size_t maxSpares = 64;
    static std::vector<std::unique_ptr<PayLine>>& Spares();
};

// Never destroyed, because a transaction in a static object may outlive this file's statics.
std::vector<std::unique_ptr<CCalcPayrollTransaction::PayLine>>& CCalcPayrollTransaction::PayLine::Spares() {
    static auto& spares = *new std::vector<std::unique_ptr<PayLine>>;
    return spares;
}

std::unique_ptr<CCalcPayrollTransaction::PayLine> CCalcPayrollTransaction::PayLine::Read(const LineRecord& fields,
                                                                                         bool mayChange) {
    std::unique_ptr<PayLine> line;
    if (Spares().empty()) {
        line = std::make_unique<PayLine>();
    } else {
        line = std::move(Spares().back());
        Spares().pop_back();
    }
    line->item->SetRecNum(static_cast<std::int32_t>(fields.payItem)); // a spare line's copy may be outdated
    ReadItem(fields, *line->item);
    if (mayChange) line->snapshot = LineOf(*line->item);
    line->rebook = line->changed = false;
    return line;
}

// Releases the line's locks and clears everything that Read does not overwrite.
void CCalcPayrollTransaction::PayLine::Recycle(std::unique_ptr<PayLine> line) {
    if (Spares().size() == maxSpares) return;
    CCalcPayItem& item = *line->item;
    item.ReleaseWriteLock();
    const std::array<CAbstractEdListElement*, 4> links{
        &item.payClass, &item.customerJob, &item.serviceItem, &item.workersCompCode};
    for (CAbstractEdListElement* link : links) {
        if (link->GetRecNum() != 0 || link->NeedsToBeWritten()) link->SetRecNum(0);
    }
    item.limit = BalType();
    item.mark = 0;
    Spares().push_back(std::move(line));
}

namespace {

std::int32_t KindOf(std::int16_t itemType) {
    using Kind = CCalcPayrollTransaction;
    switch (itemType) {
    case SalaryItem: return Kind::salaryLines;
    case HourlyItem: return Kind::hourlyLines;
    case CommissionItem:
    case BonusItem: return Kind::commissionLines;
    case AdditionItem:
    case DeductionItem:
    case ContributionItem:
    case OtherTaxItem: return Kind::otherLines;
    case FederalTaxItem:
    case StateWithholdingItem:
    case StateDisabilityItem:
    case StateUnemploymentItem: return Kind::taxLines;
    case DirectDepositItem: return Kind::depositLines;
    default: return -1;
    }
}

bool IsWorkersComp(const CCalcPayItem& item) { return item.GetRecNum() != 0 && item.GetSpecial() == WorkersComp; }

std::int32_t IndexOf(const TransTag& trans, std::uint32_t key) {
    std::int32_t i = trans.GetNumTargets();
    while (i >= 0 && trans.GetTarget(i)->GetKey() != key) --i;
    return i;
}

// Returns the employee's year-to-date total of each payroll item, excluding the paycheck `self`.
std::map<std::uint32_t, std::int64_t> YearToDate(const TransRecord& head, std::uint32_t self) {
    static const std::string sql =
        "SELECT l.payItem, l.amount FROM trans t CROSS JOIN line l ON l.trans = t.rec "
        "WHERE t.payee = ? AND t.payrollDate BETWEEN ? AND ? AND t.rec <> ? AND t.isDraft = 0 "
        "AND t.view IN " +
        InList({TVIEW_PAYCHECK, TVIEW_BEGINBALCHECK, TVIEW_LIABADJUST, TVIEW_CARRYOVER}) +
        " AND l.payItem IS NOT NULL AND l.minor = 0";
    Statement statement(sql);
    statement.Bind(1, head.payee).Bind(2, BeginningOfYear(head.date).Raw()).Bind(3, head.date.Raw()).Bind(4, self);
    std::map<std::uint32_t, std::int64_t> sums; // SQLite would sort the lines to group them
    while (statement.Step()) sums[static_cast<std::uint32_t>(statement.Int(0))] += statement.Int(1);
    return sums;
}
} // namespace

CCalcPayItem* CCalcList::First() {
    m_next = 0;
    return Next();
}

CCalcPayItem* CCalcList::Next() { return m_next < m_lines.size() ? m_lines[m_next++] : nullptr; }

CCalcPayrollTransaction::CCalcPayrollTransaction(std::unique_ptr<TXNConfirm> confirm, TViewType view)
    : CPayrollTransaction(std::move(confirm), view) {}

CCalcPayrollTransaction::~CCalcPayrollTransaction() {
    m_edit->OnRead(nullptr);
    // In reverse order, so that a similar paycheck gets each line for the same payroll item, whose texts fit.
    for (auto line = m_lines.rbegin(); line != m_lines.rend(); ++line) PayLine::Recycle(std::move(*line));
}

std::vector<std::unique_ptr<CCalcPayrollTransaction::PayLine>>& CCalcPayrollTransaction::Lines() {
    if (!m_read) ReadLines();
    return m_lines;
}

CCalcPayrollTransaction::PayLine* CCalcPayrollTransaction::OwnerOf(std::uint32_t key) const {
    const auto owner = std::find_if(m_lines.begin(), m_lines.end(), [&](const auto& line) {
        return std::find(line->keys.begin(), line->keys.end(), key) != line->keys.end();
    });
    return owner == m_lines.end() ? nullptr : owner->get();
}

// Normally a minor line follows its major line. Lines in another order are paired by their payroll item.
CCalcPayrollTransaction::PayLine* CCalcPayrollTransaction::FirstHalfOf(const TargType& minor) const {
    const LineRecord& fields = minor.Fields();
    PayLine* before = OwnerOf(m_edit->Current().GetTarget(fields.position - 1)->GetKey());
    if (before && (before->changed || before->snapshot.payItem == fields.payItem)) return before;
    const auto major = std::find_if(m_lines.begin(), m_lines.end(), [&](const auto& line) {
        return line->keys.size() == 1 && line->snapshot.payItem == fields.payItem && IsCompanyPaid(*line->item);
    });
    return major == m_lines.end() ? nullptr : major->get();
}

// Lines without a payroll item are skipped.
void CCalcPayrollTransaction::ReadLines() {
    m_read = true;
    const TransTag& trans = m_edit->Current();
    const bool isReread = !m_lines.empty();
    m_lines.reserve(static_cast<std::size_t>(trans.GetNumTargets() + 1));
    for (std::int32_t i = 1; i <= trans.GetNumTargets(); ++i) {
        const TargType& stored = *trans.GetTarget(i);
        const LineRecord& fields = stored.Fields();
        if (fields.payItem == 0 || (isReread && OwnerOf(stored.GetKey()))) continue;
        if (fields.minor) {
            if (PayLine* first = FirstHalfOf(stored)) first->keys.push_back(stored.GetKey());
            continue;
        }
        std::unique_ptr<PayLine> line = PayLine::Read(fields, !m_edit->IsToRead());
        line->initialKind = KindOf(line->item->GetPayItemType());
        line->keys = {stored.GetKey()};
        m_lines.push_back(std::move(line));
    }
}

// The changes to the items are already in the record, possibly merged with what others stored. Only an item whose
// booking failed keeps its change until it can be booked, unless the transaction is void. After a merge a changed item
// is booked again, because another user may have turned its pair into a single line.
void CCalcPayrollTransaction::Loaded(bool asStored) {
    if (!m_read) return;
    const TransTag& trans = m_edit->Current();
    std::vector<std::unique_ptr<PayLine>> lines = std::exchange(m_lines, {});
    for (auto& line : lines) {
        const bool isNew = line->keys.empty();
        std::erase_if(line->keys, [&](std::uint32_t key) { return IndexOf(trans, key) < 0; });
        if (!isNew && line->keys.empty()) {
            m_removed.push_back(std::move(line));
            continue;
        }
        const LineRecord* stored = isNew ? nullptr : &trans.GetTarget(IndexOf(trans, line->keys[0]))->Fields();
        const bool isPending = !asStored && !IsVoid() && line->NeedsBooking();
        if (stored && stored->payItem != 0 && !isPending) {
            ReadItem(*stored, *line->item);
            line->snapshot = LineOf(*line->item);
        }
        if (asStored && std::exchange(line->changed, false)) {
            m_onRollback.Add([saved = line.get()] { saved->changed = true; });
        }
        line->rebook = line->changed || isPending;
        m_lines.push_back(std::move(line));
    }
    ReadLines(); // picks up the lines that others added
}

void CCalcPayrollTransaction::ApplyChanges() {
    if (m_edit->IsToRead()) return;
    bool changed = false;
    for (const auto& line : m_lines) {
        if (line->NeedsBooking()) Book(*line);
        changed = changed || line->changed;
    }
    if (changed) Own().Fields().amount = BalancingAmount(m_edit->Current());
}

void CCalcPayrollTransaction::Book(PayLine& line) try {
    CCalcPayItem& item = *line.item;
    if (item.GetRecNum() != 0 && !IsRead(item)) item.SetPayItem(CCPayItem(item.GetRecNum())); // retries the read
    TransTag& trans = m_edit->Current();
    std::vector<std::uint32_t> keys;
    for (LineRecord& fields : BookItem(item)) {
        const std::size_t n = keys.size();
        const std::int32_t at = n < line.keys.size() ? IndexOf(trans, line.keys[n]) : -1;
        TargType& target = at >= 0  ? *trans.GetTarget(at)
                           : n == 0 ? trans.AddTarget()
                                    : trans.InsertTarget(IndexOf(trans, keys.back()) + 1);
        LineRecord& old = target.Fields();
        fields.trans = old.trans;
        fields.position = old.position;
        fields.name = Own().Fields().name;
        fields.cleared = old.cleared;
        fields.reconcileDate = old.reconcileDate;
        fields.isBeginBal = old.isBeginBal;
        fields.liabAdjustType = old.liabAdjustType;
        old = std::move(fields);
        keys.push_back(target.GetKey());
    }
    for (std::size_t n = keys.size(); n < line.keys.size(); ++n) trans.DeleteOne(IndexOf(trans, line.keys[n]));
    line.keys = std::move(keys);
    line.snapshot = LineOf(*line.item);
    line.rebook = false;
    line.changed = true;
} catch (const StoreError& error) {
    CompanyFile::Report(error);
    // The line still needs booking, and nothing is stored until that succeeds.
}

bool CCalcPayrollTransaction::Prepare() try {
    FillYearToDate();
    ApplyChanges();
    return std::none_of(m_lines.begin(), m_lines.end(), [](const auto& line) { return line->NeedsBooking(); });
} catch (const StoreError& error) {
    CompanyFile::Report(error);
    return false;
}

void CCalcPayrollTransaction::FillYearToDate() {
    const TransTag& trans = m_edit->Current();
    std::vector<CCalcPayItem*> unset;
    for (const auto& line : m_lines) {
        const bool isNew = line->keys.empty() || trans.GetTarget(IndexOf(trans, line->keys[0]))->GetRecNum() == 0;
        if (isNew && line->item->GetRecNum() != 0 && (line->item->ytdBefore.flags & BalType::NotEntered)) {
            unset.push_back(line->item.get());
        }
    }
    if (unset.empty() || Head().payee == 0) return;
    const std::map<std::uint32_t, std::int64_t> sums = YearToDate(Head(), GetRecNum());
    for (CCalcPayItem* item : unset) {
        const auto sum = sums.find(static_cast<std::uint32_t>(item->GetRecNum()));
        item->ytdBefore = BalFromCents(sum == sums.end() ? 0 : sum->second);
    }
}

template <class Test>
std::vector<CCalcPayItem*> CCalcPayrollTransaction::Select(Test test) {
    std::vector<CCalcPayItem*> found;
    for (const auto& line : Lines()) {
        if (test(*line)) found.push_back(line->item.get());
    }
    return found;
}

namespace {
CCalcPayItem* Nth(const std::vector<CCalcPayItem*>& items, std::int32_t n) {
    return n >= 0 && n < static_cast<std::int32_t>(items.size()) ? items[static_cast<std::size_t>(n)] : nullptr;
}

template <class Line>
bool IsOfKind(const Line& line, std::int32_t kind) {
    if (line.item->GetRecNum() == 0) return line.initialKind == kind;
    return !IsWorkersComp(*line.item) && KindOf(line.item->GetPayItemType()) == kind;
}
} // namespace

std::int32_t CCalcPayrollTransaction::GetNumPayLines(std::int32_t kind) {
    const auto isOfKind = [&](const auto& line) { return IsOfKind(*line, kind); };
    return static_cast<std::int32_t>(std::ranges::count_if(Lines(), isOfKind));
}

CCalcPayItem* CCalcPayrollTransaction::GetPayLine(std::int32_t kind, std::int32_t n) {
    for (const auto& line : Lines()) {
        if (IsOfKind(*line, kind) && n-- == 0) return line->item.get();
    }
    return nullptr;
}

CCalcPayItem* CCalcPayrollTransaction::NewPayLine(std::int32_t kind) {
    if (TakeRefusal("NewPayLine") != 0) return nullptr;
    auto line = std::make_unique<PayLine>();
    line->initialKind = kind == newHourlyLine ? hourlyLines : kind;
    line->item->payClass = GetClass();
    Lines().push_back(std::move(line));
    return m_lines.back()->item.get();
}

void CCalcPayrollTransaction::RemovePayLines(std::int32_t kind) {
    Lines();
    ApplyChanges();
    TransTag& trans = m_edit->Current();
    const auto removed =
        std::stable_partition(m_lines.begin(), m_lines.end(), [&](const auto& line) { return !IsOfKind(*line, kind); });
    for (auto line = removed; line != m_lines.end(); ++line) {
        for (const std::uint32_t key : (*line)->keys) trans.DeleteOne(IndexOf(trans, key));
        m_removed.push_back(std::move(*line));
    }
    m_lines.erase(removed, m_lines.end());
    Own().Fields().amount = BalancingAmount(trans);
}

std::int32_t CCalcPayrollTransaction::NumWorkersCompItem() {
    return static_cast<std::int32_t>(Select([](const PayLine& line) { return IsWorkersComp(*line.item); }).size());
}

CCalcPayItem* CCalcPayrollTransaction::GetNthWorkersCompItem(std::int32_t n) {
    return Nth(Select([](const PayLine& line) { return IsWorkersComp(*line.item); }), n);
}

CCalcList& CCalcPayrollTransaction::GetCalcList(std::int32_t kind) {
    m_list.m_lines = Select([&](const PayLine& line) {
        return kind == companyTaxList && line.item->GetRecNum() != 0 && line.item->IsCompanyPaidTax();
    });
    m_list.m_next = 0;
    return m_list;
}

BalType CCalcPayrollTransaction::GetIncomeSubjectToTax(const CCalcPayItem& tax, std::int32_t) {
    BalType sum = BalFromCents(0);
    for (const CCalcPayItem* item : Select([](const PayLine& line) { return line.item->GetRecNum() != 0; })) {
        const std::int16_t type = item->GetPayItemType();
        const bool isWage = type == SalaryItem || type == HourlyItem || type == CommissionItem || type == BonusItem;
        const bool adjusts = type == AdditionItem || type == DeductionItem || type == ContributionItem;
        if (isWage || (adjusts && item->AddToGross(tax))) sum = BalAdd(sum, item->amount);
    }
    return sum;
}

std::int32_t CCalcPayrollTransaction::SetPayPeriodBegin(DateType32 date) {
    return Set("SetPayPeriodBegin", &TransRecord::payPeriodBegin, date);
}

std::int32_t CCalcPayrollTransaction::SetPayPeriodEnd(DateType32 date) {
    return Set("SetPayPeriodEnd", &TransRecord::payPeriodEnd, date);
}

std::int32_t CCalcPayrollTransaction::SetPayee(const CName& payee) {
    return Set("SetPayee", [&] {
        TransTag& trans = m_edit->Current();
        for (std::int32_t i = 0; i <= trans.GetNumTargets(); ++i) trans.GetTarget(i)->SetName(payee);
    });
}

std::int32_t CPaycheck::Create(std::uint32_t trans, std::unique_ptr<TXNConfirm> confirm,
                               std::unique_ptr<CPaycheck>& out, std::int32_t) {
    return Make<CPaycheck>(trans, std::move(confirm), out);
}

CPaycheck::CPaycheck(std::unique_ptr<TXNConfirm> confirm)
    : CCalcPayrollTransaction(std::move(confirm), TVIEW_PAYCHECK) {}

void CPaycheck::GetClassNameA(char (&name)[112]) { std::strcpy(name, "CPaycheck"); }

std::int32_t CPaycheck::IsClass(const char* name) const {
    return name && std::strcmp(name, "CPaycheck") == 0 ? 0 : CTransaction::IsClass(name);
}

bool CPaycheck::Accepts(const TransRecord& head) const { return head.view == TVIEW_PAYCHECK; }

std::int32_t CPaycheck::SetSickHoursAccrued(TimeType hours) {
    return Set("SetSickHoursAccrued", &TransRecord::sickAccrued, hours);
}

std::int32_t CPaycheck::SetVacationHoursAccrued(TimeType hours) {
    return Set("SetVacationHoursAccrued", &TransRecord::vacationAccrued, hours);
}

std::int32_t CPaycheck::SetFromCancelledRun(bool cancelled) {
    return Set("SetFromCancelledRun", &TransRecord::cancelledRun, cancelled);
}

std::int32_t CBeginBal::Create(std::uint32_t trans, std::unique_ptr<TXNConfirm> confirm,
                               std::unique_ptr<CBeginBal>& out, std::int32_t) {
    return Make<CBeginBal>(trans, std::move(confirm), out);
}

CBeginBal::CBeginBal(std::unique_ptr<TXNConfirm> confirm)
    : CCalcPayrollTransaction(std::move(confirm), TVIEW_BEGINBALCHECK) {}

void CBeginBal::GetClassNameA(char (&name)[112]) { std::strcpy(name, "CBeginBal"); }

std::int32_t CBeginBal::IsClass(const char* name) const {
    return name && std::strcmp(name, "CBeginBal") == 0 ? 0 : CTransaction::IsClass(name);
}

bool CBeginBal::Accepts(const TransRecord& head) const { return head.view == TVIEW_BEGINBALCHECK; }

std::int32_t CBeginBal::SetAccountNotFound(bool missing) {
    return Set("SetAccountNotFound", &TransRecord::accountNotFound, missing);
}
