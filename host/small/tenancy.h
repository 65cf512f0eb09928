#pragma once
// The realm library, loaded by name. It reports whether the company's realm is healthy.
#include <cstdint>

#pragma GCC visibility push(default)

// Adds the library to the LibraryTable. A `legacyRealm` of 0 means healthy.
void RegisterTenancy(std::uint8_t legacyRealm = 0);

#pragma GCC visibility pop
