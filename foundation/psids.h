#pragma once
// The numbers by which the payroll service knows the company's employees, payroll items and payroll transactions. The
// company file hands them out from counters of its own; 0 = the record has none yet. What lies below the service's
// next ID is known there.

#include <cstdint>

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
