/*
 * Stores payroll items and derives what isn't saved directly: the tax law, the rate on a given day
 * and the taxes an item affects. Most tax questions pass through GetTaxLaw, whose result tells the
 * callbacks in LedgerHooks whether a tax is self-adjusting, and that in turn decides how
 * GetTaxRate finds its rate. The callbacks belong to other modules and may be unset, so each is
 * tested before its call. Edits stay in m_item, and GetAffectedTaxes compares them with the values
 * as read before it trusts the table.
 */
#include "host/ledgerentries/payitem.h"

#include "host/hostbase/storeddate.h"
#include "host/ledgerentries/hooks.h"
#include "host/ledgerentries/testing.h"
#include "host/recordstore/listactions.h"
#include "host/recordstore/lists.h"
#include "host/small/statereset.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/rows.h"

#include <algorithm>

namespace {
[[maybe_unused]] const bool known = [] {
    RegisterList({payItemList, "payroll item list", [] { return &PayItemRecord::Table().Core(); },
                  [](std::int32_t record) -> std::unique_ptr<CAbstractEdListElement> {
                      return std::make_unique<CCPayItem>(record);
                  }});
    // Also offers the items as rows for queries, without deleted ones. The filter and the column
    // expressions rely on the alias p from the FROM text, so they must change together.
    RowSource rows{.from = "pay_item p", .record = "p.rec", .kinds = {{RowKind::PayItems, "p.deleted = 0"}}};
    rows.Add(PayItemRecord::Table().Core(), "p");
    rows.Add(Col::PayItem, {"p.rec", FieldKind::UInt32});
    rows.Add(Col::UnusedListFlag, {"0", FieldKind::Int32});
    RegisterRows(std::move(rows));
    return true;
}();

struct SpecialLaw {
    std::int16_t special;
    std::int16_t law;
};
// Special items whose law is fixed. Federal unemployment is not among them because its law depends
// on the item's credit flag, which GetTaxLaw evaluates.
constexpr SpecialLaw specialLaws[] = {
    {SocialSecurityEmployee, SocialSecurityEmployeeLaw},
    {SocialSecurityCompany, SocialSecurityCompanyLaw},
    {MedicareEmployee, MedicareEmployeeLaw},
    {MedicareCompany, MedicareCompanyLaw},
};
} // namespace

template class Stored<PayItemRecord>;

// Built on the first call, which the static initializer above already makes. The merge code names
// expense_account, liability_account and tax_authority in its own SQL, so renaming one of these
// columns means changing its list as well.
const RecordTable<PayItemRecord>& PayItemRecord::Table() {
    static const RecordTable<PayItemRecord> table(
        "pay_item",
        ListFields({
            FieldOf("type", &PayItemRecord::type),
            FieldOf("special", &PayItemRecord::special, Col::SpecialItem),
            FieldOf("detail_type", &PayItemRecord::detailType),
            FieldOf("tax_law", &PayItemRecord::taxLaw),
            FieldOf("state", &PayItemRecord::state),
            FieldOf("locality", &PayItemRecord::locality),
            FieldOf("employee_paid", &PayItemRecord::employeePaid),
            FieldOf("service_id", &PayItemRecord::serviceId, Col::ServiceId).NullWhenZero(),
            FieldOf("to_send", &PayItemRecord::toSend, Col::ToSend),
            FieldOf("on_service", &PayItemRecord::onService),
            FieldOf("deposit_frequency", &PayItemRecord::depositFrequency),
            FieldOf("default_amount", &PayItemRecord::defaultAmount),
            ListFieldOf("former_rates", &PayItemRecord::formerRates,
                        {
                            FieldOf("rate", &RateChangeTag::rate),
                            FieldOf("date", &RateChangeTag::date),
                        }),
            ListFieldOf("quarterly_rates", &PayItemRecord::quarterlyRates,
                        {
                            FieldOf("year", &QuarterlyRates::year),
                            FieldOf("first", &QuarterlyRates::first),
                            FieldOf("second", &QuarterlyRates::second),
                            FieldOf("third", &QuarterlyRates::third),
                            FieldOf("fourth", &QuarterlyRates::fourth),
                        }),
            FieldOf("wage_limit", &PayItemRecord::limit),
            FieldOf("adjust_gross", &PayItemRecord::adjustGross),
            FieldOf("based_on_quantity", &PayItemRecord::basedOnQuantity),
            FieldOf("quantity_kind", &PayItemRecord::quantityKind),
            FieldOf("allocate_cost", &PayItemRecord::allocateCost),
            FieldOf("expense_account", &PayItemRecord::expenseAccount),
            FieldOf("liability_account", &PayItemRecord::liabilityAccount),
            FieldOf("tax_authority", &PayItemRecord::taxAuthority),
            FieldOf("state_id", &PayItemRecord::stateId),
            FieldOf("w2_tracking", &PayItemRecord::w2Tracking),
            FieldOf("overtime_multiplier", &PayItemRecord::overtimeMultiplier),
            FieldOf("futa_credit", &PayItemRecord::futaCredit),
            FieldOf("policy_expiry", &PayItemRecord::policyExpiry),
            FieldOf("rule_frequency", &PayItemRecord::ruleFrequency),
            FieldOf("non_annual", &PayItemRecord::nonAnnual),
            FieldOf("has_pay_schedule", &PayItemRecord::hasPaySchedule),
            FieldOf("pay_schedule_number", &PayItemRecord::payScheduleNumber),
            FieldOf("pay_schedule_date", &PayItemRecord::payScheduleDate),
            ListFieldOf("affected_taxes", &PayItemRecord::affectedTaxes, {FieldOf("item", &AffectedTax::item)}),
        }),
        {"name", "special", "service_id"});
    return table;
}

CPayItem::CPayItem(std::int32_t record, std::int32_t) { Start(record); }

std::int32_t CPayItem::GetListType() const { return payItemList; }

// ---- fields

std::int32_t CPayItem::GetDetailType() const { return IsTax() ? GetTaxLaw() : m_item->detailType; }

std::int16_t CPayItem::GetTaxLaw() const {
    const PayItemRecord& item = *m_item;
    // The order matters. A stored law overrides everything derived, and the special items are
    // recognized before the test for a tax. The callback comes last, for taxes that nothing above
    // has settled; without it the law is 0.
    if (item.taxLaw) return item.taxLaw;
    const auto found = std::ranges::find(specialLaws, item.special, &SpecialLaw::special);
    if (found != std::end(specialLaws)) return found->law;
    if (item.special == FederalUnemployment) return item.futaCredit ? FutaWithCreditLaw : FutaWithoutCreditLaw;
    if (!IsTax()) return 0;
    if (item.locality == otherLocalTax) return otherLocalTax;
    return GetLedgerHooks().taxLaw ? GetLedgerHooks().taxLaw(*this) : std::int16_t{0};
}

void CPayItem::SetPayrollServiceID() {
    SetPayrollServiceID(GetLedgerHooks().newPayItemId ? GetLedgerHooks().newPayItemId() : std::int16_t{0});
}

// A negative value means that nothing was decided for the item: a tax then counts as on the
// service and other items don't. Zero and positive values are taken as a plain no and yes.
std::uint8_t CPayItem::GetOnPayrollService() const { return m_item->onService < 0 ? IsTax() : m_item->onService != 0; }

void CPayItem::SetDepositFrequency(Util::TextView text) { m_item.Set(&PayItemRecord::depositFrequency, text); }

void CPayItem::SetStateID(Util::TextView text) {
    m_item.Set(&PayItemRecord::stateId, CutToWidth(text, PayItemRecord::stateIdWidth));
}

// Only a reference to the account is kept. When accounts are merged, the merge code redirects it
// to the remaining one, as it does for the liability account and the tax authority.
void CPayItem::SetExpenseAccount(const CAccnt& account) {
    m_item.Set(&PayItemRecord::expenseAccount, ReferenceTo(account));
}

void CPayItem::SetLiabilityAccount(const CAccnt& account) {
    m_item.Set(&PayItemRecord::liabilityAccount, ReferenceTo(account));
}

void CPayItem::SetTaxAuthority(const CName& agency) { m_item.Set(&PayItemRecord::taxAuthority, ReferenceTo(agency)); }

// ---- rates

namespace {

// Returns the former rate that was in force on that day, or the current one.
BalType RateOn(const PayItemRecord& item, DateType32 date) {
    const RateChangeTag* found = nullptr; // the first to end
    for (const RateChangeTag& former : item.formerRates) {
        // A former rate's date is the last day on which it applied, so the earliest date that
        // isn't before the wanted day decides. With 2% until March 31, 3% until June 30 and 4%
        // now, February 15 matches both former rates and gets 2%, May 1 gets 3%, and July 1
        // matches none and gets the current 4%. The list needn't be sorted.
        if (former.date >= date && (!found || former.date < found->date)) found = &former;
    }
    return found ? found->rate : item.defaultAmount;
}

} // namespace

BalType CPayItem::GetTaxRate(DateType32 date) const {
    ++LedgerTests::taxRateCalls;
    // Without a usable date there is no day to look up, so the current rate is the answer.
    if (!date.IsValid()) return GetDefaultAmount();
    if (!IsQuarterlySelfAdjustingTax()) return RateOn(*m_item, date);
    BalType rates[4];
    GetQuarterlyTaxRates(date, rates);
    // Turns the month into a quarter index: January to March give 0, May gives (5 - 1) / 3 = 1 and
    // December gives 3. The date was checked above, so the index stays within the array.
    return rates[(date.GetMonth() - 1) / 3];
}

RateChangeTag CPayItem::GetHistoricalRate(std::int16_t index) const {
    const auto& rates = m_item->formerRates;
    // An index outside the list gives an empty entry instead of an error.
    return index >= 0 && static_cast<std::size_t>(index) < rates.size() ? rates[index] : RateChangeTag{};
}

void CPayItem::GetQuarterlyTaxRates(std::int32_t year, BalType (&rates)[4]) const {
    const auto found = std::ranges::find(m_item->quarterlyRates, year, &QuarterlyRates::year);
    // A year without an entry is treated like one whose four rates are all missing, so every
    // quarter then uses the fallback below.
    const QuarterlyRates of = found == m_item->quarterlyRates.end() ? QuarterlyRates{} : *found;
    std::int32_t quarter = DateToQuarter({1, 1, year});
    std::ranges::transform(
        std::initializer_list<BalType>{of.first, of.second, of.third, of.fourth}, rates, [&](BalType rate) {
            // The quarter must advance even when the stored rate is used; otherwise a later
            // missing rate would be looked up for the wrong quarter. The fallback takes the rate
            // on the quarter's last day, so a change in the middle of a quarter counts for all of
            // it.
            const DateType32 end = QuarterToDate(quarter++, LastDayOfPeriod);
            return rate.HasValue() ? rate : RateOn(*m_item, end);
        });
}

void CPayItem::SetQuarterlyTaxRates(std::int32_t year, const BalType (&rates)[4]) {
    auto& years = m_item.Edit().quarterlyRates;
    // Replaces the whole year, which keeps a single entry for it. Rates without a value are stored
    // as such and make GetQuarterlyTaxRates fall back to the item's dated rates.
    std::erase_if(years, [&](const QuarterlyRates& of) { return of.year == year; });
    years.push_back({year, rates[0], rates[1], rates[2], rates[3]});
}

// ---- derived values

std::vector<AffectedTax> CPayItem::GetAffectedTaxes() const try {
    std::vector<AffectedTax> taxes = m_item->affectedTaxes;
    // If the list still equals the one that was read, it has no unsaved edit and is loaded again,
    // so that changes saved through other objects show up. An edited list is returned as it is:
    // after 3, 7 was read and cut to 3, the result is 3. The comparison includes the order.
    if (IsValid() &&
        std::ranges::equal(taxes, m_item.AsRead().affectedTaxes, {}, &AffectedTax::item, &AffectedTax::item)) {
        const auto record = static_cast<std::uint32_t>(GetRecNum());
        PayItemRecord::Table().LoadMember(record, &PayItemRecord::affectedTaxes, taxes);
    }
    return taxes;
} catch (const StoreError& error) {
    // The local list no longer exists in this handler, so the object's own copy is returned. The
    // caller gets no exception, only a possibly older list.
    ReportFailedRead(error);
    return m_item->affectedTaxes; // as read with the item's other fields
}

bool CPayItem::AffectsTax(std::int32_t taxItem) const {
    // The test for a positive number avoids a needless table read and keeps a negative number from
    // turning into a huge unsigned one.
    return taxItem > 0 && std::ranges::any_of(GetAffectedTaxes(), [&](const AffectedTax& tax) {
               return tax.item == static_cast<std::uint32_t>(taxItem);
           });
}

bool CPayItem::IsSelfAdjustingTax() const {
    // Without the callback no tax counts as self-adjusting. The law is determined only for taxes,
    // since it may need another callback.
    return IsTax() && GetLedgerHooks().isSelfAdjusting && GetLedgerHooks().isSelfAdjusting(GetTaxLaw());
}

bool CPayItem::IsQuarterlySelfAdjustingTax() const {
    return IsTax() && GetLedgerHooks().isQuarterlySelfAdjusting &&
           GetLedgerHooks().isQuarterlySelfAdjusting(GetTaxLaw());
}

VxEnumerations::StateType CPayItem::GetLocalityState(std::int16_t locality) {
    return GetLedgerHooks().localityState ? GetLedgerHooks().localityState(locality) : 0;
}

bool PayItemIsSick(const CCPayItem& item) { return item.GetSpecial() == SalarySick || item.GetSpecial() == HourlySick; }

bool PayItemIsVacation(const CCPayItem& item) {
    return item.GetSpecial() == SalaryVacation || item.GetSpecial() == HourlyVacation;
}

bool PayItemIsOvertime(const CCPayItem& item) {
    const BalType multiplier = item.GetOTMultiplier();
    // A missing multiplier and one equal to BalType_ONE_DOLLAR both mean ordinary pay. Salary
    // items never count as overtime, whatever their multiplier.
    return item.GetPayItemType() == HourlyItem && multiplier.IsNonZero() && multiplier != BalType_ONE_DOLLAR;
}

bool PayItemIsRegular(const CCPayItem& item) {
    const std::int16_t type = item.GetPayItemType();
    // Regular pay is what remains of salary and hourly items, so a new special kind of pay counts
    // as regular until it is excluded here.
    return (type == SalaryItem || type == HourlyItem) && !PayItemIsOvertime(item) && !PayItemIsSick(item) &&
           !PayItemIsVacation(item);
}

EdListTag* GetPayItemListPtr() { return EdListTypeToList(payItemList); }

const StateReset stateReset(LedgerTests::Reset);
