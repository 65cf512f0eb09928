#include "wizards/hireact.h"

#include "host/storehost/failedreads.h"
#include "host/wagecalc/employee.h"
#include "host/wagecalc/taxtable.h"
#include "wizards/dollarsum.h"
#include "wizards/totalsquery.h"

#include <cstdlib>

namespace {

constexpr std::int32_t effectiveWindowInfo = 1; // the kind of information about a law

// A voided paycheck has paid nobody.
void LimitToPayOf(DQEWrapper& query, std::int32_t employee) {
    query.SetStatement(Col::Employee, SelectOp::Equal, employee);
    query.SetStatement(Col::IsVoid, SelectOp::Equal, false);
}

} // namespace

HireActInfoAccumulator::HireActInfoAccumulator(const DateType32& begin, const DateType32& end)
    : m_begin(begin), m_end(end) {
    Init();
}

void HireActInfoAccumulator::Init() {
    const CTaxTable* table = CTaxTable::GetTaxTable();
    MiscInfoOfLaw law;
    if (table && table->cc_GetMiscInfoOfLaw(effectiveWindowInfo, SocialSecurityCompanyLaw, m_end.AsTaxDate(), law) &&
        law.inForce) {
        m_effectiveBegin = law.effectiveBegin.AsTaxDate();
        m_effectiveEnd = (law.effectiveEnd.IsZero() ? totals::HighestDate() : law.effectiveEnd).AsTaxDate();
        m_windowKnown = true;
    }
    const ReadWatch reads;
    m_item = CCPayItem().FindSpecialPayItem(SocialSecurityCompany).GetRecNum();
    m_itemRead = !reads.Failed();
}

void HireActInfoAccumulator::Notify(const CPayrollEmployee& employee) {
    if (std::atol(employee.GetFederalMisc2().c_str()) != 0) m_qualified.push_back(employee.GetRecNum());
}

bool HireActInfoAccumulator::AccumulateTotals() {
    ClearCachedValues();
    if (m_qualified.empty() || !m_windowKnown) return true;
    const ReadWatch reads;
    for (const std::int32_t employee : m_qualified) AddEmployee(employee);
    if (m_itemRead && !reads.Failed()) return true;
    ClearCachedValues();
    return false;
}

void HireActInfoAccumulator::AddEmployee(std::int32_t employee) {
    std::uint32_t lines = 0;
    double wages = 0;
    Calculate(employee, lines, wages);
    if (lines == 0) return;
    ++m_paid;
    if (!PaidBeforeThisPeriod(employee)) ++m_newlyPaid;
    AddDollars(m_exemptWages, wages);
    m_wages[employee] = wages;
}

// The item is not a condition of the query: with it, the lines of all employees would be searched for each one.
void HireActInfoAccumulator::Calculate(std::int32_t employee, std::uint32_t& count, double& wages) const {
    enum : std::int32_t { Item, Date, Wages };
    DQEWrapper query = totals::SelectLiabilityLines({Col::PayItem, Col::EffectiveDate, Col::WageBase});
    totals::LimitToDates(query, m_begin, m_end);
    LimitToPayOf(query, employee);
    if (!query.DoQuery().Succeeded()) return;
    for (bool row = query.First(); row; row = query.Next()) {
        if (query.GetListElementIDType(Item) != m_item) continue;
        ++count;
        if (IsEffective(query.GetDateType(Date).AsTaxDate())) AddDollars(wages, totals::Dollars(query, Wages));
    }
}

bool HireActInfoAccumulator::PaidBeforeThisPeriod(std::int32_t employee) const {
    DQEWrapper query = totals::Select({RowKind::AdjustmentLines, RowKind::PaycheckLines}, {Col::Transaction});
    query.SetStatement(Col::EffectiveDate, SelectOp::Less, m_begin);
    LimitToPayOf(query, employee);
    query.SetExistsOnly();
    return query.DoQuery().Succeeded() && query.ResultExists();
}

void HireActInfoAccumulator::ClearCachedValues() {
    m_newlyPaid = m_paid = 0;
    m_exemptWages = 0;
    m_wages.clear();
}

void HireActInfoAccumulator::GetCompanyInfo(std::uint32_t& newlyPaid, std::uint32_t& paid, double& exemptWages) const {
    newlyPaid = m_newlyPaid;
    paid = m_paid;
    exemptWages = m_exemptWages;
}

double HireActInfoAccumulator::GetEmployeeInfo(std::int32_t employee) const {
    const auto found = m_wages.find(employee);
    return found == m_wages.end() ? 0 : found->second;
}
