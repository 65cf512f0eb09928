#include "app/host/unfinishedstep.h"

#include "app/host/failures.h"
#include "host/hostbase/dates.h"
#include "host/storedsettings/dbpreferences.h"
#include "host/storehost/failedreads.h"

#include <cstdlib>
#include <sstream>
#include <string>

namespace host {

std::int64_t BeforeUnfinishedStep(const char* step, std::int64_t now) {
    constexpr std::int32_t daysToRepeat = 5; // over a long weekend, but less than the week between two payments
    const ReadWatch reads;
    std::string text; // stays empty if it was never written
    DBPreferences::GetCompanyDBPreference(step, text);
    if (reads.Failed()) throw ReadFailure("The last payments");
    std::istringstream fields(text);
    std::string day;
    std::int64_t before = 0;
    if (!(fields >> day >> before)) return now;
    return std::abs(DateMinusDate(GetSystemDate(), StringToDate(day))) <= daysToRepeat ? before : now;
}

bool NoteUnfinishedStep(const char* step, std::int64_t before) {
    const std::string today = DateToString(GetSystemDate(), FourDigitYear).str();
    return DBPreferences::SetCompanyDBPreference(step, today + " " + std::to_string(before)).Succeeded();
}

void NoteFinishedStep(const char* step) { DBPreferences::SetCompanyDBPreference(step, ""); }

} // namespace host
