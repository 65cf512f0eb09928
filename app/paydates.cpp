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

namespace {

DateType32 BusinessDayFrom(DateType32 day) {
    while (!DateIsBusinessDay(day)) day = IncDate(day);
    return day;
}

}

DateType32 SoonestPayDate() {
    return BusinessDayFrom(DateAdd(GetSystemDate(), 7));
}

DateType32 NextPayDate() {
    return std::max(BusinessDayFrom(DateAdd(NewestPayDate(), 14)), SoonestPayDate());
}
