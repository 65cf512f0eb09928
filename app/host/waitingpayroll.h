#pragma once
// How the open company sends its payroll, and what a send leaves behind. The queries throw std::runtime_error if the
// paychecks cannot be read.
#include "host/hostbase/dates.h"

#include <cstdint>

namespace host {

// Whether the company has a service that takes its payroll.
bool CanSend();
// Whether that includes new direct deposits. Otherwise they wait until direct deposit is active again.
bool SendsDeposits();
// Whether it has no service that the Send Center could send to, and uploads in batches instead.
bool UploadsInBackground();
// Whether the service takes nothing from it but usage data.
bool OnlyReportsUsage();
// With direct deposit alone, the Send Center does not take a payroll that consists of checks.
bool OnlyUsageDataWaits();

// Whether the service's changes are needed before a send: only an update reveals whether the service has paid a late
// payroll, or the period of the next one.
bool NeedsUpdateFirst(bool newPayrollFollows);

// Finds out whether an update has added paychecks that the company file lacked, as happens with a restored backup. See
// also SendReport::lacksPayroll.
class MissingPayrollWatch {
public:
    MissingPayrollWatch(); // before the update
    bool ServiceHadMore() const;

private:
    std::int32_t m_paychecks;
};

// Whether direct deposits wait that were sent without a response and that the service pays, if it has them.
bool ServiceMayHavePaid();

// The number of paychecks of that date if none of them has a service ID, else 0.
std::int32_t UnmarkedPaychecks(DateType32 date);
// Whether paychecks or voids wait that are dated before PSGetLastValidServiceDate. No send takes them.
bool TooOldPaychecksWait();
// Whether voids wait of paychecks that were sent for the service to pay.
bool VoidsOfSentPaychecksWait();
// The number of paychecks that the background upload has still to take.
std::int32_t PaychecksNotUploaded();

} // namespace host
