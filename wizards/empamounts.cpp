// The periods of an employee's year, and for which of them each tax applies.
#include "wizards/empamounts.h"

#include "foundation/checkedreads.h"
#include "host/recordstore/records.h"
#include "wizards/itemtests.h"
#include "wizards/verifstate.h"

#include <algorithm>
#include <utility>

namespace {

auto PeriodOf(auto& periods, DateType32 date) {
    return std::ranges::find_if(
        periods, [&](const CVfyPeriod& period) { return period.first <= date && date <= period.last; });
}

// Whether a local tax is owed where the employee works, wherever they live.
bool FollowsStateWorked(const CCPayItem& item) {
    const CTaxTable* const table = VerifState::TaxTable();
    const std::int16_t number = item.GetTaxLaw();
    const TaxLaw* const law = table && number != 0 && number != otherLocalTax ? table->DescribeLaw(number) : nullptr;
    return law && (law->flags & TaxLaw::FollowsStateWorked) != 0;
}

// Paycheck lines come in date order.
void AddPayday(CVfyPayItemAmts& record, const CVfyLine& line) {
    if (record.paydays.empty() || record.paydays.back().date != line.date)
        record.paydays.push_back({.date = line.date});
    BalType& amount = record.paydays.back().amount;
    amount = BalAdd(amount, record.item->IsTax() ? line.wageBase : line.amount);
}

bool IsPositive(BalType amount) { return amount.IsNonZero() && !amount.IsNegative(); }

bool IsSubjectToFederalTax(const CPayrollEmployee& employee, std::int16_t special) {
    switch (special) {
    case MedicareCompany:
    case MedicareEmployee: return employee.GetSubjectToMCARE();
    case SocialSecurityCompany:
    case SocialSecurityEmployee: return employee.GetSubjectToSSEC();
    case FederalWithholding: return true;
    case FederalUnemployment: return employee.GetSubjectToFUTA();
    case AdvanceEarnedIncomeCredit: return employee.GetSubjectToAEIC();
    default: return false;
    }
}

} // namespace

CVfyPeriod CVfyPayItemAmts::Total(DateType32 first, DateType32 last) const {
    const BalType zero = BalFromCents(0);
    CVfyPeriod total{.first = first, .last = last, .amount = zero, .wageBase = zero, .income = zero};
    for (const CVfyPeriod& period : periods) {
        if (period.last < first || last < period.first) continue;
        total.quantity = BalAdd(total.quantity, period.quantity);
        total.amount = BalAdd(total.amount, period.amount);
        total.wageBase = BalAdd(total.wageBase, period.wageBase);
        total.income = BalAdd(total.income, period.income);
        total.recalculate = total.recalculate || period.recalculate;
    }
    return total;
}

CVfyEmpAmts::CVfyEmpAmts(const CPayrollEmployee& employee, bool correct, const RecordSet* payItems, bool perQuarter)
    : m_employee(employee), m_correct(correct), m_perQuarter(perQuarter) {
    if (correct && payItems) m_filter = *payItems;
}

std::optional<CVfyEmpAmts::PayItems> CVfyEmpAmts::ReadPayItems() {
    return UnlessReadFails([] {
        PayItems items;
        for (const CCPayItem& item : Records<CCPayItem>(AllRecordsView, ShowInactive))
            items.push_back(std::make_shared<CCPayItem>(item));
        return std::optional(std::move(items));
    });
}

void CVfyEmpAmts::Init(const PayItems& items, bool books) {
    m_books = books;
    m_unbooked.clear();
    m_employee.SetRecNum(m_employee.GetRecNum()); // the wizard's panes may have changed the employee
    m_withholdingStates = m_workedStates = {};
    m_firstDate = m_lastDate = DateType32();
    m_failedCorrection = false;
    m_problems = m_clearProblems = 0;
    m_unchecked.clear();
    m_quarterProblems = {};

    std::vector<CVfyPeriod> quarters;
    const std::int32_t firstQuarter = DateToQuarter(BeginningOfYear(VerifState::s_today));
    for (std::int32_t quarter = firstQuarter; quarter < firstQuarter + quartersAYear; ++quarter) {
        quarters.push_back(
            {.first = QuarterToDate(quarter, FirstDayOfPeriod), .last = QuarterToDate(quarter, LastDayOfPeriod)});
    }
    m_items.clear();
    for (const std::shared_ptr<const CCPayItem>& item : items)
        m_items[EdListGetIndexPosition(*item)] = {.item = item, .subject = IsSubjectTo(*item), .periods = quarters};
}

bool CVfyEmpAmts::IsSubjectTo(const CCPayItem& item) const {
    // An inactive item was replaced by another one for the same tax. It counts only where it was booked.
    const auto isItsState = [&](StateType state) {
        return state != 0 && state == item.GetState() && !item.GetIsHidden();
    };
    switch (item.GetPayItemType()) {
    case FederalTaxItem: return IsSubjectToFederalTax(m_employee, item.GetSpecial());
    case StateWithholdingItem: return isItsState(m_employee.GetSWHState());
    case StateDisabilityItem: return isItsState(m_employee.GetSDIState());
    case StateUnemploymentItem: return isItsState(m_employee.GetSUIState());
    case OtherTaxItem: return m_employee.PayItemInUse(item);
    default: return false;
    }
}

// --- changes of state

void CVfyEmpAmts::TrackWithholdingState(StateType state, DateType32 date) { Track(m_withholdingStates, state, date); }

void CVfyEmpAmts::TrackWorkedState(StateType state, DateType32 date) { Track(m_workedStates, state, date); }

// The former state ends with its last line. Later paychecks may have no line of this kind at all, because the new
// state has no such tax; their wages must not count for the former state.
void CVfyEmpAmts::TrackCurrentStates() {
    TrackWorkedState(m_employee.GetStateWorked(), IncDate(m_workedStates.lastDate));
    TrackWithholdingState(m_employee.GetStateLived(), IncDate(m_withholdingStates.lastDate));
}

void CVfyEmpAmts::Track(StateTracker& tracker, StateType state, DateType32 date) {
    if (state == 0) return;
    tracker.lastDate = date;
    if (state == tracker.last) return;
    if (tracker.count++ > 0) AddBreak(date);
    tracker.last = state;
}

void CVfyEmpAmts::AddBreak(DateType32 date) {
    for (auto& [index, record] : m_items) {
        const auto period = PeriodOf(record.periods, date);
        if (period == record.periods.end() || period->first == date) continue;
        const CVfyPeriod rest{.first = date, .last = period->last};
        period->last = DateSub(date, 1);
        record.periods.insert(period + 1, rest);
    }
}

// --- the periods in which a tax applies

void CVfyEmpAmts::MarkPeriodsForRecalculation() {
    for (auto& [index, record] : m_items) {
        if (!record.subject || !AppliesAllYear(*record.item)) continue;
        for (CVfyPeriod& period : record.periods) period.recalculate = true;
    }
}

// The employee's setup tells only where they are now. After a move, the lines show when each state's taxes applied.
bool CVfyEmpAmts::AppliesAllYear(const CCPayItem& item) const {
    const bool workedInOneState = m_workedStates.count <= 1;
    switch (item.GetPayItemType()) {
    case FederalTaxItem: return true;
    case StateWithholdingItem: return workedInOneState && m_withholdingStates.count <= 1;
    case StateDisabilityItem:
    case StateUnemploymentItem: return workedInOneState;
    case OtherTaxItem: return workedInOneState && FollowsStateWorked(item);
    default: return false;
    }
}

// A line shows that the tax applied, unless the tax is of the employee's present state and they are exempt from it.
// Wages are reported to the state also for someone who is exempt from withholding.
bool CVfyEmpAmts::LineShowsLiability(const CVfyPayItemAmts& record) const {
    const CCPayItem& item = *record.item;
    const StateType lived = m_employee.GetStateLived(), worked = m_employee.GetStateWorked();
    switch (item.GetPayItemType()) {
    case StateWithholdingItem: return true;
    case StateDisabilityItem: return item.GetState() != worked || m_employee.GetSDIState() != 0;
    case StateUnemploymentItem: return item.GetState() != worked || m_employee.GetSUIState() != 0;
    case OtherTaxItem: {
        if (record.subject) return true;
        const StateType state = CPayItem::GetLocalityState(item.GetLocality());
        return state != worked && (state != lived || FollowsStateWorked(item));
    }
    default: return false;
    }
}

// An adjustment to a former state's tax may be dated after the move. It must not make the wages of that time, on which
// the new state's tax was paid, subject to the former state's too.
bool CVfyEmpAmts::AdjustsOtherWages(const CVfyPayItemAmts& record, DateType32 date) const {
    const std::int32_t quarter = DateToQuarter(date);
    if (record.Total(QuarterToDate(quarter, FirstDayOfPeriod), QuarterToDate(quarter, LastDayOfPeriod)).recalculate)
        return true;
    const CCPayItem& tax = *record.item;
    if (record.subject || !tax.IsTax() || tax.GetState() == 0) return false;
    const auto isWithholding = [](const CCPayItem& item) { return item.GetPayItemType() == StateWithholdingItem; };
    return std::ranges::any_of(m_items, [&](const auto& entry) {
        const CCPayItem& other = *entry.second.item;
        return other.GetState() != 0 && other.GetState() != tax.GetState() &&
               isWithholding(other) == isWithholding(tax) && entry.second.Total(date, date).recalculate;
    });
}

void CVfyEmpAmts::AddAmounts(const CVfyLine& line) {
    const auto found = m_items.find(line.item);
    if (found == m_items.end()) return;
    CVfyPayItemAmts& record = found->second;

    const auto period = PeriodOf(record.periods, line.date);
    if (period == record.periods.end()) return;
    period->quantity = BalAdd(period->quantity, line.quantity);
    period->amount = BalAdd(period->amount, line.amount);
    period->wageBase = BalAdd(period->wageBase, line.wageBase);
    period->income = BalAdd(period->income, line.income);
    record.booked = true;
    // The paychecks of an exempt employee can have a line of the tax without any amount.
    const bool isPaid = !line.isAdjustment && (line.amount.IsNonZero() || line.income.IsNonZero());
    if (isPaid) {
        AddPayday(record, line);
        if (period->firstPaid.IsZero() || line.date < period->firstPaid) period->firstPaid = line.date;
    }

    if (!period->recalculate && !(line.isAdjustment && AdjustsOtherWages(record, line.date)))
        period->recalculate = LineShowsLiability(record);

    m_firstDate = m_firstDate.IsZero() ? line.date : std::min(m_firstDate, line.date);
    m_lastDate = std::max(m_lastDate, line.date);
}

bool CVfyEmpAmts::HasLinesIn(DateType32 first, DateType32 last) const {
    return m_firstDate <= last && first <= m_lastDate;
}

// --- a setup that has changed during the year

std::string CVfyEmpAmts::FindUnclearTaxes() {
    std::string names;
    for (auto& [index, record] : m_items) {
        record.unclear = PassesFilter(record.item->GetRecNum()) && ContradictsPaychecks(record);
        if (record.unclear) names += (names.empty() ? "" : ", ") + record.item->GetName().str();
    }
    return names;
}

void CVfyEmpAmts::ApplySetupToWholeYear() {
    for (auto& [index, record] : m_items) {
        if (!std::exchange(record.unclear, false)) continue;
        for (CVfyPeriod& period : record.periods) period.recalculate = record.subject;
    }
}

// Once the present setup has been applied to the whole year, the books agree with it.
bool CVfyEmpAmts::ContradictsPaychecks(const CVfyPayItemAmts& tax) const {
    if (!IsVerifiedTax(*tax.item)) return false;
    for (std::size_t i = 0; i < tax.periods.size(); ++i) {
        const CVfyPeriod& period = tax.periods[i];
        const bool isBooked = period.amount.IsNonZero() || period.wageBase.IsNonZero() || period.income.IsNonZero();
        const bool isTaxedThoughExempt = !period.recalculate && !period.firstPaid.IsZero() && isBooked;
        if (isTaxedThoughExempt || LacksEarlierTax(tax, i)) return true;
    }
    return LacksTaxForAWhile(tax);
}

// Whether the employee may have been exempt for a while: several paychecks in a row lack the tax, and a later one has
// a wage base of it, so its limit was not the reason. A single paycheck without the tax is taken for a mistake. After a
// move to another state, the present setup cannot hold for the whole year, so there is nothing to ask.
bool CVfyEmpAmts::LacksTaxForAWhile(const CVfyPayItemAmts& tax) const {
    const bool hasMoved = m_workedStates.count > 1 && tax.item->GetPayItemType() != FederalTaxItem;
    if (!tax.subject || hasMoved || ShareOfTax(tax) != Share::Whole) return false;
    std::int32_t untaxed = 0; // days in a row
    bool isCharged = false, wasExempt = false;
    for (const auto& [day, wages] : TaxableWagesByDay(tax)) {
        const auto taxed = std::ranges::find(tax.paydays, day, &CVfyPayday::date);
        if (taxed != tax.paydays.end()) {
            wasExempt = wasExempt || (isCharged && untaxed > 1);
            if (wasExempt && IsPositive(taxed->amount)) return true;
            untaxed = 0;
            isCharged = false;
            continue;
        }
        const CVfyPeriod& period = *PeriodOf(tax.periods, day);
        const bool isCorrected = period.recalculate && GrossFor(tax, period.first, period.last) == period.income;
        if (!IsPositive(wages) || isCorrected) continue;
        ++untaxed;
        isCharged = isCharged || period.recalculate;
    }
    return false;
}

std::map<DateType32, BalType> CVfyEmpAmts::TaxableWagesByDay(const CVfyPayItemAmts& tax) const {
    std::map<DateType32, BalType> wages;
    for (const auto& [index, pay] : m_items) {
        if (!CountsFor(*pay.item, *tax.item)) continue;
        for (const CVfyPayday& day : pay.paydays) wages[day.date] = BalAdd(wages[day.date], day.amount);
    }
    return wages;
}

// Whether the period has pay that should be taxed, but only later paychecks have the tax. For a state tax, one such
// paycheck is taken for a mistake.
bool CVfyEmpAmts::LacksEarlierTax(const CVfyPayItemAmts& tax, std::size_t period) const {
    const std::int16_t type = tax.item->GetPayItemType();
    const auto taxed = std::ranges::find_if(tax.periods, [](const CVfyPeriod& one) { return !one.firstPaid.IsZero(); });
    const CVfyPeriod& wages = tax.periods[period];
    if ((type != FederalTaxItem && type != OtherTaxItem) || taxed == tax.periods.end() || !wages.recalculate ||
        GrossFor(tax, wages.first, wages.last) == wages.income)
        return false;
    return std::ranges::any_of(m_items, [&](const auto& entry) {
        const DateType32 paid = entry.second.periods[period].firstPaid;
        return !paid.IsZero() && paid < taxed->firstPaid && CountsFor(*entry.second.item, *tax.item);
    });
}

// --- results

const CVfyPayItemAmts* CVfyEmpAmts::GetRecord(std::int32_t index) const {
    const auto found = m_items.find(index);
    return found == m_items.end() ? nullptr : &found->second;
}

bool CVfyEmpAmts::HasProblemInQuarter(std::int32_t quarter) const {
    return quarter >= 0 && quarter < quartersAYear && m_quarterProblems[static_cast<std::size_t>(quarter)];
}
