#pragma once
// The send marks after a first upload that failed. That upload marks the whole year, and an ordinary send may come
// before it is repeated. These functions do nothing for any other company, apart from UnmarkHistoryOfStoppedUpload and
// UnmarkPaidPaychecks, whose callers know of the upload. All return false if a read or write fails.
#include "host/hostbase/dates.h"

// Unmarks the transactions that only the first upload is to carry, before a send of direct deposits, unless the service
// may have them from that upload. The send would ask for old deposits to be paid again or be blocked by their age, and
// its withdrawal would get the ID of a tax payment. Earlier withdrawals would wait forever. Whether a tax payment has
// arrived is known only `afterUpdate`. The caller holds the payroll lock.
bool UnmarkHistoryOfFailedUpload(bool afterUpdate);

// The same for a first upload that stops before it is posted, while the tax service is active. It may never be
// repeated. Also for marks that an accepted first upload has left, because its tax service starts next year.
bool UnmarkHistoryOfStoppedUpload();

// The same for one that the service refuses, unless it repeats one that has arrived.
bool UnmarkHistoryOfRefusedUpload();

// The same for a first upload whose update has activated the tax service and whose paychecks then never arrived. Call
// this when an update shows that, in the transaction that resets them.
bool UnmarkHistoryOfLostUpload();

// Unmarks only the paychecks that the service has paid, after a first upload without a reply whose update has activated
// the tax service. Sent again, they would have taxes withdrawn that are the company's.
bool UnmarkPaidPaychecks();

// For a first upload that was not accepted while the tax service is active: the one of these three that applies.
bool UnmarkAfterFailedUpload();

// With direct deposit alone, only whole paychecks are uploaded with payroll items. Otherwise those that an application
// for the tax service has marked would wait for ever once it has ended. They lose their IDs too, since the provider's
// start of the tax service marks only items without one.
bool UnmarkUnusedPayrollItems();

// Whether a first upload may have failed and not been repeated yet, so that its marks are left. The caller must check a
// ReadWatch.
bool MarksMayBeOfFirstUpload();

// Call this before the activation of the tax service from an update is stored: until then, edits are not marked for
// that service, and the functions above recognize a failed upload. If the service may have received the upload, this
// marks what was entered since, as a repetition would. If not, it unmarks the history. So reset the paychecks that
// never arrived first. The flag for full modifications stays, so that the first upload can be repeated.
bool SettleFailedUploadBeforeActivation();

// For a company that uploads its payroll in the background, when its tax service begins: of the checks that the next
// upload was to carry, the service pays the taxes of the later ones. The earlier ones are unmarked, unless the service
// has them already, or a send would ask for them to be paid again as late payroll.
bool HandChecksToTaxService(DateType32 start);
