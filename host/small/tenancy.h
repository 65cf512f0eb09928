#pragma once
// The realm library, loaded by name: tells whether the company's realm is healthy.
#include <cstdint>

#pragma GCC visibility push(default)

// Puts the library into the table of run-time libraries. 0 = healthy.
void RegisterTenancy(std::uint8_t legacyRealm = 0);

#pragma GCC visibility pop
