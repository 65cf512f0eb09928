#include "wizards/payiteminfo.h"

#include "host/ledgerentries/taxability.h"
#include "host/wagecalc/employee.h"

namespace {

enum SubstituteLaw : std::int32_t {
    OtherLocalTaxTrackedAsOther = 887,
    OtherLocalTaxOfCompany = 888,
    OtherLocalTaxNotTracked = 889,
    FirstWithoutLaw = 900, // plus the item's type
};

std::int32_t LawIdOf(const CCPayItem& item) {
    const std::int16_t law = item.GetTaxLaw();
    const std::int16_t tracking = item.GetW2Tracking();
    if (law == otherLocalTax && tracking == otherTaxCompanyTracking) return OtherLocalTaxOfCompany;
    if (law == otherLocalTax && tracking == otherTracking) return OtherLocalTaxTrackedAsOther;
    if (law == otherLocalTax && tracking == noTracking) return OtherLocalTaxNotTracked;
    if (law == 0 && tracking == otherTracking) return FirstWithoutLaw + item.GetPayItemType();
    return law;
}

} // namespace

PayrollItemInfo::PayrollItemInfo(std::int32_t record)
    : CCPayItem(record, 1),
      m_wageItem(GetW2Tracking() == wagesTracking),
      m_stateOrLocalTax(IsTax() && GetPayItemType() != FederalTaxItem),
      m_employeePaidTax(IsTax() && GetIsEmployeeRec() != 0),
      m_lawId(LawIdOf(*this)) {
    if (!m_stateOrLocalTax) return;
    m_state = CCPayItem::GetState() != 0 ? CCPayItem::GetState() : GetLocalityState(GetLocality());
}

Util::TString PayrollItemInfo::GetPrintOnW2As(const CPayrollEmployee& employee) const {
    char locality[132] = {};
    employee.GetLocalityName(*this, locality);
    if (locality[0] != '\0') return locality;
    switch (GetW2Tracking()) {
    case otherTracking:
    case localTaxTracking:
    case otherTaxTracking:
    case otherTaxCompanyTracking: return GetName();
    default: return {};
    }
}

BalType PayrollItemInfo::GetTaxRateAsOfDate(DateType32 date) const {
    const auto [entry, isNew] = m_rates.try_emplace(date.AsTaxDate());
    if (isNew) entry->second = GetTaxRate(date);
    return entry->second;
}
