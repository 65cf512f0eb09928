#pragma once
// Creates and updates the special payroll items that every company has.
#include <cstdint>

#pragma GCC visibility push(default)

// Afterwards special item 13, or all special items, exist; existing ones stay.
void SetStartupDDItem();
void SetStartupPayItem(std::int32_t = 0);
void RewriteFUTA(std::int16_t credit); // the credit flag of the federal unemployment item

#pragma GCC visibility pop
