#include "host/dialogkit/accountfilter.h"

#include "host/companysettings/prefs.h"
#include "host/dialogkit/openform.h"
#include "host/ledgerentries/account.h"

bool HomeOrForeignCurrencyAccountFilter::operator()(const CAccnt& account) const {
    return !account.IsForeignCurrency() || !IsHomeCurrencyUSD();
}

void FOEditRemoveFilter(FormObjTag* field, std::int32_t, std::int32_t, std::int32_t) {
    if (field) field->addedFilter = nullptr;
}

void FOEditAddFilter(FormObjTag* field, HomeOrForeignCurrencyAccountFilter filter) {
    if (!field) return;
    field->addedFilter = [filter](const CAbstractEdListElement& record) {
        const auto* const account = dynamic_cast<const CAccnt*>(&record);
        return !account || filter(*account);
    };
}
