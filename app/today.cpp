#include "app/today.h"

#include "app/commands.h"
#include "host/hostbase/clocktime.h"
#include "host/storedsettings/dbpreferences.h"
#include "host/windows/clock.h"

#include <cstdlib>

namespace {

const char* Today() {
    const char* const value = std::getenv("PAYROLL_TODAY");
    return value && *value != '\0' ? value : nullptr;
}

} // namespace

void SetTodayFromEnvironment() {
    constexpr std::int32_t startHour = 9, halfHour = 1800;
    constexpr DateType32 firstDay(1, 1, 1980), lastDay(12, 31, 2099); // time stamps in the company file have 32 bits
    if (!Today()) return;
    const DateType32 day = StringToDate(Today());
    // Unique IDs contain the second in which a record was created. If every step began in the same one, two copies of a
    // company file would give different paychecks the same ID.
    const auto second = GetVXSystemTime() % halfHour;
    if (!DateInRange(day, firstDay, lastDay) ||
        !SetSystemTime(ToSystemTime(DateToDateAndTime(day, startHour, 0, 0) + second))) {
        throw UsageError("PAYROLL_TODAY must be a day of the years 1980 to 2099, written as YYYY-MM-DD.");
    }
}

void ResumeTimeOfDay() {
    std::string text;
    if (!Today() || !DBPreferences::GetCompanyDBPreference("NON_DD_LAST_MARKED_TIMESTAMP", text).Succeeded()) return;
    const std::uint32_t last = SystemTimeAndTimeTConverter::timestamp(text);
    if (last > GetVXSystemTime() && DateAndTimeToDate(last) == GetSystemDate()) SetSystemTime(ToSystemTime(last));
}
