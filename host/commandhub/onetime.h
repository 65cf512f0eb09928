#pragma once
// Messages that a company is asked once. Whether it was asked is kept in the company file.
#include <cstdint>

#pragma GCC visibility push(default)

bool OneTimeMessageAsked(std::int32_t id, const void* = nullptr);
void SetOneTimeMessageAsked(std::int32_t id);
// Shows it and marks it as asked; 1 = the user wants help.
std::int32_t OneTimeMessage(const void*, std::int32_t id, const void* = nullptr, const void* = nullptr,
                            const void* = nullptr);

#pragma GCC visibility pop
