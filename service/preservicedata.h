#pragma once
// The company's tax liabilities as the disburse advice needs them: the totals of a year, and what was accrued and paid
// in this year before the tax service took over. Amounts have the sign of the liability account, so taxes owed are
// negative, company-paid ones too.
#include "host/corekit/baltype.h"
#include "host/hostbase/dates.h"

#include <array>
#include <cstdint>
#include <map>
#include <vector>

class CCPayItem;
class DQEWrapper;

// An amount of tax with the wages that it was calculated on.
struct TaxAmounts {
    BalType amount;
    BalType wageBase; // includes the tips
    BalType tipsWageBase;

    TaxAmounts& operator+=(const TaxAmounts& other);
    TaxAmounts operator-() const { return {-amount, -wageBase, -tipsWageBase}; }
};

// Amounts by the record number of their payroll item.
class AmountsByItem {
public:
    void Add(std::int32_t item, const TaxAmounts& amounts) { m_amounts[item] += amounts; }
    TaxAmounts Of(const CCPayItem& item) const; // blank for an item that has none

private:
    std::map<std::int32_t, TaxAmounts> m_amounts;
};

// The stored year-to-date records of the company and all employees, summed by payroll item. Each year has a slot.
class CStoredYTDTotals {
public:
    static constexpr std::int16_t notLoaded = -1;

    // Loads the date's year unless it is loaded, and returns its slot. A failed read shows on a ReadWatch and returns
    // notLoaded.
    std::int16_t LoadYear(DateType32 date);
    std::int16_t FindYear(DateType32 date) const;
    TaxAmounts GetItemTotals(const CCPayItem& item, std::int16_t slot) const; // blank for notLoaded

private:
    struct Year {
        std::int32_t year = 0;
        AmountsByItem totals;
    };
    std::vector<Year> m_years;
};

class CPreServiceDisburseAdviceData {
public:
    static constexpr std::size_t quartersInYear = 4;
    using ByQuarter = std::array<AmountsByItem, quartersInYear>; // of the current year
    using ByDate = std::map<DateType32, AmountsByItem>;

    bool Load(); // replaces the data; on failure it returns false and leaves the object empty
    void DumpData() const;

    CStoredYTDTotals& StoredTotals() { return m_storedTotals; }
    const CStoredYTDTotals& StoredTotals() const { return m_storedTotals; }
    const ByQuarter& Accruals() const { return m_accruals; }
    const ByQuarter& Payments() const { return m_payments; }
    const ByDate& DatedAccruals() const { return m_datedAccruals; } // from the quarter in which the service starts
    const ByDate& DatedPayments() const { return m_datedPayments; }

private:
    void AddLines(DQEWrapper& lines);

    CStoredYTDTotals m_storedTotals; // a year is loaded on demand
    ByQuarter m_accruals, m_payments;
    ByDate m_datedAccruals, m_datedPayments;
};

// Returns the one instance, which keeps its address and must not be deleted; null if it cannot be loaded.
CPreServiceDisburseAdviceData* PSGetPreServiceDisburseAdviceData(bool reload);

// Returns the position of the date's quarter in its year, 0 to 3.
std::size_t QuarterIndexOf(DateType32 date);
