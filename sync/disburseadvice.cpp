#include "sync/disburseadvice.h"

#include "exchange/performancemonitor.h"
#include "foundation/deletedlogs.h"
#include "host/corekit/check.h"
#include "host/corekit/log.h"
#include "host/hostbase/query.h"
#include "host/hostbase/switches.h"
#include "host/journalengine/transtag.h"
#include "host/ledgerentries/payitem.h"
#include "host/recordstore/records.h"
#include "mapping/recordids.h"
#include "service/payqueries.h"
#include "service/psdates.h"
#include "service/psdebug.h"
#include "service/psidqueries.h"
#include "service/servicestates.h"
#include "sync/payrollruns.h"
#include "sync/uploaddatainfo.h"

#include <algorithm>
#include <unordered_set>

bool IsDisburseAdviceDisabled() {
    return KillSwitchHelper::getInstance().IsFeatureEnabled("Payroll", "DisableDisburseAdvice");
}

// --- the amounts of the runs

void CDisburseAdvice::AddPayrollRunDate(DateType32 date) {
    m_runDates.try_emplace(date);
    m_quarters.try_emplace(DateToQuarter(date));
    ++m_paychecks;
}

void CDisburseAdvice::AccumulateDisburseAdvice(const WendraPaycheckTaxLineTag& line, std::int32_t item,
                                               bool notYetAcknowledged) {
    const auto quarter = m_quarters.find(DateToQuarter(line.date));
    if (line.isPayment || quarter == m_quarters.end()) return;
    const TaxAmounts amounts{line.amount, line.wageBase, line.tipsWageBase};
    if (!line.isVoid) quarter->second.Add(item, amounts);
    const auto run = m_runDates.find(line.date);
    if (notYetAcknowledged && run != m_runDates.end()) run->second.Add(item, line.isVoid ? -amounts : amounts);
}

bool CDisburseAdvice::SetYTDAmountAndWageBase(DateType32 date) {
    return m_years.LoadYear(date) != CStoredYTDTotals::notLoaded;
}

CDisburseAdviceGenerator::Periods CDisburseAdvice::AmountsOf(DateType32 runDate, const CCPayItem& item) const {
    return {m_runDates.at(runDate).Of(item), m_quarters.at(DateToQuarter(runDate)).Of(item),
            m_years.GetItemTotals(item, m_years.FindYear(runDate))};
}

// --- generators

namespace {

using PreServiceData = CPreServiceDisburseAdviceData;

// The taxes of one payroll run.
class COnServiceDatedLiabDisburseAdviceGenerator final : public CDisburseAdviceGenerator {
public:
    COnServiceDatedLiabDisburseAdviceGenerator(const CDisburseAdvice& advice, DateType32 date)
        : m_advice(advice), m_date(date) {}

private:
    std::int32_t GetTaxQuarter() const override { return DateToQuarterNumber(m_date); }
    Periods GetAmounts(const CCPayItem& item) const override { return m_advice.AmountsOf(m_date, item); }

    const CDisburseAdvice& m_advice;
    DateType32 m_date;
};

// What was paid or accrued on one date before the service.
class CPreServiceBalanceByDateDisburseAdviceGenerator final : public CDisburseAdviceGenerator {
public:
    enum Kind : std::uint8_t { Payment, Accrual };
    CPreServiceBalanceByDateDisburseAdviceGenerator(const PreServiceData& data, DateType32 date, Kind kind)
        : m_data(data), m_date(date), m_kind(kind) {}

private:
    std::int32_t GetTaxQuarter() const override { return DateToQuarterNumber(m_date); }
    Periods GetAmounts(const CCPayItem& item) const override {
        if (m_kind == Accrual) {
            const CStoredYTDTotals& years = m_data.StoredTotals();
            return {m_data.DatedAccruals().at(m_date).Of(item), m_data.Accruals()[QuarterIndexOf(m_today)].Of(item),
                    years.GetItemTotals(item, years.FindYear(m_today))};
        }
        constexpr TaxAmounts empty{refBalEmptyDollar, refBalEmptyDollar, refBalEmptyDollar};
        return {-m_data.DatedPayments().at(m_date).Of(item), empty, empty};
    }

    const PreServiceData& m_data;
    DateType32 m_date;
    Kind m_kind;
    DateType32 m_today = GetSystemDate();
};

// What was accrued in an earlier quarter of this year.
class CPreServiceQtrLiabDisburseAdviceGenerator final : public CDisburseAdviceGenerator {
public:
    CPreServiceQtrLiabDisburseAdviceGenerator(const PreServiceData& data, std::size_t quarterIndex)
        : m_data(data), m_quarter(quarterIndex) {}

private:
    std::int32_t GetTaxQuarter() const override { return static_cast<std::int32_t>(m_quarter) + 1; }
    Periods GetAmounts(const CCPayItem& item) const override {
        const TaxAmounts accrued = m_data.Accruals()[m_quarter].Of(item);
        TaxAmounts year;
        for (std::size_t quarter = 0; quarter <= m_quarter; ++quarter) year += m_data.Accruals()[quarter].Of(item);
        return {accrued, accrued, year};
    }

    const PreServiceData& m_data;
    std::size_t m_quarter;
};

} // namespace

// --- the advice of a company that is on the service

namespace {

enum TaxLineColumn : std::int32_t {
    Transaction,
    EffectiveDate,
    View,
    ServiceId,
    EverSentMark,
    Amount,
    AmountState,
    WageBase,
    TipsWageBase,
    Item,
};

// Selects the liability lines of the listed items. Transactions without a service ID are unknown to the service.
DQEWrapper TaxLines(const std::vector<std::int32_t>& items, DateType32 since) {
    DQEWrapper query(true);
    query.SetTransForPayroll();
    for (const ColumnId column : {Col::Transaction, Col::EffectiveDate, Col::View, Col::ServiceId, Col::EverSent,
                                  Col::Amount, Col::AmountState, Col::WageBase, Col::TipsWageBase, Col::PayItem}) {
        query.SetSelect(column);
    }
    query.SetStatement(Col::ServiceId, SelectOp::NotEqual, 0);
    query.SetStatement(Col::EffectiveDate, SelectOp::AtLeast, since);
    query.SetStatement(Col::PayItem, SelectOp::In, InList(items));
    query.SetStatement(Col::CompanyPaidHalf, SelectOp::NotEqual, MajorHalf);
    return query;
}

WendraPaycheckTaxLineTag TaxLineOf(const DQEWrapper& row) {
    WendraPaycheckTaxLineTag line;
    line.isPayment = PSGetTxKind(row.GetInt(View)) == PSTXN_PAYMENT;
    line.amount = row.GetBalType(Amount, AmountState);
    line.wageBase = row.GetBalType(WageBase, DQE::NoStateColumn);
    line.tipsWageBase = row.GetBalType(TipsWageBase, DQE::NoStateColumn);
    line.date = row.GetDateType(EffectiveDate);
    return line;
}

template <class Test>
std::vector<std::int32_t> PayItemsWhere(Test test) {
    std::vector<std::int32_t> found;
    for (const CCPayItem& item : Records<CCPayItem>(AllRecordsView, ShowInactive)) {
        if (test(item)) found.push_back(item.GetRecNum());
    }
    return found;
}

std::unordered_set<std::uint32_t> TransactionsOf(const CUploadDataInfo& upload) {
    std::unordered_set<std::uint32_t> transactions;
    for (const PendingTxEntry& entry : upload.m_pToSendPaychecks) transactions.insert(entry.transRecNum);
    for (const PendingTxEntry& entry : upload.m_pToSendPayrollTxs) transactions.insert(entry.transRecNum);
    return transactions;
}

} // namespace

bool CPayrollRunDataManager::AddDisburseAdvices() {
    if (m_level.Lists(OE_ID_HALVPS_SYNCSWITCHES, OE_ID_HALVPS_SYNCPRESERVICEADVICE))
        return IsDisburseAdviceDisabled() || AddOfxApplicationDisburseAdvices();
    if (!m_level.Lists(OE_ID_HALVPS_SYNCSWITCHES, OE_ID_HALVPS_SYNCONSERVICEADVICE)) return true;
    AddOfxVoidedTransactions();
    if (IsDisburseAdviceDisabled()) return true;
    return AccumulateServiceTaxLines() && AddOfxDisburseAdvice();
}

void CPayrollRunDataManager::FindAdvisedTaxItems() {
    if (!m_level.Lists(OE_ID_HALVPS_SYNCSWITCHES, OE_ID_HALVPS_SYNCONSERVICEADVICE) || IsDisburseAdviceDisabled() ||
        !TaxServiceIsActive()) {
        return;
    }
    m_taxItems = PayItemsWhere([](const CCPayItem& item) { return PSIsOnServiceTaxItem(item, false); });
    m_firstTaxDate = PSGetLastValidServiceDate();
}

// Adds the lines that TaxLines would select, so that the paycheck need not be read again. An opening balance is left to
// the query, because it may count for another date than that of its run.
void CPayrollRunDataManager::AccumulatePaycheckTaxLines(const TransTag& paycheck) {
    const TransRecord& head = paycheck.GetMaster()->Fields();
    if (m_taxItems.empty() || head.view != TVIEW_PAYCHECK) return;
    m_accumulatedPaychecks.push_back(static_cast<std::int32_t>(paycheck.GetMaster()->GetRecNum()));
    if (head.isDraft || head.payrollServiceID == 0 || head.date < m_firstTaxDate) return;
    const bool isNew = !WendraEverAcked(head.view, head.payrollServiceID, head.payrollEverSent);
    for (std::int32_t i = 0; i <= paycheck.GetNumTargets(); ++i) {
        const LineRecord& line = paycheck.GetTarget(i)->Fields();
        const auto item = static_cast<std::int32_t>(line.payItem);
        if (line.minor || std::ranges::find(m_taxItems, item) == m_taxItems.end()) continue;
        const WendraPaycheckTaxLineTag taxes{
            .amount = line.major ? -line.amount : line.amount, // as on the minor line
            .wageBase = BalFromCents(line.wageBase.value),
            .tipsWageBase = BalFromCents(line.tipsWageBase.value),
            .date = head.date};
        m_disburseAdvice.AccumulateDisburseAdvice(taxes, item, isNew);
    }
}

// Adds the lines of the other transactions in the quarters of the runs.
bool CPayrollRunDataManager::AccumulateServiceTaxLines() {
    if (m_taxItems.empty() || m_runs.empty()) return true;
    const DateType32 firstQuarter = QuarterToDate(DateToQuarter(m_runs.begin()->first), FirstDayOfPeriod);
    DQEWrapper lines = TaxLines(m_taxItems, std::max(firstQuarter, m_firstTaxDate));
    lines.SetStatement(Col::Transaction, SelectOp::NotIn, InList(m_accumulatedPaychecks));
    if (!lines.DoQuery().Succeeded()) {
        Log::Error("PS_ERROR: the query for the tax lines of the disburse advice failed\n");
        return false;
    }
    // What another user has saved since the upload was collected is advised with the upload that carries it.
    const std::unordered_set<std::uint32_t> uploaded = TransactionsOf(*m_pUploadDataInfo);
    std::uint32_t transaction = 0;
    bool isNew = false; // of `transaction`, whose lines usually follow each other
    for (bool row = lines.First(); row; row = lines.Next()) {
        const TViewType view = lines.GetInt(View);
        if (PSGetTxKind(view) == PSTXN_OTHER) continue;
        if (lines.GetTransPtrType(Transaction) != transaction) {
            transaction = lines.GetTransPtrType(Transaction);
            const auto everSent = static_cast<std::uint8_t>(lines.GetInt(EverSentMark));
            isNew =
                uploaded.contains(transaction) && !WendraEverAcked(view, lines.GetUnsignedLong(ServiceId), everSent);
        }
        m_disburseAdvice.AccumulateDisburseAdvice(TaxLineOf(lines), lines.GetListElementIDType(Item), isNew);
    }
    return true;
}

void CPayrollRunDataManager::AddOfxVoidedTransactions() {
    const StepTiming timing("AddingOfVoidedTransaction_Ofx");
    CWendraVoidPaycheckLog voided;
    for (WendraPaycheckTaxLineTag* line = voided.First(); line; line = voided.Next()) {
        if (!line->amount.IsNonZero() && !line->wageBase.IsNonZero()) continue;
        CCPayItem item;
        VXWendraPayItemIDToPayItem(item, line->payItem);
        line->isVoid = true;
        if (item.IsValid()) m_disburseAdvice.AccumulateDisburseAdvice(*line, item.GetRecNum(), true);
    }
}

bool CPayrollRunDataManager::AddOfxDisburseAdvice() {
    const StepTiming timing("AddingOfDisburseAdvice_Ofx");
    PerformanceDataMonitor::AddData("noOfDatedDisburseAdvice_Ofx", m_disburseAdvice.CountPaychecks());
    if (m_runs.empty()) return true;
    const std::size_t items = PayItemsWhere([](const CCPayItem& item) { return item.GetOnPayrollService(); }).size();
    PerformanceDataMonitor::AddData("totalOnServicePayrollItem_Ofx", static_cast<double>(items));
    return std::ranges::all_of(m_runs, [this](const auto& dateAndRun) {
        const auto& [date, run] = dateAndRun;
        return m_disburseAdvice.SetYTDAmountAndWageBase(date) &&
               COnServiceDatedLiabDisburseAdviceGenerator(m_disburseAdvice, date).BuildOfxDisburseAdvice(*run.run);
    });
}

// --- the advice of a company's first upload

namespace {

bool Attach(OEPayrollRun* run, const CDisburseAdviceGenerator& generator) {
    if (!Log::Check(run != nullptr, "pOfxPayrollRun")) return false;
    std::unique_ptr<OEDisburseAdvice> advice = generator.BuildOfxDisburseAdvice();
    return advice && FieldWriter(*run).Child<&OEPayrollRun::SetDisburseAdvice>(std::move(advice));
}

} // namespace

// A run holds one advice, so each payment and each quarter gets a run of its own, even on a date that has one.
bool CPayrollRunDataManager::AddOfxApplicationDisburseAdvices() {
    using ByDate = CPreServiceBalanceByDateDisburseAdviceGenerator;
    const StepTiming timing("AddingDisburseAdvice_PayrollFieldInMap_Ofx");
    const DateType32 today = GetSystemDate();
    PreServiceData* const data = PSGetPreServiceDisburseAdviceData(true);
    if (!data || data->StoredTotals().LoadYear(today) == CStoredYTDTotals::notLoaded) return false;
    for (const auto& [date, paid] : data->DatedPayments()) {
        if (!Attach(AppendRun(date), ByDate(*data, date, ByDate::Payment))) return false;
    }
    for (std::size_t quarter = 0; quarter < QuarterIndexOf(today); ++quarter) {
        DateType32 lastDay;
        GetQuarterDateOfCurrentYear(lastDay, static_cast<std::uint16_t>(quarter + 1), true);
        if (!Attach(AppendRun(lastDay), CPreServiceQtrLiabDisburseAdviceGenerator(*data, quarter))) return false;
    }
    for (const auto& [date, accrued] : data->DatedAccruals()) {
        const Run* const withPaychecks = FindOfxPayrollRunByDate(date);
        OEPayrollRun* const run = withPaychecks ? withPaychecks->run : AppendRun(date);
        if (!Attach(run, ByDate(*data, date, ByDate::Accrual))) return false;
    }
    if (PSDebugFlag("DebugDisplayPreServiceLiab", false)) data->DumpData();
    return true;
}
