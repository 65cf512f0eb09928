#pragma once
// Display texts for the payroll core's codes, and masking of confidential numbers.
#include "host/corekit/tstring.h"

#include <cstdint>

#pragma GCC visibility push(default)

Util::TString FilingStatusName(std::int32_t status); // "" for an unknown one
Util::TString PayPeriodName(std::int32_t periods);   // takes a PayFrequency
Util::TString AccrualTypeName(std::int32_t type);
Util::TString DepositAccountKindName(std::int32_t kind);
// Replaces every letter and digit except the last four with an X.
Util::TString Masked(Util::TextView number);

#pragma GCC visibility pop
