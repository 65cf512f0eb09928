#pragma once
// The send marks after a first upload that failed. That upload marks the whole year, and an ordinary send may come
// before it is repeated. These functions do nothing for any other company, and return false if a read or write fails.
#include "host/hostbase/dates.h"

// Unmarks the transactions that only the first upload is to carry and that the service does not have, before a send of
// direct deposits. That send would ask for old deposits to be paid again or be blocked by their age, and its withdrawal
// would get the ID of a tax payment. Earlier withdrawals would wait forever. Whether a tax payment has arrived is known
// only `afterUpdate`. The caller holds the payroll lock.
bool UnmarkHistoryOfFailedUpload(bool afterUpdate);

// The same for a first upload that stops before it is posted, while the tax service is active. It may never be
// repeated.
bool UnmarkHistoryOfStoppedUpload();

// The same for a first upload whose update has activated the tax service and whose paychecks then never arrived. Call
// this when an update shows that, in the transaction that resets them.
bool UnmarkHistoryOfLostUpload();

// With direct deposit alone, only whole paychecks are uploaded with payroll items. Otherwise those that an application
// for the tax service has marked would wait for ever once it has ended. They lose their IDs too, since the provider's
// start of the tax service marks only items without one.
bool UnmarkUnusedPayrollItems();

// Whether the service may have a first upload whose response was lost. Call it before the activation of the tax service
// is stored. The caller must check a ReadWatch.
bool FirstUploadMayHaveArrived();

// Call this before the activation of the tax service from an update is stored: until then, edits are not marked for
// that service, and the functions above recognize a failed upload. If the service may have received the upload, this
// marks what was entered since, as a repetition would. If not, it unmarks the history. So reset the paychecks that
// never arrived first.
bool SettleFailedUploadBeforeActivation();

// For a company that uploads its payroll in the background, when its tax service begins: of the checks that the next
// upload was to carry, the service pays the taxes of the later ones. The earlier ones are unmarked, unless the service
// has them already, or a send would ask for them to be paid again as late payroll.
bool HandChecksToTaxService(DateType32 start);
