#pragma once
// Messages that are shown once for each company. The company file records which were shown.
#include <cstdint>

#pragma GCC visibility push(default)

bool OneTimeMessageAsked(std::int32_t id, const void* = nullptr);
void SetOneTimeMessageAsked(std::int32_t id);
// Shows the message and marks it as asked. Returns the number of the chosen answer.
std::int32_t OneTimeMessage(const void*, std::int32_t id, const void* = nullptr, const void* = nullptr,
                            const void* = nullptr);

#pragma GCC visibility pop
