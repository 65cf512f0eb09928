#pragma once
// Amounts and rates as texts.
#include "host/corekit/baltype.h"
#include "host/corekit/tstring.h"

#include <cstdint>

#pragma GCC visibility push(default)

// This flag selects the format for data and rate fields: no thousands separators and no "%".
inline constexpr std::uint32_t MoneyAsData = 0x10000;

// "-1,234.56"; quantities with two to five decimals, as many as they need; percentages with "%". An amount that has
// no value or is not valid gives "".
Util::TString Money2Str(const BalType& amount, std::uint32_t flags = 0);

// Writes as many decimals as needed, from two to five. `format` is ignored.
void Float2String(float value, char* out, std::int32_t format);

#pragma GCC visibility pop
