#pragma once
// Paychecks that still wait although it is too late for their date: the bank and the tax office need a few days.
#include "host/hostbase/dates.h"

#include <cstdint>
#include <map>
#include <vector>

// Record numbers by pay date.
using Payrolls = std::map<DateType32, std::vector<std::uint32_t>>;

Payrolls LateNeverSent();
Payrolls LateUnanswered(); // sent without a response; they may be paid, so they are never recreated

// Recreates the payrolls for a date that can still be met, and prints that. Paychecks may not simply be moved,
// since the new date can be in another quarter. On failure, prints the reason, changes nothing and returns false.
bool RenewPayrolls(const Payrolls& late);
