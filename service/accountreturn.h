#pragma once
// What the company file knows of its account at the payroll service: the service IDs and send marks of its records.
// Leaving the service clears them, but keeps a copy aside, which a return to the same account puts back. After that the
// company goes on as before. But payroll that was never sent stays out, and the tax service brings back what was
// deleted meanwhile.
#include "service/psmark.h"

#include <string>

class ClassicPayrollService;
class TargType;

// Clears the IDs and marks of all records, the sync token and the service's next IDs. `userId` is that of the account.
// Call this in a host transaction, and roll that back if this returns false.
bool LeaveAccount(const std::string& userId, PayrollClearLevel level = ClearEverSent);

// Call this when a service begins or is applied for, and when the account becomes known: in a host transaction, before
// anything is numbered, marked or downloaded. Puts the IDs and marks back if the company has left this account, and
// forgets them if it begins with another one. What was changed meanwhile is marked to be sent. `isAccepted` is false
// for an application, which may still be turned down. Returns false if a record is locked, or could not be read or
// written.
bool ReturnToAccount(const ClassicPayrollService& service, bool isAccepted);
// Call this when an application ends that way, and no service or upload is left: a company that had returned only with
// it leaves again.
bool ReturnIsTurnedDown(const std::string& userId);
// Whether the account has that transaction, which a company that has left it no longer knows. The caller must check a
// ReadWatch.
bool AccountHas(const TargType& line);
// Whether the company has its IDs back only with an application, which may still be turned down. No service is active
// then, but what changes must be marked, or the first update would undo it. The caller must check a ReadWatch.
bool AppliesAgain();
