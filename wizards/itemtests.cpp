#include "wizards/itemtests.h"

#include "host/ledgerentries/payitem.h"
#include "host/wagecalc/taxtable.h"
#include "service/payrollstatus.h"

bool IsWageBaseTaxItem(const CCPayItem& item) {
    const CTaxTable* const table = CTaxTable::GetTaxTable();
    const TaxLaw* const law = item.IsTax() && table ? table->DescribeLaw(item.GetTaxLaw()) : nullptr;
    if (!law || law->computation == 0) return false;
    return item.IsSelfAdjustingTax() || item.GetPayItemType() == StateWithholdingItem ||
           (item.GetPayItemType() == FederalTaxItem && item.GetSpecial() == FederalWithholding);
}

bool IsWapfmlCheckupItem(const CCPayItem& item) {
    constexpr std::int16_t firstLeaveLaw = 206, lastLeaveLaw = 207;
    const std::int16_t law = item.GetTaxLaw();
    return law >= firstLeaveLaw && law <= lastLeaveLaw &&
           PayrollStatus::PayrollFeatureAvailable("wapfmlPayrollCheckup");
}

bool IsVerifiedTax(const CCPayItem& item) { return item.IsSelfAdjustingTax() || IsWapfmlCheckupItem(item); }
