#pragma once
// Paychecks that still wait although it is too late for their date: the bank and the tax office need a few days.
#include "app/host/edits.h"
#include "host/hostbase/dates.h"

#include <cstdint>
#include <map>
#include <string>
#include <vector>

namespace host {

// Record numbers by pay date.
using Payrolls = std::map<DateType32, std::vector<std::uint32_t>>;

Payrolls LateNeverSent();
Payrolls LateUnanswered(); // sent without a response; they may be paid, so they are never recreated

struct Renewal {
    EditResult result;          // on failure nothing has changed
    DateType32 date;            // of the new paychecks
    std::string printedChecks;  // the numbers of the replaced checks that had been printed, such as "1016, 1017"
    std::string formerDeposits; // the employees who get a check, since direct deposit has ended, such as "Ann, Bob"
    Payrolls deletedVoids;      // they had never been sent, and would have barred the new paychecks
};

// Recreates the payrolls for a date that can still be met. Paychecks may not simply be moved, since the new date can be
// in another quarter.
Renewal RenewPayrolls(const Payrolls& late);

} // namespace host
