#pragma once
// Creates and updates the special payroll items that every company has.
#include <cstdint>

#pragma GCC visibility push(default)

// Create the direct-deposit item, or all special items. Existing items are left unchanged. On failure they return false
// and create nothing.
bool SetStartupDDItem();
bool SetStartupPayItem(std::int32_t = 0);
bool RewriteFUTA(std::int16_t credit); // sets the credit flag of the federal unemployment item; false on failure

#pragma GCC visibility pop
