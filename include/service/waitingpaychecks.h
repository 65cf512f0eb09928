#pragma once
// Paychecks that wait to be sent.
#include "api.h"

#include <cstdint>
#include <set>

PAYROLL_API bool ExistPaychecksToSend();
PAYROLL_API void EmployeesThatHavePaychecksToSend(std::set<std::int32_t>& employees); // adds record numbers
PAYROLL_API bool ExistPendingPaychecks();
PAYROLL_API bool PromptPendingPaychecks(); // returns true if the user chose to update
