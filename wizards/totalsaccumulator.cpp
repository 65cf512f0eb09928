// The run of the accumulator and its caches. What a line adds to the totals is defined in totalslines.cpp.
#include "wizards/totalsaccumulator.h"

#include "host/companysettings/dynamicprefs.h"
#include "host/corekit/log.h"
#include "host/hostbase/clocktime.h"
#include "host/hostbase/working.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/filemgr.h"
#include "host/wagecalc/employee.h"
#include "host/wagecalc/formsemployees.h"
#include "resources/texts/working.h"
#include "wizards/dollarsum.h"
#include "wizards/futaforstate.h"
#include "wizards/totalsquery.h"

#include <algorithm>

namespace {

constexpr std::int32_t dayThatCounts = 12; // of a month worked
constexpr double secondsInHour = 3600;
constexpr char noCounty[] = "None Selected";

// The setting has the form "<code>. <county>"; a code that begins with 0 means none.
Util::TString CountyOfSetting(std::string_view setting) {
    const std::size_t stop = setting.find('.');
    if (stop == std::string_view::npos || setting.starts_with('0')) return noCounty;
    Util::TString county(setting.substr(std::min(stop + 2, setting.size())));
    county.TrimLeft();
    county.TrimRight();
    return county;
}

std::int32_t ClampToInt32(std::int64_t value) {
    return static_cast<std::int32_t>(std::clamp<std::int64_t>(value, 0, INT32_MAX));
}

} // namespace

// --- PayrollMasterInfo

PayrollMasterInfo::PayrollMasterInfo(std::uint32_t transaction, DateType32 payPeriodBegin, DateType32 payPeriodEnd,
                                     std::int32_t year)
    : m_transaction(transaction), m_payPeriodBegin(payPeriodBegin), m_payPeriodEnd(payPeriodEnd) {
    if (payPeriodBegin.GetYear() > year || payPeriodEnd.GetYear() < year) return;
    m_endMonth = EmpMonthsWorkedBase::monthsInYear;
    if (payPeriodBegin.GetYear() == year) {
        const bool missed = payPeriodBegin.GetDay() > dayThatCounts;
        m_firstMonth = static_cast<std::uint16_t>(payPeriodBegin.GetMonth() - (missed ? 0 : 1));
    }
    if (payPeriodEnd.GetYear() == year) {
        const bool missed = payPeriodEnd.GetDay() < dayThatCounts;
        m_endMonth = static_cast<std::uint16_t>(payPeriodEnd.GetMonth() - (missed ? 1 : 0));
    }
}

const HoursTotal& PayrollMasterInfo::GetHoursTotals() {
    if (m_hours.total >= 0) return m_hours;
    enum : std::int32_t { Hours, Item };
    DQEWrapper query = totals::SelectLiabilityLines({Col::Hours, Col::PayItem});
    query.SetNesting(true);
    query.SetStatement(Col::Transaction, SelectOp::Equal, m_transaction);
    query.SetStatement(Col::Hours, SelectOp::Greater, 0);
    if (!query.DoQuery().Succeeded()) return m_hours;

    std::int64_t total = 0, regular = 0, overtime = 0, sick = 0, vacation = 0;
    for (bool row = query.First(); row; row = query.Next()) {
        const TimeType time = DMTimeType(query.GetText(Hours));
        const CCPayItem item(query.GetListElementIDType(Item), 1);
        if (PayItemIsOvertime(item)) overtime += time.seconds;
        if (PayItemIsRegular(item)) regular += time.seconds;
        if (PayItemIsVacation(item)) vacation += time.seconds;
        if (PayItemIsSick(item)) sick += time.seconds;
        total += time.seconds;
    }
    const auto hours = [](std::int64_t seconds) { return static_cast<double>(seconds) / secondsInHour; };
    m_hours = {hours(total), hours(regular), hours(overtime), hours(sick), hours(vacation)};
    return m_hours;
}

// --- the run

PayrollTotalsAccumulator::PayrollTotalsAccumulator(const DateType32& begin, const DateType32& end,
                                                   const PayrollTotalsCalcParams& params)
    : m_params(params),
      m_begin(begin),
      m_end(end),
      m_hireAct(begin, end),
      m_futa(std::make_unique<FutaForStateAccumulator>()) {}

PayrollTotalsAccumulator::~PayrollTotalsAccumulator() = default;

void PayrollTotalsAccumulator::Notify(const CPayrollEmployee& employee) {
    m_hireAct.Notify(employee);
    m_futa->SetEmployeeState(employee.GetRecNum(), employee.GetStateLived());
}

bool PayrollTotalsAccumulator::AccumulateTotals() {
    const CDynamicPrefs* preferences = GetPDynPrefs();
    const WorkingDialog working(text::AddingUpPayroll, preferences ? preferences->GetTotTargets() : 0);
    ClearCachedValues();
    DBMgr::IDBFileMgr* file = DBMgr::DBManager::GetActiveFileMgr();
    if (!file || file->GetKind() == DBMgr::OldIndexFile) return true;

    const ReadWatch reads; // of payroll items, employees, hours and tips
    if (ReadAndAccumulate() && !reads.Failed()) return true;
    Log::Error("The payroll totals are empty because the company file could not be read");
    ClearCachedValues();
    return false;
}

bool PayrollTotalsAccumulator::ReadAndAccumulate() {
    if (!BuildPayItemCache()) return false;
    BuildEesForW2BatchFilter();
    if (!BuildMasterCache(m_masters, m_begin, m_end)) return false;
    if (!BuildMasterCache(m_extendedMasters, IncDate(m_end), totals::HighestDate())) return false;
    const WorkingDialog working(text::AddingUpPayroll, InitAccumulatorProgressRange());
    return AccumulatePayments() && AccumulateLiabilities() && AccumulateLiabilitiesExtendedPeriod();
}

bool PayrollTotalsAccumulator::FinalizeFutaForStateTotals() { return m_futa->FinalizeTotals(); }

void PayrollTotalsAccumulator::ClearCachedValues() {
    for (PayrollTotalsList* list :
         {&m_generalTotals, &m_taxItemTotals, &m_paymentTotals, &m_monthsWorkedSummary, &m_countyTaxItemTotals}) {
        list->Clear();
    }
    for (EmployeeLists* lists : {&m_employeeGeneral, &m_employeeTaxItems, &m_employeeMonths}) lists->clear();
    m_hireAct.ClearCachedValues();
    m_counties = {};
    m_futa->Clear();
    m_masters.clear();
    m_extendedMasters.clear();
    m_items.clear();
}

// --- caches

bool PayrollTotalsAccumulator::BuildPayItemCache() {
    DQEWrapper query = totals::Select({RowKind::PayItems}, {Col::PayItem});
    query.SetStatement(Col::IsDeleted, SelectOp::Equal, false);
    if (!query.DoQuery().Succeeded()) return false;
    for (bool row = query.First(); row; row = query.Next()) GetPayItemInfo(query.GetListElementIDType(0));
    return true;
}

PayrollItemInfo& PayrollTotalsAccumulator::GetPayItemInfo(std::int32_t item) {
    return m_items.try_emplace(item, item).first->second;
}

void PayrollTotalsAccumulator::ProcessPayItemInfoCache(PayrollItemInfoProcessor& processor) {
    for (auto& [record, item] : m_items) processor.Process(&item);
}

// Employees are filtered by line, not here: an adjustment from the service may name them only on its detail lines.
bool PayrollTotalsAccumulator::BuildMasterCache(Masters& masters, DateType32 begin, DateType32 end) {
    enum : std::int32_t { Transaction, PayPeriodBegin, PayPeriodEnd };
    DQEWrapper query = totals::Select(
        {RowKind::Adjustments, RowKind::Paychecks}, {Col::Transaction, Col::PayPeriodBegin, Col::PayPeriodEnd});
    totals::LimitToDates(query, begin, end);
    query.SetStatement(Col::IsVoid, SelectOp::Equal, false);
    if (!query.DoQuery().Succeeded()) return false;
    for (bool row = query.First(); row; row = query.Next()) {
        const std::uint32_t transaction = query.GetTransPtrType(Transaction);
        masters.try_emplace(transaction, transaction, query.GetDateType(PayPeriodBegin),
                            query.GetDateType(PayPeriodEnd), m_end.GetYear());
        Percent(1, false);
    }
    return true;
}

PayrollMasterInfo& PayrollTotalsAccumulator::GetMasterInfo(std::uint32_t transaction) {
    const auto found = m_masters.find(transaction);
    return found == m_masters.end() ? m_noMaster : found->second;
}

PayrollMasterInfo& PayrollTotalsAccumulator::GetMasterInfoExtendedPeriod(std::uint32_t transaction) {
    const auto found = m_extendedMasters.find(transaction);
    return found == m_extendedMasters.end() ? m_noMaster : found->second;
}

// --- the employees of a batch of W-2 forms

bool PayrollTotalsAccumulator::FiltersEmployees() const {
    return m_params.w2BatchFilter != 0 && !(m_params.filterFrom == "A" && m_params.filterTo == "Z");
}

void PayrollTotalsAccumulator::BuildEesForW2BatchFilter() {
    m_w2BatchEmployees.clear();
    if (!FiltersEmployees()) return;
    const ElfList batch = GetFormsEmployeeElflist(m_params.w2BatchFilter, m_params.filterFrom, m_params.filterTo);
    for (std::int32_t i = 0; i < ElfListGetCount(batch); ++i) m_w2BatchEmployees.insert(ElfListGetRecNum(batch, i));
}

bool PayrollTotalsAccumulator::CanAddForThisEmployee(std::int32_t employee) const {
    return !FiltersEmployees() || m_w2BatchEmployees.contains(employee);
}

// --- results

void PayrollTotalsAccumulator::GetEmployeeAmounts(std::int32_t employee, double& gross, double& net) {
    gross = net = 0;
    for (const PayrollTotalsBase* record : GetGeneralTotalsListByEmployee(employee)) {
        const auto& period = dynamic_cast<const GeneralTotals&>(*record);
        AddDollars(gross, period.GetGrossPay());
        AddDollars(net, period.GetNetPay());
    }
}

const std::map<VxEnumerations::StateType, FUTASUITotals>& PayrollTotalsAccumulator::GetFUTATotalsForStateInfo() const {
    return m_futa->GetTotals();
}

Util::TString PayrollTotalsAccumulator::ParseCountyName(const CPayrollEmployee& employee) {
    for (std::int16_t i = 0; i < employee.GetNumLocalItems(); ++i) {
        const CCPayItem item = employee.GetLocalItemsPayItem(i);
        if (item.IsValid() && item.GetTaxLaw() == countyTaxLaw) {
            return CountyOfSetting(employee.GetLocalItemsLocalMisc3(i));
        }
    }
    return noCounty;
}

void PayrollTotalsAccumulator::GetPeriodDates(DateType32 date, VxEnumerations::PayrollTotalsBreakoutType breakout,
                                              DateType32& begin, DateType32& end) {
    switch (breakout) {
    case VxEnumerations::BreakoutByYear:
        begin = BeginningOfYear(date);
        end = EndOfYear(date);
        break;
    case VxEnumerations::BreakoutByQuarter:
        begin = QuarterToDate(DateToQuarter(date), FirstDayOfPeriod);
        end = QuarterToDate(DateToQuarter(date), LastDayOfPeriod);
        break;
    case VxEnumerations::BreakoutByMonth:
        begin = MonthToDate(DateToMonth(date), FirstDayOfPeriod);
        end = MonthToDate(DateToMonth(date), LastDayOfPeriod);
        break;
    default: begin = end = date;
    }
}

// --- progress

std::int32_t PayrollTotalsAccumulator::InitAccumulatorProgressRange() {
    const std::int64_t items = EdListViewIter(GetPayItemListPtr(), AllRecordsView, ShowInactive).GetTotal();
    m_progress = {};
    m_progress.days = ClampToInt32(DateMinusDate(m_end, m_begin));
    m_progress.range = ClampToInt32(items * m_progress.days);
    return m_progress.range;
}

std::int32_t PayrollTotalsAccumulator::CalcAccumulatorProgressValue(std::int32_t item, DateType32 date) {
    if (item != m_progress.lastItem && m_progress.lastItem != ProgressState::noItem) ++m_progress.itemsFinished;
    m_progress.lastItem = item;
    const std::int32_t days = std::clamp(DateMinusDate(date, m_begin), 0, m_progress.days);
    return ClampToInt32(days + std::int64_t{m_progress.days} * m_progress.itemsFinished);
}
