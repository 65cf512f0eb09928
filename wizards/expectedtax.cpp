// What a tax should have been in a period, computed from the recorded wages by the tax table or the payroll tax engine.
#include "wizards/empamounts.h"

#include "host/corekit/log.h"
#include "host/hostbase/money.h"
#include "host/ledgerentries/calcpayitem.h"
#include "host/wagecalc/payrolltaxengine.h"
#include "service/putils.h"
#include "wizards/verifstate.h"

#include <algorithm>

namespace {

using Expected = std::optional<CVfyTaxAmounts>; // nullopt = it cannot be computed

// The inputs of the tax table's calculation, besides those of TaxBaseProxy::Input.
namespace Given {
enum : std::int32_t {
    FilingStatus = 2,
    SocialSecurity = 9, // the first of three: gross, year-to-date gross, year-to-date tax
    Medicare = 12,
    Futa = 15,
    Recalculating = 18,
    Allowances = 20,
    DisabilityGross = 38,
    DisabilityGrossBefore = 40,
    DisabilityTaxBefore = 41,
    FirstMiscValue = 42, // the first of three
    TaxBefore = 46,
    LocalGross = 49,
    LocalTaxableGross = 50,
    FirstQuarterWageBase = 51, // the first of four
};
}

constexpr std::int64_t defaultFilingStatus = 1;
constexpr std::int16_t miscValues = 3;

// A table of another year has other limits. One that has expired may still check the time until then.
bool CoversYearOf(const CTaxTable& table, DateType32 last) {
    const bool isOfNextYear = (table.GetTaxTableStatus(EndOfYear(last)) & CTaxTable::TooOld) != 0;
    return !isOfNextYear && table.GetTaxTableStatus(std::min(last, VerifState::s_today)) != 0;
}

// The item's own rate. A quarter has the one that was in force at its end.
BalType RateIn(const CCPayItem& tax, std::int32_t quarter) {
    return BalAbs(tax.GetTaxRate(QuarterToDate(quarter, LastDayOfPeriod)));
}

bool HasOneRate(const CCPayItem& tax, DateType32 first, DateType32 last) {
    const std::int32_t firstQuarter = DateToQuarter(first);
    for (std::int32_t quarter = firstQuarter + 1; quarter <= DateToQuarter(last); ++quarter) {
        if (RateIn(tax, quarter) != RateIn(tax, firstQuarter)) return false;
    }
    return true;
}

// The calculation of one tax for one period, during which its rate does not change. Its taxes are positive, unless more
// pay was returned than paid: then they are what that pay costs on top of the remaining wages, with the opposite
// sign.
class TaxComputation {
public:
    TaxComputation(CTaxTable& table, const CVfyEmpAmts& amounts, const CVfyPayItemAmts& record, DateType32 first,
                   DateType32 last, BalType gross)
        : m_table(table),
          m_amounts(amounts),
          m_employee(amounts.GetEmployee()),
          m_record(record),
          m_item(*record.item),
          m_law(m_item.GetTaxLaw()),
          m_first(first),
          m_last(last),
          m_isReturned(gross.IsNegative()),
          m_gross(BalAbs(gross)),
          m_grossBefore(BalAdd(GrossBefore(first), m_isReturned ? gross : BalType())),
          m_taxBefore(record.Total(BeginningOfYear(first), DateSub(first, 1)).amount) {}

    Expected ComputeTax() {
        SetCommonInputs();
        const std::int16_t type = m_item.GetPayItemType();
        const bool mayBeQuarterly = type == StateDisabilityItem || type == OtherTaxItem;
        if (type == StateUnemploymentItem || (mayBeQuarterly && m_item.IsQuarterlySelfAdjustingTax()))
            return ComputeQuarterlySelfAdjustingTax();
        Expected expected = ComputeYearToDateTax();
        if (expected && m_isReturned) expected = {.tax = -expected->tax, .wageBase = -expected->wageBase};
        return expected;
    }

private:
    BalType GrossBefore(DateType32 day) const {
        return m_amounts.GrossFor(m_record, BeginningOfYear(day), DateSub(day, 1));
    }

    void Give(std::int32_t input, BalType amount) { m_table.cc_setgiven(input, BalToCents(amount)); }

    void SetCommonInputs() {
        m_table.cc_setgiven(TaxBaseProxy::Law, m_law);
        m_table.cc_setgiven(TaxBaseProxy::TaxDate, m_last.AsTaxDate());
        Give(TaxBaseProxy::Gross, m_gross);
        m_table.cc_setgiven(Given::Recalculating, 1);
        Give(TaxBaseProxy::GrossBefore, m_grossBefore);
        Give(Given::TaxBefore, m_taxBefore);
        const std::int32_t firstQuarter = DateToQuarter(BeginningOfYear(m_first));
        for (std::int32_t i = 0; i < quartersAYear; ++i) {
            const DateType32 begin = QuarterToDate(firstQuarter + i, FirstDayOfPeriod);
            const DateType32 end = QuarterToDate(firstQuarter + i, LastDayOfPeriod);
            Give(Given::FirstQuarterWageBase + i, begin < m_first ? m_record.Total(begin, end).wageBase : BalType());
        }
        m_table.cc_setecho(0);
    }

    void SetMiscValues() {
        for (std::int16_t i = 0; i < miscValues; ++i)
            m_table.cc_setgiven(Given::FirstMiscValue + i, m_employee.GetTaxTableUFN(m_law, i, m_last));
    }

    void SetEmployeeInputs(std::int16_t allowances) {
        m_table.cc_setgiven(Given::Allowances, allowances);
        SetMiscValues();
    }

    Expected Outputs() const {
        if (m_table.cc_haserror()) return std::nullopt;
        return CVfyTaxAmounts{
            .tax = BalAbs(BalFromCents(m_table.cc_gettax())), .wageBase = BalFromCents(m_table.cc_getwages())};
    }

    Expected ComputeYearToDateTax() {
        switch (m_item.GetPayItemType()) {
        case FederalTaxItem: return ComputeFederalTax();
        case StateWithholdingItem:
            SetEmployeeInputs(m_employee.GetStateAllowances());
            return ComputeWithholding(m_employee.GetStateFilingStatus());
        case StateDisabilityItem: return ComputeSdiTax();
        case OtherTaxItem: return ComputeLocalTax();
        default: return CVfyTaxAmounts{.wageBase = m_gross};
        }
    }

    Expected ComputeFederalTax() {
        SetEmployeeInputs(m_employee.GetFedAllowances());
        switch (m_law) {
        case SocialSecurityEmployeeLaw:
        case SocialSecurityCompanyLaw: return ComputeWith(&TaxBaseProxy::cc_calcfica, Given::SocialSecurity);
        case MedicareEmployeeLaw:
        case MedicareCompanyLaw: return ComputeWith(&TaxBaseProxy::cc_calcmedi, Given::Medicare);
        case FutaWithCreditLaw:
        case FutaWithoutCreditLaw: return ComputeWith(&TaxBaseProxy::cc_calcfuta, Given::Futa);
        default: return ComputeWithholding(m_employee.GetFedFilingStatus());
        }
    }

    Expected ComputeWith(void (TaxBaseProxy::*calculate)(), std::int32_t firstInput) {
        m_table.cc_setgiven(Given::FilingStatus, defaultFilingStatus);
        Give(firstInput, m_gross);
        Give(firstInput + 1, m_grossBefore);
        Give(firstInput + 2, m_taxBefore);
        (m_table.*calculate)();
        return Outputs();
    }

    Expected ComputeWithholding(std::int32_t filingStatus) {
        m_table.cc_setgiven(Given::FilingStatus, filingStatus);
        const std::int64_t tax = m_table.cc_calcwhtax();
        if (m_table.cc_haserror()) return std::nullopt;
        return CVfyTaxAmounts{.tax = BalAbs(BalFromCents(tax)), .wageBase = m_gross};
    }

    BalType OwnRate() const { return RateIn(m_item, DateToQuarter(m_last)); }

    // A law that taxes by an amount of money yields no tax while the item has a percentage or zero in its place.
    Expected OutputsUnlessAmountIsMissing() const {
        Expected expected = Outputs();
        const TaxLaw* const law = m_table.DescribeLaw(m_law);
        const BalType amount = OwnRate();
        if (expected && law && law->kind == TaxLaw::TaxedByAmount && !amount.IsEmpty() &&
            (amount.IsPercentage() || !amount.IsNonZero()))
            expected->tax = BalFromCents(0);
        return expected;
    }

    Expected ComputeLocalTax() {
        const TaxLaw* const law = m_table.DescribeLaw(m_law);
        const VxEnumerations::StateType state = m_employee.GetSWHState();
        const bool livesThere = law && state != 0 && state == CTaxTable::StateOfJurisdiction(law->jurisdiction);
        m_table.cc_setgiven(Given::FilingStatus, livesThere ? m_employee.GetStateFilingStatus() : defaultFilingStatus);
        SetMiscValues();
        if (m_table.Ask(m_law, RateFromItem)) {
            if (!OwnRate().HasValue()) return std::nullopt;
            m_table.cc_setgiven(TaxBaseProxy::ItemRate, Bal2TaxTableRate(OwnRate()));
        }
        Give(Given::LocalGross, m_gross);
        Give(Given::LocalTaxableGross, m_gross);
        m_table.cc_calcytdtax();
        return OutputsUnlessAmountIsMissing();
    }

    Expected ComputeSdiTax() {
        m_table.cc_setgiven(Given::FilingStatus, defaultFilingStatus);
        Give(Given::DisabilityGross, m_gross);
        Give(Given::DisabilityGrossBefore, m_grossBefore);
        Give(Given::DisabilityTaxBefore, m_taxBefore);
        // Without a rate of its own, the item is taxed by that of the law.
        m_table.cc_setgiven_lwhratebox(OwnRate().HasValue() ? Money2Str(OwnRate(), MoneyAsData) : Util::TString());
        m_table.cc_calcsdi();
        return OutputsUnlessAmountIsMissing();
    }

    Expected ComputeQuarterlySelfAdjustingTax() const {
        CVfyTaxAmounts total;
        for (std::int32_t quarter = DateToQuarter(m_first); quarter <= DateToQuarter(m_last); ++quarter) {
            const Expected part = ComputeSelfAdjustingQuarter(quarter);
            if (!part) return std::nullopt;
            total.tax = BalAdd(total.tax, part->tax);
            total.wageBase = BalAdd(total.wageBase, part->wageBase);
        }
        return total;
    }

    // Computes the part of the quarter that lies in the period. Earlier periods of the same quarter count towards the
    // limit too.
    Expected ComputeSelfAdjustingQuarter(std::int32_t quarter) const {
        const DateType32 quarterEnd = QuarterToDate(quarter, LastDayOfPeriod);
        const DateType32 first = std::max(m_first, QuarterToDate(quarter, FirstDayOfPeriod));
        BalType limit;
        if (!m_table.GetLimit(m_law, limit) || !limit.HasValue() || limit.IsPercentage()) limit = BalType_MAX;
        const BalType before = GrossBefore(first);
        const BalType after = BalAdd(before, m_amounts.GrossFor(m_record, first, std::min(m_last, quarterEnd)));
        const auto capped = [&](BalType wages) { return BalFromCents(std::min(BalToCents(wages), BalToCents(limit))); };

        CVfyTaxAmounts expected{.wageBase = BalSubtract(capped(after), capped(before))};
        if (!expected.wageBase.IsNonZero()) return expected;
        CCalcPayItem line;
        line.SetPayItem(m_item);
        line.rate = RateIn(m_item, quarter);
        if (!line.rate.HasValue()) return std::nullopt; // a rate that was never entered is not 0%
        const bool isReturned = expected.wageBase.IsNegative();
        if (line.CalculateSelfAdjustingTaxWithoutTaxTable(
                quarterEnd, BalAbs(expected.wageBase), capped(isReturned ? after : before), 1, expected.tax) != 0)
            return std::nullopt;
        if (isReturned) expected.tax = -expected.tax;
        return expected;
    }

    CTaxTable& m_table;
    const CVfyEmpAmts& m_amounts;
    const CPayrollEmployee& m_employee;
    const CVfyPayItemAmts& m_record;
    const CCPayItem& m_item;
    std::int32_t m_law;
    DateType32 m_first, m_last;
    bool m_isReturned;
    BalType m_gross, m_grossBefore, m_taxBefore;
};

bool IsWithheld(const CCPayItem& tax) {
    const std::int16_t law = tax.GetTaxLaw();
    return law == SocialSecurityEmployeeLaw || law == MedicareEmployeeLaw || tax.GetIsEmployeeRec();
}

// Returns nullopt for a tax that does not apply in the period.
std::optional<VXPCalcPayrollItem> BuildCalcPayrollItem(const CVfyPayItemAmts& record, DateType32 first,
                                                       DateType32 last) {
    const CVfyPeriod period = record.Total(first, last);
    const bool isTax = record.item->IsTax();
    if (isTax && !period.recalculate) return std::nullopt;
    VXPCalcPayrollItem item(record.item->GetRecNum());
    item.amount = isTax ? BalFromCents(0) : period.amount;
    if (!isTax) item.quantity = period.quantity;

    // A period that begins in the middle of a quarter must not count towards its own limit.
    const DateType32 dayBefore = DateSub(first, 1);
    const std::int32_t firstQuarter = DateToQuarter(BeginningOfYear(first));
    for (std::int32_t quarter = firstQuarter; quarter <= DateToQuarter(dayBefore); ++quarter) {
        const CVfyPeriod before = record.Total(
            QuarterToDate(quarter, FirstDayOfPeriod), std::min(QuarterToDate(quarter, LastDayOfPeriod), dayBefore));
        item.SetQuarterData(static_cast<std::int16_t>(quarter - firstQuarter), before.amount, before.wageBase);
    }
    return item;
}

} // namespace

// The items were read when the run began, so their own lists of taxes are current.
bool CVfyEmpAmts::CountsFor(const CCPayItem& pay, const CCPayItem& tax) {
    switch (pay.GetPayItemType()) {
    case SalaryItem:
    case HourlyItem:
    case CommissionItem:
    case BonusItem: return true;
    case AdditionItem:
    case DeductionItem:
    case ContributionItem:
        return std::ranges::count(
                   pay.Fields().affectedTaxes, static_cast<std::uint32_t>(tax.GetRecNum()), &AffectedTax::item) > 0;
    default: return false;
    }
}

BalType CVfyEmpAmts::GrossFor(const CVfyPayItemAmts& tax, DateType32 first, DateType32 last) const {
    BalType gross = BalFromCents(0);
    for (const auto& [index, pay] : m_items) {
        if (!CountsFor(*pay.item, *tax.item)) continue;
        for (std::size_t i = 0; i < tax.periods.size(); ++i) { // all items have the same periods
            const CVfyPeriod& period = tax.periods[i];
            if (period.recalculate && period.first <= last && first <= period.last)
                gross = BalAdd(gross, pay.periods[i].amount);
        }
    }
    return gross;
}

bool CVfyEmpAmts::ReturnsPayOfUnknownRate(const CVfyPayItemAmts& tax, DateType32 first, DateType32 last) const {
    const auto grossOf = [&](const CVfyPeriod& period) { return GrossFor(tax, period.first, period.last); };
    const auto isReturned = [&](const CVfyPeriod& period) {
        return period.first <= last && first <= period.last && grossOf(period).IsNegative();
    };
    if (std::ranges::none_of(tax.periods, isReturned)) return false;
    std::set<BalType> rates;
    for (const CVfyPeriod& period : tax.periods) {
        if (period.first <= last && grossOf(period).IsNonZero())
            rates.insert(RateIn(*tax.item, DateToQuarter(period.last)));
    }
    return rates.size() > 1;
}

Expected CVfyEmpAmts::ComputeTaxByQuarter(const CVfyPayItemAmts& tax, DateType32 first, DateType32 last) const {
    CVfyTaxAmounts total;
    for (std::int32_t quarter = DateToQuarter(first); quarter <= DateToQuarter(last); ++quarter) {
        const Expected part = ComputeExpectedTax(tax, std::max(first, QuarterToDate(quarter, FirstDayOfPeriod)),
                                                 std::min(last, QuarterToDate(quarter, LastDayOfPeriod)));
        if (!part) return std::nullopt;
        total.tax = BalAdd(total.tax, part->tax);
        total.wageBase = BalAdd(total.wageBase, part->wageBase);
        total.income = BalAdd(total.income, part->income);
    }
    return total;
}

Expected CVfyEmpAmts::ComputeExpectedTax(const CVfyPayItemAmts& tax, DateType32 first, DateType32 last) const {
    if (!HasOneRate(*tax.item, first, last)) return ComputeTaxByQuarter(tax, first, last);
    CTaxTable* const table = VerifState::TaxTable();
    if (!table || !CoversYearOf(*table, last)) return std::nullopt;
    const BalType gross = GrossFor(tax, first, last);
    if (ReturnsPayOfUnknownRate(tax, first, last)) return std::nullopt;
    if (!gross.IsNonZero()) return CVfyTaxAmounts{.wageBase = gross, .income = gross};
    Expected expected = TaxComputation(*table, *this, tax, first, last, gross).ComputeTax();
    if (!expected) return std::nullopt;
    expected->income = gross;
    // Unless the taxes are to be corrected, a refund is expected only where one was booked.
    if (gross.IsNegative() && !m_correct && !tax.Total(first, last).amount.IsNonZero()) expected->tax = BalFromCents(0);
    if (IsWithheld(*tax.item)) expected->tax = -expected->tax;
    return expected;
}

bool CVfyEmpAmts::ComputeCorrectionsUsePayrollTaxEngine(DateType32 first, DateType32 last, CentsByLaw* taxes,
                                                        CentsByLaw* wageBases, CentsByLaw* incomes,
                                                        const RecordSet* items) const {
    const auto calculator = VXPTaxComplianceFactory::GetTaxCalculator();
    const auto controller = VXPTaxComplianceFactory::GetTaxCorrectionController();
    if (!calculator) Log::Error("Error Creating Tax calculator from Payroll tax engine");
    if (!controller) Log::Error("Error Creating Tax Correction Controller from Payroll tax engine");
    if (!calculator || !controller) return false;

    // The filters choose among the taxes. Without the wages, the engine would compute every tax as zero.
    const auto isWanted = [&](const CCPayItem& tax) {
        return PassesFilter(tax.GetRecNum()) && (!items || items->contains(tax.GetRecNum())) &&
               (controller->CanTaxBeCorrectedForTaxAmount(tax.GetTaxLaw(), last) ||
                controller->CanTaxBeCorrectedForWageBase(tax.GetTaxLaw(), last));
    };
    VXPTaxCalculatorAdapter::Items given;
    for (const auto& [index, record] : m_items) {
        if (record.item->IsTax() && !isWanted(*record.item)) continue;
        if (const auto item = BuildCalcPayrollItem(record, first, last)) given.push_back(*item);
    }

    VXPTaxCalculatorAdapter::Results results;
    if (!calculator->Calculate(last, m_employee.GetRecNum(), given, results)) return false;
    for (const VXPTaxResult& result : results) {
        if (taxes && controller->CanTaxBeCorrectedForTaxAmount(result.law, last))
            taxes->emplace(result.law, result.tax);
        if (!controller->CanTaxBeCorrectedForWageBase(result.law, last)) continue;
        if (wageBases) wageBases->emplace(result.law, result.wageBase);
        if (incomes) incomes->emplace(result.law, result.incomeSubjectToTax);
    }
    return true;
}
