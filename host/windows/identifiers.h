#pragma once
// Random identifiers, all from one generator.
#include "host/windows/results.h"

#include <array>
#include <cstdint>
#include <string>

#pragma GCC visibility push(default)

struct Guid {
    std::array<std::uint8_t, 16> bytes{};
    bool operator==(const Guid&) const = default;
};

std::string NewUuidText(); // 36 characters, lower case, no braces
HRESULT CoCreateGuid(Guid& out);
std::string StringFromGUID2(const Guid& guid); // with braces, upper case

void RefuseGuids(bool refuse); // for tests: CoCreateGuid fails

#pragma GCC visibility pop
