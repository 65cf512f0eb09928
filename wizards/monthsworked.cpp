#include "wizards/monthsworked.h"

#include "host/corekit/check.h"
#include "wizards/payiteminfo.h"

namespace {

bool IsMonth(std::int32_t month) { return month >= 1 && month <= EmpMonthsWorkedBase::monthsInYear; }

} // namespace

EmpMonthsWorkedBase::EmpMonthsWorkedBase(const PayrollItemInfo& item, std::int32_t year)
    : PayrollTotalsBase(CreateDate(1, 1, year), CreateDate(12, 31, year)),
      m_lawKey(item.IsStateOrLocalTaxItem() ? static_cast<std::uint32_t>(item.GetTaxTableLawID()) : wagesLawKey) {}

std::int32_t EmpMonthsWorkedBase::CompareTo(const PayrollTotalsBase* another) const {
    const auto* other = dynamic_cast<const EmpMonthsWorkedBase*>(another);
    if (!other) return 1;
    return m_lawKey != other->m_lawKey ? Order(m_lawKey, other->m_lawKey) : Order(GetYear(), other->GetYear());
}

bool EmpMonthsWorkedBase::Match(const PayrollTotalsBase* another) const {
    const auto* other = dynamic_cast<const EmpMonthsWorkedBase*>(another);
    return other && PayrollTotalsBase::Match(other) && m_lawKey == other->m_lawKey;
}

EmpMonthsWorked::EmpMonthsWorked(const PayrollItemInfo& item, std::int32_t year, std::uint16_t firstMonth,
                                 std::uint16_t endMonth)
    : EmpMonthsWorkedBase(item, year) {
    for (std::size_t month = firstMonth; month < endMonth && month < monthsInYear; ++month) m_worked[month] = true;
}

void EmpMonthsWorked::Add(const PayrollTotalsBase* another) {
    const auto* other = dynamic_cast<const EmpMonthsWorked*>(another);
    if (!Log::Check(other != nullptr, "pAnother")) return;
    for (std::size_t month = 0; month < monthsInYear; ++month) m_worked[month] |= other->m_worked[month];
}

bool EmpMonthsWorked::GetWorked(std::int32_t month) const {
    return IsMonth(month) && m_worked[static_cast<std::size_t>(month - 1)];
}

EmpMonthsWorkedSummary::EmpMonthsWorkedSummary(const PayrollItemInfo& item, std::int32_t employee, std::int32_t year,
                                               std::uint16_t firstMonth, std::uint16_t endMonth)
    : EmpMonthsWorkedBase(item, year) {
    for (std::size_t month = firstMonth; month < endMonth && month < monthsInYear; ++month) {
        m_employees[month].insert(employee);
    }
}

void EmpMonthsWorkedSummary::Add(const PayrollTotalsBase* another) {
    const auto* other = dynamic_cast<const EmpMonthsWorkedSummary*>(another);
    if (!Log::Check(other != nullptr, "pAnother") || other == this) return;
    for (std::size_t month = 0; month < monthsInYear; ++month) {
        m_employees[month].insert(other->m_employees[month].begin(), other->m_employees[month].end());
    }
}

std::int32_t EmpMonthsWorkedSummary::GetNumEmployeesWorkedInMonth(std::int32_t month) const {
    return IsMonth(month) ? static_cast<std::int32_t>(m_employees[static_cast<std::size_t>(month - 1)].size()) : 0;
}
