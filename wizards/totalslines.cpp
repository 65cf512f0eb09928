// What each payment and liability line adds to the totals of a PayrollTotalsAccumulator.
#include "wizards/totalsaccumulator.h"

#include "host/entryeditor/paylines.h"
#include "host/hostbase/working.h"
#include "host/ledgerentries/taxability.h"
#include "host/wagecalc/employee.h"
#include "service/payqueries.h"
#include "wizards/futaforstate.h"
#include "wizards/totalsquery.h"

#include <algorithm>

struct PayrollTotalsAccumulator::LiabilityLine {
    std::uint32_t transaction;
    PayrollItemInfo& item;
    std::int32_t employee;
    DateType32 date;
    BalType rate;
    double amount;
    double taxableWagesAndTips;
    double tips;
    double totalWagesAndTips;
    double tipsSubjectToTax = 0;
    DateType32 periodBegin = {};
    DateType32 periodEnd = {};
};

// --- payments

bool PayrollTotalsAccumulator::AccumulatePayments() {
    enum : std::int32_t { Item, Date, Amount, TxDate };
    DQEWrapper query =
        totals::Select({RowKind::LiabilityPaymentLines}, {Col::PayItem, Col::EffectiveDate, Col::Amount, Col::Date});
    totals::LimitToDates(query, m_begin, m_end);
    query.SetStatement(Col::PayItem, SelectOp::NotEqual, 0);
    if (!query.DoQuery().Succeeded()) return false;
    for (bool row = query.First(); row; row = query.Next()) {
        PayrollItemInfo& item = GetPayItemInfo(query.GetListElementIDType(Item));
        if (item.IsTax()) {
            AddPaymentLineItem(
                item, query.GetDateType(Date), totals::Dollars(query, Amount), query.GetDateType(TxDate));
        }
        Percent(1, false);
    }
    return true;
}

void PayrollTotalsAccumulator::AddPaymentLineItem(PayrollItemInfo& item, DateType32 date, double amount,
                                                  DateType32 txDate) {
    DateType32 begin, end;
    GetPeriodDates(date, m_params.breakout, begin, end);
    m_paymentTotals.Add(new TaxPaymentTotals(item, amount, txDate, begin, end));
}

// --- liabilities of the period

bool PayrollTotalsAccumulator::AccumulateLiabilities() {
    std::set<std::uint32_t> withTips;
    if (m_params.tipsSubjectToTax && !FindTransactionsWithTips(withTips)) return false;

    enum : std::int32_t { Trans, Item, Employee, Date, Rate, RateState, Amount, AmountState, Taxable, Tips, Total };
    DQEWrapper query = totals::SelectLiabilityLines(
        {Col::Transaction, Col::PayItem, Col::Employee, Col::EffectiveDate, Col::Rate, Col::RateState, Col::Amount,
         Col::AmountState, Col::WageBase, Col::TipsWageBase, Col::IncomeSubjectToTax});
    totals::LimitToDates(query, m_begin, m_end);
    if (!query.DoQuery().Succeeded()) return false;
    for (bool row = query.First(); row; row = query.Next()) {
        LiabilityLine line{
            .transaction = query.GetTransPtrType(Trans),
            .item = GetPayItemInfo(query.GetListElementIDType(Item)),
            .employee = query.GetListElementIDType(Employee),
            .date = query.GetDateType(Date),
            .rate = query.GetRate(Rate, RateState, DQE::NoStateColumn),
            .amount = Bal2Double(query.GetBalType(Amount, AmountState)),
            .taxableWagesAndTips = totals::Dollars(query, Taxable),
            .tips = totals::Dollars(query, Tips),
            .totalWagesAndTips = totals::Dollars(query, Total)};
        if (CanAddForThisEmployee(line.employee)) {
            if (line.item.IsStateOrLocalTaxItem() && withTips.contains(line.transaction)) {
                line.tipsSubjectToTax = Bal2Double(GetTipsIncomeSubjectToTax(line.item.GetRecNum(), line.transaction));
            }
            GetPeriodDates(line.date, m_params.breakout, line.periodBegin, line.periodEnd);
            AddLiabilityLineItem(line);
        }
        Percent(1, false);
    }
    return true;
}

// Reading the tips takes a query for each tax line, so the transactions that have none are left out beforehand.
bool PayrollTotalsAccumulator::FindTransactionsWithTips(std::set<std::uint32_t>& transactions) {
    for (const auto& entry : m_items) {
        const std::int32_t item = entry.first;
        const auto isTipsFor = [item](const auto& tax) {
            return tax.second.IsStateOrLocalTaxItem() && IsReportedTipsForTax(item, tax.first);
        };
        if (std::ranges::none_of(m_items, isTipsFor)) continue;
        DQEWrapper query = totals::Select({RowKind::AdjustmentLines, RowKind::PaycheckLines}, {Col::Transaction});
        totals::LimitToDates(query, m_begin, m_end);
        query.SetStatement(Col::PayItem, SelectOp::Equal, item);
        if (!query.DoQuery().Succeeded()) return false;
        for (bool row = query.First(); row; row = query.Next()) transactions.insert(query.GetTransPtrType(0));
    }
    return true;
}

void PayrollTotalsAccumulator::AddLiabilityLineItem(const LiabilityLine& line) {
    const auto master = m_masters.find(line.transaction); // a void transaction has none
    if (master == m_masters.end() || !IsRead(line.item)) return;
    AddGeneralTotals(line, master->second);
    AddTaxItemTotals(line, master->second);
    AddMonthsWorked(line.item, line.employee, master->second);
    AddTotalsByPlace(line);
}

void PayrollTotalsAccumulator::AddGeneralTotals(const LiabilityLine& line, const PayrollMasterInfo& master) {
    const PayrollItemInfo& item = line.item;
    const GeneralTotals record(
        line.periodBegin, line.periodEnd, item.GetPayItemType(), item.GetW2Tracking(), item.GetAdjustGross() != 0,
        item.IsEmployeePaidTax(), line.amount, line.taxableWagesAndTips, line.tips, line.totalWagesAndTips,
        master.GetPayPeriodBeginDate(), master.GetPayPeriodEndDate());
    m_generalTotals.Add(new GeneralTotals(record));
    GetGeneralTotalsListByEmployee(line.employee).Add(new GeneralTotals(record));
}

void PayrollTotalsAccumulator::AddTaxItemTotals(const LiabilityLine& line, PayrollMasterInfo& master) {
    if (!line.item.IsStateOrLocalTaxItem() && line.item.GetW2Tracking() != otherTracking) return;
    const HoursTotal hours = m_params.hours ? master.GetHoursTotals() : HoursTotal();
    TaxItemTotals record(line.item, line.periodBegin, line.periodEnd, line.amount, line.taxableWagesAndTips,
                         line.totalWagesAndTips, line.tipsSubjectToTax, line.rate, m_params.hours ? hours.total : 0,
                         line.date, master.GetPayPeriodBeginDate(), master.GetPayPeriodEndDate());
    record.SetHoursTotals(hours);
    m_taxItemTotals.Add(new TaxItemTotals(record));
    if (m_params.employeeTaxItemTotals) GetTaxItemTotalsListByEmployee(line.employee).Add(new TaxItemTotals(record));
}

void PayrollTotalsAccumulator::AddMonthsWorked(const PayrollItemInfo& item, std::int32_t employee,
                                               const PayrollMasterInfo& master) {
    if (!item.IsStateOrLocalTaxItem() && !item.IsWageItem()) return;
    const std::uint16_t first = master.GetFirstMonth(), end = master.GetEndMonth();
    if (m_params.monthsWorked == PayrollTotalsCalcParams::MonthsOfCompany) {
        m_monthsWorkedSummary.Add(new EmpMonthsWorkedSummary(item, employee, m_end.GetYear(), first, end));
    } else if (m_params.monthsWorked == PayrollTotalsCalcParams::MonthsOfEachEmployee) {
        GetMonthsWorkedListByEmployee(employee).Add(new EmpMonthsWorked(item, m_end.GetYear(), first, end));
    }
}

void PayrollTotalsAccumulator::AddTotalsByPlace(const LiabilityLine& line) {
    const PayrollItemInfo& item = line.item;
    if (item.IsLocalTax() && item.GetTaxTableLawID() == countyTaxLaw) {
        const Util::TString county = ParseCountyName(CPayrollEmployee(line.employee, 1));
        m_counties.AccumulateTotals(county, item, line.amount, line.taxableWagesAndTips);
    } else if (item.GetPayItemType() == StateUnemploymentItem) {
        m_futa->AddStateUnemployment(line.transaction, line.employee, item.GetState(), !item.IsEmployeePaidTax(),
                                     line.amount, line.taxableWagesAndTips, line.totalWagesAndTips);
    } else if (item.GetPayItemType() == FederalTaxItem && item.GetSpecialPayItemType() == FederalUnemployment) {
        m_futa->SetFuta(line.transaction, line.employee, line.amount, line.taxableWagesAndTips);
    }
}

// --- liabilities after the period

// Work of the period may be paid after it. Such lines add only to the months worked.
bool PayrollTotalsAccumulator::AccumulateLiabilitiesExtendedPeriod() {
    if (m_params.monthsWorked == PayrollTotalsCalcParams::NoMonthsWorked) return true;
    enum : std::int32_t { Trans, Item, Employee };
    DQEWrapper query = totals::SelectLiabilityLines({Col::Transaction, Col::PayItem, Col::Employee});
    totals::LimitToDates(query, IncDate(m_end), totals::HighestDate());
    if (!query.DoQuery().Succeeded()) return false;
    for (bool row = query.First(); row; row = query.Next()) {
        const std::int32_t employee = query.GetListElementIDType(Employee);
        if (CanAddForThisEmployee(employee)) {
            const PayrollItemInfo& item = GetPayItemInfo(query.GetListElementIDType(Item));
            AddLiabilityLineItemExtendedPeriod(query.GetTransPtrType(Trans), item, employee);
        }
        Percent(1, false);
    }
    return true;
}

void PayrollTotalsAccumulator::AddLiabilityLineItemExtendedPeriod(std::uint32_t transaction,
                                                                  const PayrollItemInfo& item, std::int32_t employee) {
    const auto master = m_extendedMasters.find(transaction);
    if (master != m_extendedMasters.end()) AddMonthsWorked(item, employee, master->second);
}
