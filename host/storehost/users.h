#pragma once
// Who else is in the open company file.
#include <cstdint>

#pragma GCC visibility push(default)

// The processes that have the company file open now, this one included; 0 when no file is open.
std::int32_t CountUsers();

#pragma GCC visibility pop
