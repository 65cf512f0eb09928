#pragma once
// Dates and amounts as the steps print them.
#include "host/hostbase/dates.h"
#include "host/hostbase/money.h"

#include <cstdint>
#include <string>

inline std::string DayText(DateType32 date) { return DateToString(date, FourDigitYear).str(); } // "" for the zero date
inline std::string MoneyText(std::int64_t cents) { return Money2Str(BalFromCents(cents)).str(); }
