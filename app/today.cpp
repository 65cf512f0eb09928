#include "app/today.h"

#include "app/commands.h"
#include "host/hostbase/clocktime.h"
#include "host/windows/clock.h"

#include <cstdlib>

void SetTodayFromEnvironment() {
    constexpr std::int32_t startHour = 9;
    constexpr DateType32 firstDay(1, 1, 1980), lastDay(12, 31, 2099); // time stamps in the company file have 32 bits
    const char* const value = std::getenv("PAYROLL_TODAY");
    if (!value || *value == '\0') return;
    const DateType32 day = StringToDate(value);
    if (!DateInRange(day, firstDay, lastDay) || !SetSystemTime(ToSystemTime(DateToDateAndTime(day, startHour, 0, 0)))) {
        throw UsageError("PAYROLL_TODAY must be a day of the years 1980 to 2099, written as YYYY-MM-DD.");
    }
}
