#include "service/preservicedata.h"

#include "host/corekit/log.h"
#include "host/hostbase/money.h"
#include "host/hostbase/query.h"
#include "host/hostbase/working.h"
#include "host/ledgerentries/payitem.h"
#include "host/recordstore/records.h"
#include "host/small/statereset.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/filemgr.h"
#include "host/wagecalc/taxtable.h"
#include "host/wagecalc/yeartodate.h"
#include "resources/texts/working.h"
#include "service/payqueries.h"
#include "service/psdates.h"
#include "service/servicestates.h"

#include <string>

TaxAmounts& TaxAmounts::operator+=(const TaxAmounts& other) {
    BalAddPtr(&amount, &other.amount);
    BalAddPtr(&wageBase, &other.wageBase);
    BalAddPtr(&tipsWageBase, &other.tipsWageBase);
    return *this;
}

TaxAmounts AmountsByItem::Of(const CCPayItem& item) const {
    const auto found = m_amounts.find(item.GetRecNum());
    return found == m_amounts.end() ? TaxAmounts() : found->second;
}

std::size_t QuarterIndexOf(DateType32 date) {
    return static_cast<std::size_t>(DateToQuarter(date)) % CPreServiceDisburseAdviceData::quartersInYear;
}

// --- stored totals

std::int16_t CStoredYTDTotals::LoadYear(DateType32 date) {
    if (const std::int16_t slot = FindYear(date); slot != notLoaded) return slot;
    const ReadWatch reads;
    AmountsByItem totals;
    const std::int32_t employees = EdListViewIter(EdListTypeToList(nameList), EmployeeView, ShowInactive).GetTotal();
    const WorkingDialog working(text::ScanningTransactions, employees);
    for (const auto& [item, stored] : SumYearToDate(date))
        totals.Add(item, {stored.amount, stored.wageBase, stored.tipsWageBase});
    Percent(employees);
    if (reads.Failed()) return notLoaded;
    m_years.push_back({date.GetYear(), std::move(totals)});
    return FindYear(date);
}

std::int16_t CStoredYTDTotals::FindYear(DateType32 date) const {
    for (std::size_t slot = m_years.size(); slot-- > 0;) {
        if (m_years[slot].year == date.GetYear()) return static_cast<std::int16_t>(slot);
    }
    return notLoaded;
}

TaxAmounts CStoredYTDTotals::GetItemTotals(const CCPayItem& item, std::int16_t slot) const {
    if (slot < 0 || slot >= std::ssize(m_years)) return {};
    TaxAmounts totals = m_years[static_cast<std::size_t>(slot)].totals.Of(item);
    if (!item.GetIsEmployeeRec()) totals.amount = -totals.amount; // the records hold the expense
    return totals;
}

// --- pre-service data

namespace {

enum LineColumn : std::int32_t { Item, Half, View, EffectiveDate, Amount, AmountState, WageBase, TipsWageBase };

// Selects the lines with a payroll item that are dated in this year. Their effective date may lie in another.
DQEWrapper LinesOfThisYear() {
    DQEWrapper query;
    query.SetTransForPayroll();
    for (const ColumnId column : {Col::PayItem, Col::CompanyPaidHalf, Col::View, Col::EffectiveDate, Col::Amount,
                                  Col::AmountState, Col::WageBase, Col::TipsWageBase}) {
        query.SetSelect(column);
    }
    const DateType32 today = GetSystemDate();
    query.SetStatement(Col::Date, SelectOp::AtLeast, BeginningOfYear(today));
    query.SetStatement(Col::Date, SelectOp::AtMost, EndOfYear(today));
    query.SetStatement(Col::PayItem, SelectOp::IsNot, "NULL");
    query.SetSorting(Col::PayItem, DQE::Ascending);
    return query;
}

std::size_t StartQuarter() {
    if (TaxServiceIsPending()) return QuarterIndexOf(GetSystemDate());
    return TaxServiceIsActive() ? QuarterIndexOf(GetOnTaxServiceDate()) : 0;
}

bool HasQueries() {
    DBMgr::IDBFileMgr* const file = DBMgr::DBManager::GetActiveFileMgr();
    return file && file->GetKind() != DBMgr::OldIndexFile;
}

struct Instance {
    CPreServiceDisburseAdviceData data;
    bool loaded = false;
};

Instance& TheInstance() {
    static Instance instance;
    return instance;
}

const StateReset instanceReset([] { TheInstance() = {}; });

} // namespace

bool CPreServiceDisburseAdviceData::Load() {
    *this = {};
    if (!HasQueries()) return false;
    const ReadWatch reads;
    DQEWrapper lines = LinesOfThisYear();
    const bool found = lines.DoQuery().Succeeded();
    if (found) AddLines(lines);
    if (found && !reads.Failed()) return true;
    *this = {};
    return false;
}

void CPreServiceDisburseAdviceData::AddLines(DQEWrapper& lines) {
    const std::int32_t thisYear = GetSystemDate().GetYear();
    const std::size_t startQuarter = StartQuarter();
    std::int32_t item = 0;
    bool onService = false; // of `item`; the lines are sorted by it
    for (bool row = lines.First(); row; row = lines.Next()) {
        if (lines.GetListElementIDType(Item) != item) {
            item = lines.GetListElementIDType(Item);
            onService = PSIsOnServiceTaxItem(CCPayItem(item), false);
        }
        std::uint8_t major = 0, minor = 0;
        MapCompanyPaidToMajorMinor(lines.GetInt(Half), major, minor);
        const DateType32 date = lines.GetDateType(EffectiveDate);
        if (!onService || major || date.GetYear() != thisYear) continue;
        const std::size_t quarter = QuarterIndexOf(date);
        TaxAmounts line;
        line.amount = lines.GetBalType(Amount, AmountState);
        if (ViewIsPayment(lines.GetInt(View))) {
            m_payments[quarter].Add(item, line);
            m_datedPayments[date].Add(item, line);
            continue;
        }
        line.wageBase = lines.GetBalType(WageBase, DQE::NoStateColumn);
        line.tipsWageBase = lines.GetBalType(TipsWageBase, DQE::NoStateColumn);
        m_accruals[quarter].Add(item, line);
        if (quarter >= startQuarter) m_datedAccruals[date].Add(item, line);
    }
}

CPreServiceDisburseAdviceData* PSGetPreServiceDisburseAdviceData(bool reload) {
    Instance& instance = TheInstance();
    if (reload || !instance.loaded) instance.loaded = instance.data.Load();
    return instance.loaded ? &instance.data : nullptr;
}

// --- the debug dump

namespace {

constexpr char separator[] = "******************************************************\n";

std::string DayText(DateType32 date) {
    return std::to_string(date.GetMonth()) + '/' + std::to_string(date.GetDay()) + '/' + std::to_string(date.GetYear());
}

void DumpLine(const CCPayItem& item, BalType accrual, BalType payment, const std::string& when) {
    if (!accrual.IsNonZero() && !payment.IsNonZero()) return;
    Log::Trace("%-15.15s  %13.13s  %13.13s %s\n", item.GetName().c_str(), Money2Str(accrual).c_str(),
               Money2Str(payment).c_str(), when.c_str());
}

} // namespace

void CPreServiceDisburseAdviceData::DumpData() const {
    const DateType32 today = GetSystemDate();
    for (const char* const line : {"\n", "\n", separator}) Log::Trace("%s", line);
    Log::Trace("Summaries of Pre-Service Liability Accruals and Payments as of %s\n", DayText(today).c_str());
    for (const char* const line : {separator, "\n", "Payroll Item    Accrual     Payment     When?\n"})
        Log::Trace("%s", line);
    for (const CCPayItem& item : Records<CCPayItem>(AllRecordsView, ShowInactive)) {
        for (std::size_t quarter = 0; quarter <= QuarterIndexOf(today); ++quarter) {
            DumpLine(item, m_accruals[quarter].Of(item).amount, m_payments[quarter].Of(item).amount,
                     "End of Q" + std::to_string(quarter + 1));
        }
        for (const auto& [date, accrued] : m_datedAccruals) DumpLine(item, accrued.Of(item).amount, {}, DayText(date));
        for (const auto& [date, paid] : m_datedPayments) DumpLine(item, {}, paid.Of(item).amount, DayText(date));
    }
    for (const char* const line : {separator, "End of Pre-Service Liability Accrual/Payment Summaries\n", separator})
        Log::Trace("%s", line);
}
