#pragma once
// The numbers by which the payroll service knows the company's employees, payroll items and payroll transactions. The
// company file hands them out from counters of its own; 0 = the record has none yet. What lies below the service's
// next ID is known there.
#include "api.h"
#include "host/hostbase/enums.h"
#include "host/journalengine/views.h"

#include <cstdint>
#include <vector>

class CCPayItem;
class CPayrollEmployee;
class TargType;
class TransTag;

inline constexpr std::int16_t INITIAL_ID_VALUE = 1;

// --- giving IDs
// These walk a whole list and mark to send what they number. While the next ID is the first one, every record gets a
// new number. `clearAll` takes IDs and marks away. False = some record could not be changed or got no ID.
bool EmployeeAssignPSIDs(bool clearAll, bool markByState); // by state: also numbered ones, as the status file says
bool PayrollItemAssignPSIDs(bool clearAll, bool remarkNumbered);
// Only what has changed since that time stamp, or has no ID; the number of records that were marked.
std::int32_t ModifiedEmployeeAssignPSIDs(std::uint32_t modifiedAfter);
std::int32_t ModifiedPayrollItemAssignPSIDs(std::uint32_t modifiedAfter);
bool ShouldAssignEmployeePSIDs();

// --- counters; false = nothing was stored
bool SetDefaultServerIDs(bool forceInit); // those that are 0, or all, to the first ID
bool ResetServerNextIDs();                // the service knows nothing any more
bool ResetTokenAndServerNextIDs();

// --- verification; findings go to ProblemCheckpoint, true = there is a problem
bool PSVerifyLocalNextWendraIDs(bool fix);
bool PSVerifyEdListItemWendraIDs(VxEnumerations::EdListTypeType list, bool fix); // 12 employees, 18 payroll items
bool PSVerifyFixEmployee(std::int32_t record, bool renumber);                    // true = the employee was updated

// --- the file that all copies of a company share: a copy that was not kept up to date notices it there
std::int32_t PSReadSharedInfo(std::int16_t item, const char* key, char* out, std::int32_t size); // characters read
bool PSWriteSharedInfo(std::int16_t item, const char* key, const char* value);
void PSWriteLocalNextIDs();
PAYROLL_API bool IsPSTokenOutOfSynch();
PAYROLL_API void PSWarnOutOfSyncToken();

// --- the transaction's own line with that ID; 0 = none
std::uint32_t PayCheckTargFromID(std::uint32_t id, TViewType* view = nullptr);
std::uint32_t PayrollTxTargFromID(std::uint32_t id, TViewType* view = nullptr);
void PayCheckTargsFromID(std::vector<std::uint32_t>& lines, std::uint32_t id);
void PayrollTxTargsFromID(std::vector<std::uint32_t>& lines, std::uint32_t id);
// The same for many IDs in one question, sorted by ID.
struct LineOfID {
    std::uint32_t id = 0;
    std::uint32_t line = 0;
};
std::vector<LineOfID> TargsFromIDs(bool paychecks, const std::vector<std::uint32_t>& ids);

// --- what the service knows
// Values of a transaction's ever-sent mark.
enum : std::uint8_t {
    NeverSent = 0,
    EverSent = 1,
    // A paycheck from its first post until the service has answered. The service may have it, so edits treat it as
    // sent. It may not, whatever its next ID says, so it goes as new again: a modification would never be paid.
    SentUnanswered = 2,
};
PAYROLL_API bool WendraIDEverAcked(TViewType view, std::uint32_t id);
bool WendraEverAcked(TViewType view, std::uint32_t id, std::uint8_t everSent); // of a row of a query
PAYROLL_API bool WendraTargEverAcked(TargType* line);
PAYROLL_API bool WendraTargEverSent(TargType* line);
PAYROLL_API bool WendraEmployeeIsNew(CPayrollEmployee& employee);
PAYROLL_API bool WendraPayrollItemIsNew(CCPayItem& item);
// What must be zero, besides the amounts, for a transaction to count as void; bits that can be combined.
enum VoidTest : std::int32_t {
    VoidAmountsOnly = 0,
    VoidWageBases = 1,
    VoidTaxableIncome = 2,
    VoidTips = 4,
    VoidEverything = VoidWageBases | VoidTaxableIncome | VoidTips,
};
PAYROLL_API bool WendraIsVoid(const TransTag* transaction, std::int32_t flags);
std::int32_t PSGetTxKind(TViewType view); // a PSTXNTYPE

// --- the exchange that is under way
PAYROLL_API bool PayrollServiceDownloadingData(); // what it changes needs no marks
bool PayrollServiceInDisasterRecovery();

// --- developers' switches
bool PSDebugFlag(const char* key, bool whenAbsent); // counts in test mode only
bool DebugIgnoreServerIDs();
void PSSetDebugUserID(); // a user ID for a service record without one, in test mode
