#pragma once
// Verifies service IDs and repairs them on request. Findings go to ProblemCheckpoint.
#include "host/hostbase/enums.h"

#include <cstdint>

inline constexpr VxEnumerations::EdListTypeType employeeList = 12; // selects the employees of the name list

// These two return true if they find a problem.
bool PSVerifyLocalNextWendraIDs(bool fix);
bool PSVerifyEdListItemWendraIDs(VxEnumerations::EdListTypeType list, bool fix); // employeeList or payItemList

bool PSVerifyFixEmployee(std::int32_t record, bool renumber); // returns true if the employee was updated
