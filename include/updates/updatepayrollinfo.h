#pragma once
// Getting payroll updates.
#include "host/hostbase/dates.h"
#include "service/servicelevel.h"

#include <cstdint>

// Returns whether the updates were fetched.
inline std::uint8_t UpdatePayrollInfo(std::uint8_t /*install*/, std::uint8_t /*force*/, std::uint8_t,
                                      ServiceList* /*services*/, std::uint8_t /*fromInstaller*/) {
    return false;
}

// Records that the company is up to date.
inline bool SetPayrollUpdateDate(const DateType32& /*date*/) { return true; }
