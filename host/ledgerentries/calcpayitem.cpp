#include "host/ledgerentries/calcpayitem.h"

#include "host/wageassets/resources.h"
#include "resources/texts/payrollitems.h"

namespace {
constexpr std::int32_t cashTips = 41; // detail type
}

void CCalcPayItem::SetPayItem(const CCPayItem& item) { CCPayItem::operator=(item); }

void CCalcPayItem::SetRate(BalType newRate, ChangeCallback*) {
    rate = newRate;
    if (GetPayItemType() == SalaryItem) amount = newRate;
}

void CCalcPayItem::SetMemos() {
    if (IsDirDep()) memo = ResourceText(text::DirectDepositMemo);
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
