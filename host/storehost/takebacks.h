#pragma once
// For those who keep what they have read or written: it may be gone when a host transaction was taken back.
#include <cstdint>

#pragma GCC visibility push(default)

std::uint64_t TakeBacks(); // grows with each, in this process

#pragma GCC visibility pop
