#include "host/ledgerentries/calcpayitem.h"

#include "host/hostbase/texts.h"
#include "host/ledgerentries/resources.h"

namespace {
constexpr std::int32_t cashTips = 41; // detail type
}

void CCalcPayItem::SetPayItem(const CCPayItem& item) { CCPayItem::operator=(item); }

void CCalcPayItem::SetRate(BalType newRate, ChangeCallback*) {
    rate = newRate;
    if (GetPayItemType() == SalaryItem) amount = newRate;
}

void CCalcPayItem::SetMemos() {
    constexpr std::int32_t defaults = 10050;
    constexpr std::int32_t directDepositMemo = 16;
    if (IsDirDep()) memo = GetIndStringC(GetVXListsInstance(), defaults, directDepositMemo);
}

bool CCalcPayItem::AffectsOnServiceTax() const {
    for (const AffectedTax& tax : GetAffectedTaxes()) {
        const CCPayItem item(static_cast<std::int32_t>(tax.item));
        if (item.IsValid() && item.GetOnPayrollService()) return true;
    }
    return false;
}

bool CCalcPayItem::IsReportedTipsForTax(const CCPayItem& tax) const {
    return GetDetailType() == cashTips && AddToGross(tax);
}

std::int32_t CCalcPayItem::CalculateSelfAdjustingTaxWithoutTaxTable(DateType32, BalType wages, BalType, std::int32_t,
                                                                    BalType& tax) const {
    tax = BalMultiply(wages, rate);
    return 0;
}
