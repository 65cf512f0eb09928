#pragma once
// Paychecks that still wait although it is too late for their date: the bank and the tax office need a few days.
#include "host/hostbase/dates.h"

#include <cstdint>
#include <map>
#include <vector>

// Record numbers by pay date.
using Payrolls = std::map<DateType32, std::vector<std::uint32_t>>;

Payrolls LateNeverSent();
Payrolls LateUnanswered(); // posted without an answer: the service may have paid them, so they are never written anew

// Writes each of these payrolls anew for a date of its own that can be kept, and says so. Paychecks may not simply be
// moved, since the new date can lie in another quarter. False = nothing was changed; the reason has been shown.
bool RenewPayrolls(const Payrolls& late);
