#include "app/paydates.h"

#include "host/hostbase/query.h"

#include <algorithm>

DateType32 NewestPayDate() {
    constexpr std::int32_t paychecks = 253, largest = 4;
    constexpr ColumnId date(paychecks * 65536 + 1784);
    DQEWrapper query;
    query.SetTrans(paychecks);
    query.SetSelect(date, largest);
    return query.DoQuery().Succeeded() && query.First() ? query.GetDateType(0) : DateType32();
}

DateType32 NextPayDate() {
    DateType32 day = std::max(DateAdd(NewestPayDate(), 14), DateAdd(GetSystemDate(), 7));
    while (!DateIsBusinessDay(day)) day = IncDate(day);
    return day;
}
