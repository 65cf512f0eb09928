// The edit checks for payroll items.
#include "rules/editchecks.h"

#include "foundation/fieldchecks.h"
#include "host/corekit/format.h"
#include "host/dialogkit/messages.h"
#include "host/dialogkit/objects.h"
#include "host/ledgerentries/payitem.h"
#include "host/ledgerentries/taxability.h"
#include "host/wageassets/resources.h"
#include "host/wagecalc/taxtable.h"
#include "resources/forms.h"
#include "resources/texts/restrictions.h"
#include "resources/texts/service.h"
#include "rules/conditions.h"

#include <algorithm>

namespace {

// The service cannot use these W-2 tracking types for additions, deductions and company contributions.
constexpr W2TrackingTypeType unusableTrackingTypes[] = {17, 19, 49, 55};

// The results of CTaxTrackInfo::AffectsLaw that leave the choice to the user while a tax is new.
constexpr std::int32_t defaultEffect = 16;
constexpr std::int32_t openEffects[] = {defaultEffect, 17};

// Returns true for a state or local tax that the service pays. It may be new.
bool ServiceUsesStateID(const CCPayItem* item) {
    return item && item->GetPayItemType() != FederalTaxItem && item->GetOnPayrollService();
}

std::int32_t EffectOnTax(const CTaxTable& table, const CCPayItem& tax, const CCPayItem& item) {
    const std::optional<std::int32_t> entry = table.GetTrackingEntry(item.GetW2Tracking());
    const auto tracking = entry ? table.GetTaxTrackInfo(*entry, GetSystemDate().AsTaxDate()) : nullptr;
    return tracking ? tracking->AffectsLaw(tax.GetTaxLaw()) : defaultEffect;
}

bool UserAcceptsBlankStateID(const CCPayItem& item) {
    const std::string question = Util::FormatText(ResourceText(text::StateIDBlankQuestion).c_str(), item.GetName());
    return MessageContextContainer({HERE}).YesNoMsgO(
               GetVXPInstance(), textlist::Service.number, text::PleaseCheckCaption, question) != 0;
}

} // namespace

std::uint8_t PSAllowTaxabilityConfirmation(CCPayItem* item) {
    return !(item && TaxServiceRestricts() && item->GetOnPayrollService() && item->IsNotNew());
}

std::uint8_t PSRestrictChangePayItemStateID(CCPayItem* item, std::uint8_t) {
    const bool restricted =
        TaxServiceRestricts() && ServiceUsesStateID(item) && !item->GetStateID().IsEmpty() && item->IsNotNew();
    return WarnIf({HERE}, restricted, text::CannotChangeStateID);
}

std::uint8_t PSRestrictNonEmptyPayItemStateID(CCPayItem* item, FormMgrTag* form) {
    constexpr std::int32_t maxLength = 255;
    if (!TaxServiceRestrictsOrIsPending() || !ServiceUsesStateID(item)) return false;
    const std::string typed = ObjText({form, form::PayItem::StateID}, maxLength);
    if (IsStringBlank(typed.c_str())) return WarnIf({HERE}, !UserAcceptsBlankStateID(*item), text::EnterStateID);
    if (IsValidStateIDFormat(typed.c_str())) return false;
    WarnMsgO({HERE}, textlist::Service, Util::FormatText(ResourceText(text::StateIDNotValid).c_str(), typed));
    return true;
}

std::uint8_t PSRestrictGrossAffectsPItem(const CCPayItem* tax, const CCPayItem* other) {
    if (!tax || !other || !TaxServiceRestrictsLimited() || !tax->GetOnPayrollService() || !other->IsNotNew())
        return false;
    const CTaxTable* table = CTaxTable::GetTaxTable();
    if (!table) return true;
    const std::int32_t effect = EffectOnTax(*table, *tax, *other);
    return WarnIf(
        {HERE}, tax->IsNotNew() || std::ranges::count(openEffects, effect) == 0, text::CannotChangeTaxability);
}

std::uint8_t PSRestrictMergePayrollItems(const CCPayItem&, const CCPayItem&) {
    return WarnIf({HERE}, TaxServiceRestricts(), text::CannotMergePayItems);
}

std::uint8_t PSRestrictPItemDefaultTaxabilityButton(CCPayItem* item) {
    return item && TaxServiceRestricts() && item->IsNotNew();
}

std::int32_t PSRestrictPItemTaxability(const CCPayItem* item, const CCPayItem* tax, std::uint16_t row,
                                       std::uint8_t affects) {
    const bool restricted = item && tax && TaxServiceRestrictsLimited() && tax->GetOnPayrollService() &&
                            item->IsNotNew() && !IsTaxabilitySetToDefault(item, row, affects);
    return WarnIf({HERE}, restricted, text::CannotChangeTaxability) ? RESTRICTED_TAXABILITY : S_OK;
}

std::int32_t PSRestrictPItemW2Tracking(CCPayItem* item) {
    const bool restricted = item && TaxServiceRestrictsLimited() && item->IsNotNew();
    return WarnIf({HERE}, restricted, text::CannotChangeTracking) ? RESTRICTED_W2_TRACKING : S_OK;
}

std::uint8_t PSRestrictW2TrackingForPayItemType(PayItemTypeType type, W2TrackingTypeType tracking) {
    if (!TaxServiceRestricts() || std::ranges::count(unusableTrackingTypes, tracking) == 0) return false;
    if (type != AdditionItem && type != DeductionItem && type != ContributionItem) return false;
    WarnMsgWithHelpO({HERE}, text::TrackingTypeNotUsable, "HAP_BROKEN_LINK");
    return true;
}
