#pragma once
// The day that the program takes for today.

// When PAYROLL_TODAY (YYYY-MM-DD) is set, starts the clock of this process on that day between 9:00 and 9:30 local
// time. Throws UsageError for a value that is not a date the clock can hold.
void SetTodayFromEnvironment();

// With PAYROLL_TODAY a step can begin earlier in the day than the last one, and the background upload starts over when
// the clock goes back. This moves the clock on to the open company's last upload, if that was later on the same day.
void ResumeTimeOfDay();
