#pragma once
// The figures of the hire act: how many qualified new hires were paid in a period, and their wages that are exempt from
// the company's share of Social Security.
#include "api.h"
#include "host/hostbase/dates.h"

#include <cstdint>
#include <map>
#include <vector>

class CPayrollEmployee;

class PAYROLL_API HireActInfoAccumulator {
public:
    HireActInfoAccumulator(const DateType32& begin, const DateType32& end);

    // Remembers the employee if marked as qualified. Notify of each employee once: one who is notified twice counts
    // twice.
    void Notify(const CPayrollEmployee& employee);
    // Counts nothing if the tax table does not have the act in force. Returns false, with empty totals, if a read
    // fails.
    bool AccumulateTotals();
    void ClearCachedValues(); // keeps the qualified employees

    // `newlyPaid` counts those of `paid` who were never paid before the period.
    void GetCompanyInfo(std::uint32_t& newlyPaid, std::uint32_t& paid, double& exemptWages) const;
    double GetEmployeeInfo(std::int32_t employee) const;

private:
    void Init();
    void AddEmployee(std::int32_t employee);
    void Calculate(std::int32_t employee, std::uint32_t& count, double& wages) const;
    bool PaidBeforeThisPeriod(std::int32_t employee) const;
    bool IsEffective(std::uint32_t taxDate) const { return m_effectiveBegin <= taxDate && taxDate <= m_effectiveEnd; }

    DateType32 m_begin;
    DateType32 m_end;
    std::uint32_t m_effectiveBegin = 0; // tax dates
    std::uint32_t m_effectiveEnd = 0;
    bool m_windowKnown = false;
    std::int32_t m_item = 0;
    bool m_itemRead = false;
    std::uint32_t m_newlyPaid = 0;
    std::uint32_t m_paid = 0;
    double m_exemptWages = 0;
    std::map<std::int32_t, double> m_wages; // by employee
    std::vector<std::int32_t> m_qualified;  // employees
};
