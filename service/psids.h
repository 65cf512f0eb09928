#pragma once
// Service IDs: the numbers by which the payroll service knows the company's employees, payroll items and payroll
// transactions. They come from counters in the company file; 0 means that a record has none yet. The service knows all
// IDs below its own next ID.

#include "service/psidqueries.h"

#include <cstdint>

// --- assigning IDs
// These go through a whole list and mark each record that gets an ID for sending. While the counter is at its initial
// value, every record gets a new ID. `clearAll` removes IDs and marks. With `markByState`, the status file decides
// which employees are marked, including those that already have an ID. Both return false on a failure. A record that
// another user has open is skipped, which is a failure only if it keeps an outdated ID.
bool EmployeeAssignPSIDs(bool clearAll, bool markByState);
bool PayrollItemAssignPSIDs(bool clearAll, bool remarkNumbered);
// These mark only records that changed after the time stamp or have no ID, and return how many they marked.
std::int32_t ModifiedEmployeeAssignPSIDs(std::uint32_t modifiedAfter);
std::int32_t ModifiedPayrollItemAssignPSIDs(std::uint32_t modifiedAfter);
// To be added to the time of the last send. Every write advances a record's time stamp by at least a second, so marking
// and confirming a record can take its stamp past the end of a quick send. Without this margin every send would repeat
// the records of the one before.
inline constexpr std::uint32_t ownWritesSeconds = 5;
bool ShouldAssignEmployeePSIDs();

// --- counters; these return false if nothing was stored
bool SetDefaultServerIDs(bool forceInit); // resets the counters that are 0, or all of them with `forceInit`
bool ResetServerNextIDs();                // afterwards no ID counts as known to the service
bool ResetTokenAndServerNextIDs();
