#pragma once
// The months in which employees worked, for one year and one tax law. A month counts when a pay period contains its
// 12th day. The constructors count months from 0 and exclude the end month; the getters count them from 1.
#include "api.h"
#include "wizards/payrolltotals.h"

#include <array>
#include <cstdint>
#include <set>

class PAYROLL_API EmpMonthsWorkedBase : public PayrollTotalsBase {
public:
    static constexpr std::uint16_t monthsInYear = 12;
    static constexpr std::uint32_t wagesLawKey = 1; // of all items that are not state or local taxes

    EmpMonthsWorkedBase(const PayrollItemInfo& item, std::int32_t year);

    std::int32_t CompareTo(const PayrollTotalsBase* another) const override;
    bool Match(const PayrollTotalsBase* another) const override;

    std::uint32_t GetYear() const { return static_cast<std::uint32_t>(GetPeriodBeginDate().GetYear()); }
    std::uint32_t GetTaxTableLawID() const { return m_lawKey; }

private:
    std::uint32_t m_lawKey;
};

// The months of one employee.
class PAYROLL_API EmpMonthsWorked : public EmpMonthsWorkedBase {
public:
    EmpMonthsWorked(const PayrollItemInfo& item, std::int32_t year, std::uint16_t firstMonth, std::uint16_t endMonth);

    void Add(const PayrollTotalsBase* another) override;
    bool GetWorked(std::int32_t month) const;

private:
    std::array<bool, monthsInYear> m_worked{};
};

// The company's employees by month.
class PAYROLL_API EmpMonthsWorkedSummary : public EmpMonthsWorkedBase {
public:
    EmpMonthsWorkedSummary(const PayrollItemInfo& item, std::int32_t employee, std::int32_t year,
                           std::uint16_t firstMonth, std::uint16_t endMonth);

    void Add(const PayrollTotalsBase* another) override;
    std::int32_t GetNumEmployeesWorkedInMonth(std::int32_t month) const;

private:
    std::array<std::set<std::int32_t>, monthsInYear> m_employees;
};
