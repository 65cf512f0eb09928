// The edit checks for paychecks, liabilities and year-to-date amounts.
#include "rules/editchecks.h"

#include "host/dialogkit/messages.h"
#include "host/hostbase/texts.h"
#include "host/journalengine/transtag.h"
#include "host/ledgerentries/calcpayitem.h"
#include "host/wageassets/resources.h"
#include "host/wagecalc/employee.h"
#include "resources/texts/restrictions.h"
#include "rules/conditions.h"
#include "rules/restrictiongate.h"
#include "service/hcmhelper.h"
#include "service/psdates.h"
#include "service/psidqueries.h"

#include <algorithm>

namespace {

// The fields of the host's paycheck form that may be changed after a send.
constexpr std::int16_t alwaysEditableFields[] = {304, 305, 307, 317, 446};

// The W-2 tracking types of 401(k) contributions.
constexpr std::int16_t retirementTrackingTypes[] = {11, 57, 65};

bool ServiceHolds(TEditTag* edit) {
    return edit && TaxServiceRestricts() && !CanTransactionBeChangedWithoutRestrictions(edit);
}

bool LastPaycheckWaits(const CName& employee, DateType32 newDate) {
    const std::uint32_t record = CPayrollEmployee(employee).GetLastCheckMaster();
    TransTag paycheck;
    if (record == 0 || !TransTag::ReadTrans(record, &paycheck, nullptr, 0, TVIEW_PAYCHECK)) return false;
    TargType* first = paycheck.GetTarget(0);
    if (SourceTargIsVoid(*first) && first->GetPayrollEverSent() == NeverSent) return false; // no send takes it
    return TaxServiceRestrictsYear(first->GetDate().GetYear()) && first->GetDate() != newDate &&
           !WendraTargEverAcked(first) && first->GetOnService();
}

} // namespace

// --- paychecks and other payroll transactions

std::uint8_t PSRestrictTEditCanNew() { return TaxServiceRestricts(); }

std::uint8_t PSRestrictCreatePaycheck(const CName& employee, const DateType32& date, std::uint8_t show) {
    if (!TaxServiceRestricts() || !LastPaycheckWaits(employee, date)) return false;
    WarnIf({HERE}, show, text::LastPaycheckNotSent);
    return true;
}

std::uint8_t PSRestrictPaycheck(std::int16_t field, TEditTag* edit) {
    const bool restricted = ServiceHolds(edit) && std::ranges::count(alwaysEditableFields, field) == 0;
    return WarnIf({HERE}, restricted, text::CannotChangeSentPaycheck);
}

std::int32_t PSRestrictPaycheckTableEdit(CCalcPayItem* line, const DateType32& date) {
    if (!line || !TaxServiceRestrictsYear(date.GetYear())) return S_OK;
    if (HcmHelper::IsGuidelineIntegrated() && std::ranges::count(retirementTrackingTypes, line->GetW2Tracking()) > 0)
        return RESTRICTED_RETIREMENT_LINE;
    const bool isWithholding =
        line->GetPayItemType() == StateWithholdingItem || line->GetSpecial() == FederalWithholding;
    return line->GetOnPayrollService() && !isWithholding ? RESTRICTED_TABLE_LINE : S_OK;
}

std::uint8_t PSRestrictSentTransactions(TEditTag* edit) {
    return WarnIf({HERE}, ServiceHolds(edit), text::CannotChangeSentTransaction);
}

// --- liabilities and year-to-date amounts

void PSMemLiabCheckUseWarn(const char* name) {
    if (!name || !*name) return WarnMsgO({HERE}, text::CheckMemorizedAmounts);
    WarnMsgO({HERE}, textlist::Restrictions, ParamString(ResourceText(text::CheckNamedMemorizedAmounts), name).str());
}

std::uint8_t PSRestrictMemorizeLiabCheck() { return TaxServiceRestricts(); }

std::uint8_t PSRestrictUseMemorizedLiabCheck() { return TaxServiceRestricts(); }

std::uint8_t PSRestrictPayLiabPayItem(const CCPayItem& item, DateType32 date) {
    return TaxServiceRestrictsQuarter(date) && item.GetOnPayrollService();
}

std::uint8_t PSRestrictEditLiabAdjust(TEditTag* edit, LiabAdjustTypeType type, DateType32 date, CCalcPayItem** items,
                                      std::int16_t count) {
    if (!ServiceHolds(edit) || type != LIABADJUST_ADJUST || !TaxServiceRestrictsYear(date.GetYear())) return false;
    return items && count > 0 && std::any_of(items, items + count, IsItemOnService);
}

std::uint8_t PSRestrictLiabAdjustTable(CCPayItem* item, DateType32 date) {
    return WarnIf({HERE}, TaxServiceRestrictsYear(date.GetYear()) && IsItemOnService(item), text::CannotAdjustItem);
}

std::uint8_t PSRestrictThruDate(DateType32 oldDate, DateType32 newDate, TransTag* transaction) {
    const bool restricted = transaction && TaxServiceRestrictsYear(newDate.GetYear()) &&
                            oldDate.GetYear() <= GetOnTaxServiceDate().GetYear() && HasItemOnService(*transaction);
    return WarnIf({HERE}, restricted, text::DateMovesIntoServiceYear);
}

std::int32_t PSRestrictEmpYTDTable(CCPayItem* item, const DateType32& date) {
    if (!item || !TaxServiceRestrictsYear(date.GetYear())) return S_OK;
    return CCalcPayItem(item->GetRecNum()).AffectsOnServiceTax() ? RESTRICTED_TABLE_LINE : S_OK;
}

std::uint8_t PSRestrictYTDDate(const DateType32& oldDate, const DateType32& newDate) {
    const bool restricted = TaxServiceRestrictsYear(newDate.GetYear()) && !oldDate.IsZero() &&
                            oldDate.GetYear() < GetOnTaxServiceDate().GetYear();
    return WarnIf({HERE}, restricted, text::DateMovesIntoServiceYear);
}
