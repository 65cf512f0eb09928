#pragma once
// Creates and updates the special payroll items that every company has.
#include <cstdint>

#pragma GCC visibility push(default)

// Create the direct-deposit item, or all special items. Existing items are left unchanged.
void SetStartupDDItem();
void SetStartupPayItem(std::int32_t = 0);
void RewriteFUTA(std::int16_t credit); // sets the credit flag of the federal unemployment item

#pragma GCC visibility pop
