#pragma once
// A new direct deposit can be sent until seven days after its pay date.
#include "host/hostbase/dates.h"

inline DateType32 OldestSendableDepositDate() {
    constexpr std::int32_t daysToSend = 7;
    return DateSub(GetSystemDate(), daysToSend);
}
