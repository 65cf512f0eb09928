#pragma once
// Asks the user to confirm payments that are too late for the bank. A negative result means not confirmed.
#include "host/hostbase/dates.h"
#include "host/windows/results.h"

#include <cstdint>

inline std::int32_t WarnAboutLatePayroll(std::uint8_t /*taxes*/, std::uint8_t /*directDeposit*/,
                                         const DateType32* /*date*/) {
    return E_FAIL;
}
// The entry is that of text::LateVendorPayment or text::LateVendorDeposit.
inline std::int32_t WarnAboutLateVendorPayment(const DateType32* /*date*/, std::int32_t /*entry*/) { return E_FAIL; }
