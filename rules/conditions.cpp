#include "rules/conditions.h"

#include "host/dialogkit/messages.h"
#include "host/journalengine/transtag.h"
#include "host/ledgerentries/payitem.h"
#include "rules/restrictiongate.h"
#include "service/psdates.h"

bool TaxServiceRestricts() { return DoRestrictionsApply(RestrictIfActive, /*orDirectDeposit=*/false); }

bool TaxServiceRestrictsOrIsPending() {
    return DoRestrictionsApply(RestrictIfActive | RestrictIfPending, /*orDirectDeposit=*/false);
}

bool TaxServiceRestrictsLimited() {
    return TaxServiceRestricts() && !PSRestrictionsPasswordManager::IsSuspendedLimitedRestrictions();
}

bool TaxServiceRestrictsYear(std::int32_t year) {
    return TaxServiceRestricts() && year >= GetOnTaxServiceDate().GetYear();
}

bool TaxServiceRestrictsQuarter(DateType32 date) {
    return TaxServiceRestricts() && DateToQuarter(date) >= DateToQuarter(GetOnTaxServiceDate());
}

bool IsItemOnService(const CCPayItem* item) { return item && item->IsValid() && item->GetOnPayrollService(); }

bool HasItemOnService(const TransTag& transaction) {
    for (std::int32_t i = 1; i <= transaction.GetNumTargets(); ++i) {
        const CCPayItem item = transaction.GetTarget(i)->GetPayItem();
        if (IsItemOnService(&item)) return true;
    }
    return false;
}

bool WarnIf(const Util::SourceContext& where, bool restricted, TextId warning) {
    if (restricted) WarnMsgO(where, warning);
    return restricted;
}
