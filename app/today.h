#pragma once
// The day that the program takes for today.

// When PAYROLL_TODAY (YYYY-MM-DD) is set, starts the clock of this process at 9:00 local time of that day. Throws
// UsageError for a value that is not a date the clock can hold.
void SetTodayFromEnvironment();
