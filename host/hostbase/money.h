#pragma once
// Amounts and rates as texts.
#include "host/corekit/baltype.h"
#include "host/corekit/tstring.h"

#include <cstdint>

#pragma GCC visibility push(default)

// Flags with this bit ask for the form of data and rate boxes: no thousands separators, never a "%".
inline constexpr std::uint32_t MoneyAsData = 0x10000;

// "-1,234.56"; quantities with two to five decimals, as many as they need; percentages with "%". An amount that has
// no value or is not valid gives "".
Util::TString Money2Str(const BalType& amount, std::uint32_t flags = 0);
void Money2Str(char* out, const BalType& amount, std::uint32_t flags); // at most 31 characters

// Format 3: two decimals at least, five at most, no more than needed.
void Float2String(float value, char* out, std::int32_t format);

#pragma GCC visibility pop
