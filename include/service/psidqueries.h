#pragma once
// Queries about service IDs: which transaction has an ID, and what the service already knows.
#include "api.h"
#include "host/journalengine/views.h"

#include <cstdint>
#include <vector>

inline constexpr std::int16_t INITIAL_ID_VALUE = 1;

class CCPayItem;
class CPayrollEmployee;
class OEString;
class TargType;
class TransTag;

// --- these find the main line of the transaction with an ID; 0 if there is none
std::uint32_t PayCheckTargFromID(std::uint32_t id, TViewType* view = nullptr);
std::uint32_t PayrollTxTargFromID(std::uint32_t id, TViewType* view = nullptr);
void PayCheckTargsFromID(std::vector<std::uint32_t>& lines, std::uint32_t id);
void PayrollTxTargsFromID(std::vector<std::uint32_t>& lines, std::uint32_t id);
// Looks up many IDs in one query. The result is sorted by ID.
struct LineOfID {
    std::uint32_t id = 0;
    std::uint32_t line = 0;
};
std::vector<LineOfID> TargsFromIDs(bool paychecks, const std::vector<std::uint32_t>& ids);
// Reads the main line of the transaction with that list ID, such as "12-345", whatever its service ID is.
bool ReadTransWithListID(const OEString& listId, TargType& line);

// --- what the service knows
PAYROLL_API bool WendraIDEverAcked(TViewType view, std::uint32_t id);
bool WendraEverAcked(TViewType view, std::uint32_t id, std::uint8_t everSent); // for the values of a query row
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

// --- the running exchange
PAYROLL_API bool PayrollServiceDownloadingData(); // changes made by a download need no send marks
bool PayrollServiceInDisasterRecovery();
