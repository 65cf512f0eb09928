/*
 * Works out wages and taxes from a plain list of paychecks, to be compared with the program's
 * figures. Between goes through the paychecks in the order they were added and keeps a running
 * TaxSoFar for each employee and tax, even outside the range, since yearly limits and quarterly
 * rounding depend on earlier wages. Each amount is then added twice through AddPay, for the
 * employee and for all employees. TaxesBetween reads the second set back, so it depends on the
 * keys that AddPay and AddTax build.
 */
#include "tests/year/wages.h"

#include <algorithm>

namespace {

constexpr char everybody[] = "All employees";

// One tax of one employee, from the first paycheck of the year on.
class TaxSoFar {
public:
    // Returns the tax on this paycheck.
    std::int64_t Add(const Tax& tax, std::int64_t rate, const Wages::Paycheck& paycheck) {
        constexpr std::int64_t million = 1'000'000;
        const auto rounded = [&](std::int64_t wages) { return (wages * rate + million / 2) / million; };
        // The limit cuts the last taxed paycheck: with a limit of 7,000.00 and 6,500.00 so far, a
        // gross of 1,000.00 is taxed on 500.00, and later ones on nothing.
        const std::int64_t taxed = tax.limit == 0 ? paycheck.gross : std::min(paycheck.gross, tax.limit - m_year);
        m_year += taxed;
        if (!tax.byQuarter) return rounded(taxed);
        std::int64_t& quarter = m_quarters[DateToQuarter(paycheck.date)];
        quarter += taxed;
        // Two paychecks of 1.00 at 5'000 millionths give 1 and 0 cents, where rounding each alone
        // gives 2. The rate also applies to the quarter's earlier wages, so it may change only
        // between quarters.
        return rounded(quarter) - rounded(quarter - taxed);
    }

private:
    std::int64_t m_year = 0; // the taxed wages, as in m_quarters
    std::map<std::int32_t, std::int64_t> m_quarters;
};

} // namespace

const Tax* FindTax(const std::string& item) {
    const Tax* const found = std::ranges::find(taxes, item, &Tax::item);
    return found == std::end(taxes) ? nullptr : found;
}

void AddPay(Figures& figures, const std::string& employee, const std::string& row, std::int64_t cents) {
    for (const std::string& whose : {employee, std::string(everybody)}) AddFigure(figures, whose + "/" + row, cents);
}

void AddTax(Figures& figures, const std::string& employee, const Tax& tax, std::int64_t cents) {
    AddPay(figures, employee, std::string(tax.row) + "/tax", cents);
    if (tax.withheld) AddPay(figures, employee, "Net pay", -cents);
}

void Wages::PayEverybodyAgain(DateType32 date) {
    std::map<std::string, Paycheck> last;
    // A later paycheck overwrites an earlier one. A voided one is gone from the list, so the one
    // before it is repeated.
    for (const Paycheck& paycheck : m_paychecks) last[paycheck.employee] = paycheck;
    for (const auto& [employee, paycheck] : last) Add(Paycheck{employee, date, paycheck.gross, paycheck.deductions});
}

void Wages::Void(const std::string& employee, DateType32 date) {
    std::erase_if(m_paychecks, [&](const Paycheck& one) { return one.employee == employee && one.date == date; });
}

void Wages::ChangeRate(const std::string& item, DateType32 firstDayOfQuarter, std::int64_t millionths) {
    m_rateChanges.push_back({item, firstDayOfQuarter, millionths});
}

std::int64_t Wages::RateOf(const Tax& tax, DateType32 date) const {
    std::int64_t rate = tax.millionths;
    for (const RateChange& change : m_rateChanges) {
        // The last match in the list wins, so changes of one item must be added by date.
        if (change.item == tax.item && change.first <= date) rate = change.millionths;
    }
    return rate;
}

Figures Wages::Between(DateType32 first, DateType32 last) const {
    Figures figures;
    std::map<std::pair<std::string, const Tax*>, TaxSoFar> soFar;
    for (const Paycheck& paycheck : m_paychecks) {
        const bool counts = DateInRange(paycheck.date, first, last);
        for (const Tax& tax : taxes) {
            const std::int64_t cents = soFar[{paycheck.employee, &tax}].Add(tax, RateOf(tax, paycheck.date), paycheck);
            if (counts) AddTax(figures, paycheck.employee, tax, cents);
        }
        if (!counts) continue;
        AddPay(figures, paycheck.employee, "Gross pay", paycheck.gross);
        AddPay(figures, paycheck.employee, "Net pay", paycheck.gross - paycheck.deductions);
    }
    for (const Adjustment& one : m_adjustments) {
        // Adjustments bypass TaxSoFar, so they use up no limit. The item must be in the tax table.
        if (DateInRange(one.date, first, last)) AddTax(figures, one.employee, *FindTax(one.item), one.cents);
    }
    return figures;
}

ByName Wages::TaxesBetween(DateType32 first, DateType32 last) const {
    Figures figures = Between(first, last);
    ByName owed;
    for (const Tax& tax : taxes) AddFigure(owed, tax.item, figures[std::string(everybody) + "/" + tax.row + "/tax"]);
    return owed;
}
