#pragma once
// Random numbers for what others must not guess: user IDs, keys and tickets.
#include <openssl/rand.h>

#include <cstddef>
#include <cstdint>
#include <stdexcept>
#include <string>

inline std::string RandomDigits(std::size_t count) {
    std::string digits;
    while (digits.size() < count) {
        std::uint32_t number = 0;
        if (RAND_bytes(reinterpret_cast<unsigned char*>(&number), sizeof number) != 1)
            throw std::runtime_error("The system supplied no random numbers. Try again.");
        digits += static_cast<char>('0' + number % 10);
    }
    return digits;
}
