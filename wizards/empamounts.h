#pragma once
// What one employee was paid and taxed in the current year, by payroll item and period, and its verification.
//
// The periods are the year's quarters, split again wherever the employee changed state. Amounts have the sign of the
// paycheck: withheld taxes are negative, company-paid ones positive.
#include "host/ledgerentries/payitem.h"
#include "host/wagecalc/employee.h"
#include "wizards/checkupresults.h"

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

struct CVfyAdjustment;
class CVfyExpectation;

inline constexpr std::int32_t quartersAYear = 4;

// A tax with the wages that it is computed on.
struct CVfyTaxAmounts {
    BalType tax = BalFromCents(0);
    BalType wageBase = BalFromCents(0);
    BalType income = BalFromCents(0); // subject to tax: the wage base before any limit
};

// A line of a paycheck, an opening balance or an adjustment.
struct CVfyLine {
    DateType32 date;
    std::int32_t item = 0;
    BalType amount, quantity, wageBase, income;
    // The date of a liability adjustment says nothing about where the employee lived or worked on that day.
    bool isAdjustment = false;
};

struct CVfyPeriod {
    DateType32 first, last;
    BalType quantity;
    BalType amount;
    BalType wageBase;
    BalType income;
    DateType32 firstPaid;     // the first paycheck that has an amount of the item; zero without any
    bool recalculate = false; // the period's wages are subject to this tax
};

// What the paychecks of one day have of an item. A tax counts with its wage base.
struct CVfyPayday {
    DateType32 date;
    BalType amount;
};

// A wage base that is wrong, but was not corrected.
struct CVfyUnbooked {
    DateType32 date;
    std::shared_ptr<const CCPayItem> item;
    CVfyTaxAmounts change;
};

// Why a tax or its wage base was not verified, or not corrected.
enum class CVfyUnchecked : std::uint8_t { NotComputed, SetupUnclear, RateUnclear };

// What the verification found for one payroll item in one period. Taxes are positive, whoever pays them.
struct CVfyResult {
    BalType actualTax, expectedTax, actualWageBase, expectedWageBase;
    bool found = false;
    std::int32_t problemType = 0; // CheckupProblem bits of this and the preceding items
};

struct CVfyPayItemAmts {
    // Sums the periods that overlap the range. The sum is marked for recalculation if any of them is.
    CVfyPeriod Total(DateType32 first, DateType32 last) const;

    std::shared_ptr<const CCPayItem> item; // shared by all employees of a run
    bool subject = false;                  // the employee, as now set up, is subject to this tax
    bool unclear = false;                  // this year's paychecks contradict that setup
    bool booked = false;                   // it has lines in this year
    std::vector<CVfyPeriod> periods;       // in date order
    std::vector<CVfyPayday> paydays;       // in date order; only those that have a line of the item
    CVfyResult prior, current;
    std::array<CVfyResult, quartersAYear> quarters;
};

class CVfyEmpAmts {
public:
    using StateType = VxEnumerations::StateType;
    using RecordSet = std::set<std::int32_t>;
    using PayItems = std::vector<std::shared_ptr<const CCPayItem>>;
    using CentsByLaw = std::map<std::int32_t, std::int64_t>;

    // Corrections are limited to `payItems`, unless that is null.
    CVfyEmpAmts(const CPayrollEmployee& employee, bool correct, const RecordSet* payItems, bool perQuarter);

    // --- loading (empamounts.cpp), in this order
    static std::optional<PayItems> ReadPayItems(); // in list order; nullopt if the list cannot be read
    // Empties the amounts and the results. Without `books`, wrong wage bases are only listed.
    void Init(const PayItems& items, bool books);
    // The states of the tax lines, in date order. A change of state starts a new period.
    void TrackWithholdingState(StateType state, DateType32 date);
    void TrackWorkedState(StateType state, DateType32 date);
    void TrackCurrentStates(); // after the last line: the states in which the employee now lives and works
    void AddBreak(DateType32 date);
    void MarkPeriodsForRecalculation();
    void AddAmounts(const CVfyLine& line); // add adjustments after all other lines
    // Nothing stores since when the employee is set up as now. Taxes for which the paychecks show another setup are
    // verified by the present one, but nothing is booked for them. Returns their names.
    std::string FindUnclearTaxes();
    void ApplySetupToWholeYear(); // corrects them as if the present setup had held all year

    // --- verification (empverify.cpp)
    // Compares the recorded taxes of the period with the expected ones, and in correction mode books the differences.
    // Returns CheckupResult bits, and CheckupProblem bits in `problemType`.
    std::int32_t VerifyPeriodAmounts(std::string& message, DateType32 first, DateType32 last, std::int16_t& problemType,
                                     CheckupStartMode mode);
    // Records the adjustment and adds it to the amounts. Returns true also if it has no lines.
    bool FinishLiabAdjust(const CVfyAdjustment& adjustment);
    // Whether the company file still holds the employee's year as it was loaded, with what this object has booked.
    bool IsYearAsLoaded() const;

    // --- wage bases (wagebase.cpp)
    // Corrects each period that begins in the range, for all taxes or for `onlyItem`. Returns the number of
    // transactions that were recorded.
    std::int32_t CreateWageBaseTransForPeriods(DateType32 first, DateType32 last, std::int32_t memoEntry,
                                               const CCPayItem* onlyItem = nullptr);
    // These return whether a transaction was recorded.
    bool CreateWageBaseTrans(DateType32 first, DateType32 last, DateType32 date, const std::string& memo);
    bool CreateSingleWageBaseTrans(const CCPayItem& item, DateType32 first, DateType32 last, DateType32 date,
                                   const std::string& memo);

    // --- expected values (expectedtax.cpp)
    // Computes with the tax table. Returns nullopt if that is not possible.
    std::optional<CVfyTaxAmounts> ComputeExpectedTax(const CVfyPayItemAmts& tax, DateType32 first,
                                                     DateType32 last) const;
    std::optional<CVfyTaxAmounts> ComputeTaxByQuarter(const CVfyPayItemAmts& tax, DateType32 first,
                                                      DateType32 last) const;
    // Computes with the payroll tax engine, and fills the maps that are not null. Returns false if the engine is
    // missing or fails.
    bool ComputeCorrectionsUsePayrollTaxEngine(DateType32 first, DateType32 last, CentsByLaw* taxes,
                                               CentsByLaw* wageBases, CentsByLaw* incomes,
                                               const RecordSet* items) const;
    // The wages that count for the tax in the periods that overlap the range.
    BalType GrossFor(const CVfyPayItemAmts& tax, DateType32 first, DateType32 last) const;
    // Whether pay was returned in the range after the rate of its tax had changed.
    bool ReturnsPayOfUnknownRate(const CVfyPayItemAmts& tax, DateType32 first, DateType32 last) const;

    // --- results; quarters are numbered from 0
    const CPayrollEmployee& GetEmployee() const { return m_employee; }
    std::int32_t GetLargestIndex() const { return m_items.empty() ? 0 : m_items.rbegin()->first; }
    const CVfyPayItemAmts* GetRecord(std::int32_t index) const; // null if no payroll item has that index position
    bool HasPriorProblem() const { return (m_problems & CheckupProblem::PriorPeriod) != 0; }
    bool HasCurrentProblem() const { return (m_problems & CheckupProblem::Underpaid) != 0; }
    // Whether a tax is wrong whatever the setup was during the year, and later paychecks cannot make it up.
    bool NeedsCorrection() const { return (m_clearProblems & ~CheckupProblem::Underpaid) != 0; }
    bool HasProblemInQuarter(std::int32_t quarter) const;
    bool HasFailedCorrection() const { return m_failedCorrection; } // an adjustment could not be recorded
    const std::vector<CVfyUnbooked>& GetUnbooked() const { return m_unbooked; }
    bool HasUncheckedTax(CVfyUnchecked reason) const { return m_unchecked.contains(reason); }

private:
    struct StateTracker {
        std::int32_t count = 0; // of the states seen one after another
        StateType last = 0;
        DateType32 lastDate;
    };

    void Track(StateTracker& tracker, StateType state, DateType32 date);
    bool IsSubjectTo(const CCPayItem& item) const;
    bool AppliesAllYear(const CCPayItem& item) const;
    bool LineShowsLiability(const CVfyPayItemAmts& record) const;
    bool AdjustsOtherWages(const CVfyPayItemAmts& record, DateType32 date) const;
    static bool CountsFor(const CCPayItem& pay, const CCPayItem& tax);
    bool ContradictsPaychecks(const CVfyPayItemAmts& tax) const;
    bool LacksEarlierTax(const CVfyPayItemAmts& tax, std::size_t period) const;
    bool LacksTaxForAWhile(const CVfyPayItemAmts& tax) const;
    std::map<DateType32, BalType> TaxableWagesByDay(const CVfyPayItemAmts& tax) const;
    bool HasLinesIn(DateType32 first, DateType32 last) const;
    bool PassesFilter(std::int32_t item) const { return !m_filter || m_filter->contains(item); }

    // A company may have several items for one state tax, for example after it has replaced one.
    enum class Share : std::uint8_t { Whole, None, Unknown };
    Share ShareOfTax(const CVfyPayItemAmts& record) const;
    // With `toBook`, a tax whose setup is unclear has no expected values.
    std::optional<CVfyTaxAmounts> Expect(CVfyExpectation& expectation, const CVfyPayItemAmts& record, bool toBook);
    std::int32_t NoteProblem(const CVfyPayItemAmts& record, BalType difference, DateType32 last,
                             std::int16_t& problemType);
    void StoreResult(CVfyPayItemAmts& record, const CVfyResult& result, DateType32 first, DateType32 last,
                     bool isProblem);
    bool CorrectWageBases(const CCPayItem* onlyItem, DateType32 first, DateType32 last, DateType32 date,
                          const std::string& memo);

    CPayrollEmployee m_employee;
    bool m_correct;
    std::optional<RecordSet> m_filter;
    bool m_perQuarter;

    std::map<std::int32_t, CVfyPayItemAmts> m_items; // by index position
    StateTracker m_withholdingStates, m_workedStates;
    DateType32 m_firstDate, m_lastDate; // of the lines; zero without any

    bool m_books = true;
    std::vector<CVfyUnbooked> m_unbooked;
    bool m_failedCorrection = false;
    std::set<CVfyUnchecked> m_unchecked;
    std::int32_t m_problems = 0;      // CheckupProblem bits of all taxes
    std::int32_t m_clearProblems = 0; // of those whose setup during the year is clear
    std::array<bool, quartersAYear> m_quarterProblems = {};
};
