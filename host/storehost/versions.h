#pragma once
// The version of the program that a company file was last updated by.
#include <cstdint>

#pragma GCC visibility push(default)

// The major version of the open file; a file that doesn't name one counts as current.
std::int32_t StoredMajorVersion();

#pragma GCC visibility pop
