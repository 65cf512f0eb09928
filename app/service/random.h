#pragma once
// Random digits for what others must not guess: PINs, user IDs, keys and tickets.
#include "host/windows/crypto.h"

inline std::string RandomDigits(std::uint32_t count) {
    std::string digits = RandomBytes(count);
    for (char& digit : digits) digit = static_cast<char>('0' + static_cast<unsigned char>(digit) % 10);
    return digits;
}
