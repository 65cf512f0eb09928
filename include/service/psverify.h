#pragma once
// Checks of the company's payroll service data, and the forms in which the user chooses the service's accounts.
#include "api.h"
#include "host/corekit/status.h"

class CAccnt;

// Checks the ID counters, the service IDs and the service's bank account, and returns whether it found a problem. The
// findings go to ProblemCheckpoint. With `fix`, repairs the employee counter and the IDs of list records where it can.
// Without the tax service a problem with IDs does not count for the result and sets `onlyReported` instead.
PAYROLL_API bool VerifyPayrollServiceData(bool fix, bool& onlyReported);

// A self-test: runs each query for waiting paychecks, loads what it finds and writes it to the trace log.
PAYROLL_API Util::Status TestRetrievalOfPaychecks();

// Prompts for the account that the payroll service draws from. Returns true if the user chose one.
PAYROLL_API bool PSPromptForLiability(CAccnt* account);
// The same for an account that the company file lacks; `missing` says which one.
PAYROLL_API bool PSPromptForLiabilityWithMissing(CAccnt* account, const char* missing);

// Lets the user change the service's liability account and the account and class of its fees. Returns false only if
// they cannot be read or stored.
PAYROLL_API bool DoPayrollServicesPreferences();

bool IsValidServiceAccount(const CAccnt* account); // true for a bank account
CAccnt WithdrawalAccount(); // the bank account that the service draws from; invalid if the preferences name none
// Stores the user's choice of that account and marks the company information to be sent: the next change of it by the
// service would bring the former account back.
bool StoreWithdrawalAccount(const CAccnt& account);
