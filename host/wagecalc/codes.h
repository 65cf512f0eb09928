#pragma once
// What the payroll core's numbers and secrets read like in texts.
#include "host/corekit/tstring.h"

#include <cstdint>

#pragma GCC visibility push(default)

Util::TString FilingStatusName(std::int32_t status); // "" for an unknown one
Util::TString PayPeriodName(std::int32_t periods);   // of periods a year
Util::TString AccrualTypeName(std::int32_t type);
// Every letter and digit but the last four becomes an X.
Util::TString Masked(Util::TextView number);

#pragma GCC visibility pop
