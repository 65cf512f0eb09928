#pragma once
// The support agent's access lock: computes the response to a challenge.
#include <cstdint>

// Uses the three numbers in the section "AccessLock" of the data settings file. If one is missing or invalid, the
// result is too long to be typed in, so the lock stays closed.
std::uint32_t PSComputeAccessResponse(std::uint32_t challenge);
