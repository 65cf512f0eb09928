#pragma once
// The application's internet connection. None is kept open here, so disconnecting is only counted.
#include <cstdint>

#pragma GCC visibility push(default)

void ICDisconnect(std::int32_t);
std::int32_t Disconnects(); // so far

#pragma GCC visibility pop
