#pragma once
// Finds paychecks that wait to be sent although the service can never accept them: those that have neither a service ID
// nor a direct deposit, and those dated before the last date that the service takes. The repair takes them out of the
// send. Findings go to ProblemCheckpoint.
#include "api.h"

// Without `fix`, returns whether there are any. With `fix`, returns true only if the repairs of both kinds failed; the
// findings name each failure.
PAYROLL_API bool VerifyStuckPaychecks(bool fix);
