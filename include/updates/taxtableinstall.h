#pragma once
// Installing the tax table that an update has delivered, and checking it against the date of a paycheck.
#include "api.h"
#include "host/dialogkit/messages.h"
#include "host/hostbase/dates.h"

PAYROLL_API bool InstallTaxTable(bool silent); // shows no result
PAYROLL_API bool IsNewTaxTableNeeded();        // always false; ValidatePaycheckDate checks the table

// Clears `usable` if the tax table must not be used for a paycheck of this date: with the tax service when the table
// does not cover the date, and with `strict` when the date is before the table's first day. With `show` it warns; of
// a usable table only once for the same date. Always returns true.
PAYROLL_API bool ValidatePaycheckDate(bool& usable, bool show, DateType32 date, MessageReturnTag& answer, bool strict);
