#pragma once
// The year-to-date records one by one, as a data verification reads and rewrites them. See yeartodate.h for what they
// hold.
#include "host/corekit/baltype.h"
#include "host/hostbase/dates.h"
#include "host/journalengine/store.h"
#include "host/wagecalc/businessobjects.h"

#include <cstdint>
#include <vector>

#pragma GCC visibility push(default)

enum YTDPeriodType : std::int32_t { YTDQuarter = 0 };

class VXPayrollYTD {
public:
    std::int32_t GetEmployee() const { return m_employee; } // 0 = the company
    void SetEmployee(std::int32_t record) { m_employee = record; }
    std::int32_t GetPayItem() const { return m_payItem; }
    void SetPayItem(std::int32_t record) { m_payItem = record; }
    YTDPeriodType GetPeriodType() const { return m_periodType; }
    void SetPeriodType(YTDPeriodType type) { m_periodType = type; }
    std::int32_t GetPeriodIndex() const { return m_periodIndex; }
    void SetPeriodIndex(std::int32_t index) { m_periodIndex = index; }
    // The dates are not kept: they follow from the year and the period index.
    void SetPeriodBegin(DateType32) {}
    void SetPeriodEnd(DateType32) {}
    std::int32_t GetYear() const { return m_year; }
    void SetYear(std::int32_t year) { m_year = year; }
    BalType GetAmount() const { return m_amount; }
    void SetAmount(BalType amount) { m_amount = amount; }
    BalType GetWageBase() const { return m_wageBase; }
    void SetWageBase(BalType amount) { m_wageBase = amount; }
    BalType GetTipsWageBase() const { return m_tipsWageBase; }
    void SetTipsWageBase(BalType amount) { m_tipsWageBase = amount; }
    BalType GetIncomeSubjectToTax() const { return m_incomeSubjectToTax; }
    void SetIncomeSubjectToTax(BalType amount) { m_incomeSubjectToTax = amount; }

private:
    std::int32_t m_employee = 0;
    std::int32_t m_payItem = 0;
    YTDPeriodType m_periodType = YTDQuarter;
    std::int32_t m_periodIndex = 0;
    std::int32_t m_year = 0;
    BalType m_amount, m_wageBase, m_tipsWageBase, m_incomeSubjectToTax;
};

// The periods of a year: its quarters, counted from 0.
class VXPayrollYTDCalendar {
public:
    explicit VXPayrollYTDCalendar(DateType32 firstOfJanuary) : m_firstQuarter(DateToQuarter(firstOfJanuary)) {}

    std::int32_t GetPeriodCount() const { return 4; }
    DateType32 GetPeriodBegin(std::int32_t i) const { return QuarterToDate(m_firstQuarter + i, FirstDayOfPeriod); }
    DateType32 GetPeriodEnd(std::int32_t i) const { return QuarterToDate(m_firstQuarter + i, LastDayOfPeriod); }

private:
    std::int32_t m_firstQuarter;
};

// Both operations return a negative value on failure.
class VXPayrollYTDBusinessObject {
public:
    std::int32_t Read(std::int32_t year, std::int32_t employee, std::vector<VXPayrollYTD>& records) const;
    // Stores all records or none. Each replaces the one with the same employee, payroll item, year and period.
    std::int32_t Write(const std::vector<VXPayrollYTD>& records) const;
};

// Returns the employees, items and years whose records hold any amount. A failed read is reported to the ReadWatch.
std::vector<PayYear> PayYearsWithAmounts();

#pragma GCC visibility pop
