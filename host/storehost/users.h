#pragma once
// The users of the open company file.
#include <cstdint>

#pragma GCC visibility push(default)

// Returns how many processes have the company file open, this one included; 0 when no file is open.
std::int32_t CountUsers();

#pragma GCC visibility pop
