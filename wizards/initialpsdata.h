#pragma once
// The first upload after a company has signed up: its employees, payroll items and earlier payroll.
#include "host/hostbase/dates.h"

#include <cstdint>

enum InitialPSDataResultType : std::int32_t { InitialDataNotSent = 0, InitialDataSent = 1 };

inline InitialPSDataResultType SendInitialPSData(bool /*earlySignup*/, bool /*fileThisQuarter*/,
                                                 DateType32 /*initialDate*/) {
    return InitialDataNotSent;
}
