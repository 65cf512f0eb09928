#pragma once
// For support: writes the open company's payroll service state to the log, as trace lines that begin with
// "MORRO_TRACE: ". The token, the service key, the delivery key and the card number are masked.
#include "api.h"

// Counters, accounts, employees, payroll items, the logs of voids and deletions, and the service record.
PAYROLL_API void DumpPayrollSubscription();
// The service IDs of employees and recent paychecks, under this title.
PAYROLL_API void DumpOnlinePayrollData(const char* title);
