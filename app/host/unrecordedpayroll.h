#pragma once
// Keeps people from being paid twice after a company has restored a backup. An update only reports paychecks that were
// sent without the tax service and that the company file lacks, and only once. So the newest dates of such paychecks
// are stored in the file, and the next payroll continues from them.
#include "host/hostbase/dates.h"

class CPayrollUpdateResponseSummary;

namespace host {

// The newest dates of these paychecks, voids aside; zero when there are none.
struct UnrecordedPayroll {
    DateType32 payDate;
    DateType32 periodEnd;
};

UnrecordedPayroll ReadUnrecordedPayroll(); // throws std::runtime_error if the company file cannot be read

// An update raises the sync token before its paychecks can be read here. So call the first function before each
// exchange, and the second one with the update's response. If the process ends between the two, or either returns
// false because the company file cannot be read or written, the next exchange gets the same paychecks again.
// `lacksPayroll` = whether the service has such paychecks, or has voided one that is not void in the company file.
bool PrepareForUnrecordedPayroll();
bool StoreUnrecordedPayroll(const CPayrollUpdateResponseSummary& update, bool& lacksPayroll);

} // namespace host
