#pragma once
// Paychecks that wait to be sent.
#include "api.h"

#include <cstdint>
#include <set>

class DQEWrapper;

PAYROLL_API bool ExistPaychecksToSend();
// Restricts a query for lines of paychecks to the direct deposits that wait and that the service is to pay. A first
// upload that has failed leaves others waiting, which were paid before the service.
PAYROLL_API void SelectDepositsToPay(DQEWrapper& lines);
PAYROLL_API void EmployeesThatHavePaychecksToSend(std::set<std::int32_t>& employees); // adds record numbers
PAYROLL_API bool ExistPendingPaychecks();
PAYROLL_API bool PromptPendingPaychecks(); // returns true if the user chose to update
