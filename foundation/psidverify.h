#pragma once
// Verifies service IDs and repairs them on request. Findings go to ProblemCheckpoint; true = there is a problem.
#include "host/hostbase/enums.h"

#include <cstdint>

bool PSVerifyLocalNextWendraIDs(bool fix);
bool PSVerifyEdListItemWendraIDs(VxEnumerations::EdListTypeType list, bool fix); // 12 employees, 18 payroll items
bool PSVerifyFixEmployee(std::int32_t record, bool renumber);                    // true = the employee was updated
