// Compares an employee's recorded taxes with the expected ones, and books the differences in correction mode.
#include "wizards/empamounts.h"

#include "host/corekit/log.h"
#include "host/entryeditor/paylines.h"
#include "host/recordstore/lists.h"
#include "host/wageassets/resources.h"
#include "resources/texts/service.h"
#include "service/psdebug.h"
#include "wizards/expectation.h"
#include "wizards/itemtests.h"
#include "wizards/verifstate.h"
#include "wizards/yearlines.h"

#include <algorithm>
#include <cstdlib>

namespace {

// Paychecks round each tax separately, so a small difference is no problem.
constexpr std::int64_t toleranceInCents = 100;

CVfyResult ResultOf(const CCPayItem& item, const CVfyPeriod& actual, const std::optional<CVfyTaxAmounts>& expected) {
    const auto positive = [&](BalType tax) { return item.GetIsEmployeeRec() ? -tax : tax; };
    return {.actualTax = positive(actual.amount),
            .expectedTax = expected ? positive(expected->tax) : BalType(),
            .actualWageBase = actual.wageBase,
            .expectedWageBase = expected ? expected->wageBase : BalType(),
            .found = true};
}

// Without its law, as for a state that the table doesn't cover, a tax looks like one that is never verified.
bool LacksItsLaw(const CCPayItem& item) {
    constexpr std::int16_t federalLaws[] = {SocialSecurityEmployeeLaw, SocialSecurityCompanyLaw, MedicareEmployeeLaw,
                                            MedicareCompanyLaw,        FutaWithCreditLaw,        FutaWithoutCreditLaw};
    const std::int16_t type = item.GetPayItemType();
    if (type != StateUnemploymentItem && type != StateDisabilityItem &&
        (type != FederalTaxItem || std::ranges::count(federalLaws, item.GetTaxLaw()) == 0))
        return false;
    const CTaxTable* const table = VerifState::TaxTable();
    return !table || !table->DescribeLaw(item.GetTaxLaw());
}

} // namespace

std::int32_t CVfyEmpAmts::VerifyPeriodAmounts(std::string& message, DateType32 first, DateType32 last,
                                              std::int16_t& problemType, CheckupStartMode mode) {
    problemType = 0;
    if (!HasLinesIn(first, last)) return 0;
    const bool priorIsWrong = (m_clearProblems & CheckupProblem::PriorPeriod) != 0;
    if (last >= VerifState::s_today && priorIsWrong && mode != CheckupStartMode::AllPeriods) {
        problemType = CheckupProblem::NotVerified;
        return CheckupResult::OtherProblem;
    }
    const bool showAll = PSDebugFlag("DebugShowPSWAGESAll", false);
    CVfyExpectation expectation(*this, first, last, CVfyAdjustment::Kind::Taxes, "CVfyEmpAmts::VerifyPeriodAmounts");
    CVfyAdjustment adjustment{.kind = CVfyAdjustment::Kind::Taxes,
                              .date = CVfyAdjustment::DateFor(first, last),
                              .memo = ResourceText(text::CheckupAdjustmentMemo).str()};
    std::int32_t flags = 0;
    for (auto& [index, record] : m_items) {
        const CCPayItem& item = *record.item;
        const bool verified = IsVerifiedTax(item);
        const std::optional<CVfyTaxAmounts> expected = verified ? Expect(expectation, record, m_correct) : std::nullopt;
        CVfyResult result = ResultOf(item, record.Total(first, last), expected);
        if (!verified && result.actualTax.IsNonZero() && PassesFilter(item.GetRecNum()) && LacksItsLaw(item))
            m_unchecked.insert(CVfyUnchecked::NotComputed);
        const BalType difference = BalSubtract(result.expectedTax, result.actualTax);
        const bool isProblem = expected && std::abs(BalToCents(difference)) > (m_correct ? 0 : toleranceInCents);
        if (!isProblem && !showAll) continue;

        message.clear();
        if (isProblem) flags |= NoteProblem(record, difference, last, problemType);
        if (isProblem && m_correct && PassesFilter(item.GetRecNum()))
            adjustment.lines.push_back({&item, {.tax = difference}});
        result.problemType = problemType;
        StoreResult(record, result, first, last, isProblem);
    }
    expectation.LogUnusedLaws();
    if (FinishLiabAdjust(adjustment)) adjustment.WriteToLog(m_employee);
    return flags;
}

// The tax is expected of the item on which it was booked, or of the first one if it never was.
CVfyEmpAmts::Share CVfyEmpAmts::ShareOfTax(const CVfyPayItemAmts& record) const {
    constexpr std::int16_t stateTaxes[] = {StateWithholdingItem, StateDisabilityItem, StateUnemploymentItem};
    const std::int16_t type = record.item->GetPayItemType(), law = record.item->GetTaxLaw();
    if (law == 0 || std::ranges::count(stateTaxes, type) == 0) return Share::Whole;
    bool isFirst = true;
    for (const auto& [index, other] : m_items) {
        if (&other == &record) {
            isFirst = false;
        } else if (other.item->GetPayItemType() == type && other.item->GetTaxLaw() == law) {
            if (other.booked) return record.booked ? Share::Unknown : Share::None;
            if (isFirst && other.subject && !record.booked) return Share::None;
        }
    }
    return Share::Whole;
}

std::optional<CVfyTaxAmounts> CVfyEmpAmts::Expect(CVfyExpectation& expectation, const CVfyPayItemAmts& record,
                                                  bool toBook) {
    const Share share = ShareOfTax(record);
    if (share == Share::None) return CVfyTaxAmounts();
    const bool isKnown = share == Share::Whole && !(record.unclear && toBook);
    const std::optional<CVfyTaxAmounts> expected = isKnown ? expectation.For(record) : std::nullopt;
    if (expected || !PassesFilter(record.item->GetRecNum())) return expected;
    Log::Error("The checkup could not compute payroll item %d for employee %d.", record.item->GetRecNum(),
               m_employee.GetRecNum());
    m_unchecked.insert(record.unclear                                ? CVfyUnchecked::SetupUnclear
                       : expectation.ReturnsPayOfUnknownRate(record) ? CVfyUnchecked::RateUnclear
                                                                     : CVfyUnchecked::NotComputed);
    return expected;
}

// Adds the problem to `problemType` and returns its CheckupResult.
std::int32_t CVfyEmpAmts::NoteProblem(const CVfyPayItemAmts& record, BalType difference, DateType32 last,
                                      std::int16_t& problemType) {
    std::int32_t problem = 0;
    if (last < VerifState::s_today) problem |= CheckupProblem::PriorPeriod;
    if (VXPEmpHasBeenReleased(m_employee)) problem |= CheckupProblem::Released;
    if (difference.IsNegative()) problem |= CheckupProblem::Overpaid;
    if (problem == 0) problem = CheckupProblem::Underpaid;
    m_problems |= problem;
    if (!record.unclear) m_clearProblems |= problem;
    problemType = static_cast<std::int16_t>(problemType | problem);
    return problem == CheckupProblem::Underpaid ? CheckupResult::Underpaid : CheckupResult::OtherProblem;
}

void CVfyEmpAmts::StoreResult(CVfyPayItemAmts& record, const CVfyResult& result, DateType32 first, DateType32 last,
                              bool isProblem) {
    if (!m_perQuarter) {
        (last >= VerifState::s_today ? record.current : record.prior) = result;
        return;
    }
    const std::int32_t quarter = DateToQuarter(first);
    const auto index =
        static_cast<std::size_t>(first == QuarterToDate(quarter, FirstDayOfPeriod) ? quarter % quartersAYear : 0);
    record.quarters[index] = result;
    if (isProblem) m_quarterProblems[index] = true;
}

bool CVfyEmpAmts::FinishLiabAdjust(const CVfyAdjustment& adjustment) {
    if (adjustment.lines.empty()) return true;
    const bool listsOnly = !m_books && adjustment.kind == CVfyAdjustment::Kind::WageBases;
    if (!listsOnly && (!m_books || !adjustment.Record(*this))) {
        Log::Error("The checkup could not record an adjustment for employee %d.", m_employee.GetRecNum());
        m_failedCorrection = true;
        return false;
    }
    for (const auto& [item, change] : adjustment.lines) {
        const std::int32_t index = EdListGetIndexPosition(*item);
        if (listsOnly) m_unbooked.push_back({adjustment.date, m_items.at(index).item, change});
        AddAmounts({.date = adjustment.date,
                    .item = index,
                    .amount = IsCompanyPaid(*item) ? change.tax : -change.tax,
                    .wageBase = change.wageBase,
                    .income = change.income,
                    .isAdjustment = true});
    }
    return !listsOnly;
}

bool CVfyEmpAmts::IsYearAsLoaded() const {
    CVfyEmpAmts stored = *this;
    for (auto& [index, record] : stored.m_items) {
        for (CVfyPeriod& period : record.periods)
            period.amount = period.quantity = period.wageBase = period.income = {};
    }
    DQEWrapper lines =
        SelectYearLines(BeginningOfYear(VerifState::s_today), EndOfYear(VerifState::s_today), m_employee.GetRecNum());
    if (!lines.DoQuery().Succeeded()) return false;
    for (bool row = lines.First(); row; row = lines.Next()) stored.AddAmounts(ReadYearLine(lines));

    const auto isSamePeriod = [](const CVfyPeriod& a, const CVfyPeriod& b) {
        return a.amount == b.amount && a.quantity == b.quantity && a.wageBase == b.wageBase && a.income == b.income;
    };
    return std::ranges::equal(m_items, stored.m_items, [&](const auto& a, const auto& b) {
        return std::ranges::equal(a.second.periods, b.second.periods, isSamePeriod);
    });
}
