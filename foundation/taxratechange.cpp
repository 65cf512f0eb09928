#include "foundation/taxratechange.h"

#include <algorithm>
#include <utility>

void ChangeTaxRate(CPayItem& item, BalType rate, DateType32 start) {
    const DateType32 lastDay = DateSub(start, 1);
    PayItemRecord& fields = item.EditFields();
    auto& former = fields.formerRates; // in the order of their dates
    const auto next = std::ranges::find_if(former, [&](const RateChangeTag& one) { return one.date > lastDay; });
    const bool changesOnThatDay = next != former.begin() && std::prev(next)->date == lastDay;
    const BalType before = std::exchange(next == former.end() ? fields.defaultAmount : next->rate, rate);
    if (!changesOnThatDay && before.HasValue() && before != rate) former.insert(next, {before, lastDay});
    if (former.size() > mostFormerRates) former.erase(former.begin(), former.end() - mostFormerRates);
}

void SetQuarterlyTaxRates(CPayItem& item, const BalType (&rates)[4], DateType32 today) {
    item.SetQuarterlyTaxRates(today.GetYear(), rates);
    std::int32_t quarter = DateToQuarter(BeginningOfYear(today));
    for (const BalType& rate : rates) {
        if (quarter > DateToQuarter(today)) return;
        if (rate.HasValue()) ChangeTaxRate(item, rate, QuarterToDate(quarter, FirstDayOfPeriod));
        ++quarter;
    }
}

DateType32 StartOfCurrentRate(const CPayItem& item) {
    DateType32 start;
    for (const RateChangeTag& former : item.Fields().formerRates) start = std::max(start, IncDate(former.date));
    return start;
}
