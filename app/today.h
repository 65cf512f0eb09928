#pragma once
// The day that the program takes for today.

// When PAYROLL_TODAY (YYYY-MM-DD) is set, starts the clock of this process at 9:00 local time of that day. Throws
// UsageError for a value that is not a date the clock can hold.
void SetTodayFromEnvironment();

// With PAYROLL_TODAY every step begins at the same time of day, and the background upload starts over when the clock
// goes back. This moves the clock on to the open company's last upload, if that was later on the same day.
void ResumeTimeOfDay();
