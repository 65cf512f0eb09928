#pragma once
// The support agent's access lock: the number that answers a challenge.
#include <cstdint>

// By the three numbers of the section "AccessLock" in the data settings file. When one of them is missing the answer is
// one that nobody can type.
std::uint32_t PSComputeAccessResponse(std::uint32_t challenge);
