#include "host/hostbase/dates.h"

#include "host/corekit/format.h"
#include "host/windows/clock.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <chrono>
#include <cstdio>
#include <cstring>
#include <ctime>
#include <optional>
#include <string_view>

using namespace std::chrono;

namespace {

year_month_day Calendar(DateType32 date) {
    return year{date.GetYear()} / month{static_cast<unsigned>(date.GetMonth())} /
           day{static_cast<unsigned>(date.GetDay())};
}

DateType32 FromCalendar(const year_month_day& date) {
    return {static_cast<std::int32_t>(static_cast<unsigned>(date.month())),
            static_cast<std::int32_t>(static_cast<unsigned>(date.day())), static_cast<int>(date.year())};
}

std::int32_t MonthDays(std::int32_t inYear, std::int32_t inMonth) {
    const auto last = year{inYear} / month{static_cast<unsigned>(inMonth)} / std::chrono::last;
    return static_cast<std::int32_t>(static_cast<unsigned>(last.day()));
}

// A holiday in a month: a fixed day, or the nth weekday (0 = the last).
struct Holiday {
    std::int32_t month;
    std::int32_t day;
    std::int32_t nth;
    weekday on;
};
constexpr Holiday holidays[] = {
    {1, 1, 0, {}},        // New Year's Day
    {1, 0, 3, Monday},    // Martin Luther King Jr.
    {2, 0, 3, Monday},    // Washington's Birthday
    {5, 0, 0, Monday},    // Memorial Day
    {6, 19, 0, {}},       // Juneteenth
    {7, 4, 0, {}},        // Independence Day
    {9, 0, 1, Monday},    // Labor Day
    {10, 0, 2, Monday},   // Columbus Day
    {11, 11, 0, {}},      // Veterans Day
    {11, 0, 4, Thursday}, // Thanksgiving
    {12, 25, 0, {}},      // Christmas
};

sys_days DayOf(const Holiday& holiday, year inYear) {
    const month inMonth{static_cast<unsigned>(holiday.month)};
    if (holiday.day) {
        const sys_days fixed = inYear / inMonth / day{static_cast<unsigned>(holiday.day)};
        return weekday{fixed} == Sunday ? fixed + days{1} : fixed;
    }
    if (holiday.nth == 0) return inYear / inMonth / holiday.on[last];
    return inYear / inMonth / holiday.on[static_cast<unsigned>(holiday.nth)];
}

} // namespace

void DateType32::Set(std::uint32_t seconds, std::int32_t zone) {
    const std::time_t time = seconds;
    std::tm parts{};
    zone == LocalZone ? localtime_r(&time, &parts) : gmtime_r(&time, &parts);
    Set(parts.tm_mon + 1, parts.tm_mday, parts.tm_year + 1900);
}

bool DateType32::IsValid() const { return GetYear() > 0 && Calendar(*this).ok(); }

DateType32 CreateDate(std::int32_t month, std::int32_t day, std::int32_t year) { return {month, day, year}; }

bool LegalDate(DateType32 date, std::int32_t, std::int32_t) { return date.IsValid(); }

DateType32 GetSystemDate() {
    DateType32 today;
    today.Set(static_cast<std::uint32_t>(Clock::Seconds()), LocalZone);
    return today;
}

DateType32 DateAdd(DateType32 date, std::int32_t count) {
    if (!date.IsValid()) return date;
    return FromCalendar(sys_days{Calendar(date)} + days{count});
}

DateType32 DateSub(DateType32 date, std::int32_t count) { return DateAdd(date, -count); }

DateType32 IncDate(DateType32 date) { return DateAdd(date, 1); }

std::int32_t DateMinusDate(DateType32 end, DateType32 begin) {
    return static_cast<std::int32_t>((sys_days{Calendar(end)} - sys_days{Calendar(begin)}).count());
}

bool DateInRange(DateType32 date, DateType32 from, DateType32 to) { return from <= date && date <= to; }

DateType32 SameDayLastYear(DateType32 date) {
    if (!date.IsValid()) return date;
    const std::int32_t year = date.GetYear() - 1;
    return {date.GetMonth(), std::min(date.GetDay(), MonthDays(year, date.GetMonth())), year};
}

std::int32_t DateToQuarter(DateType32 date) {
    return date.IsZero() ? 0 : date.GetYear() * 4 + (date.GetMonth() - 1) / 3;
}

DateType32 QuarterToDate(std::int32_t quarter, std::int32_t last) {
    if (quarter <= 0) return {};
    return MonthToDate(quarter * 3 + (last ? 2 : 0), last);
}

std::int32_t DateToMonth(DateType32 date) { return date.IsZero() ? 0 : date.GetYear() * 12 + date.GetMonth() - 1; }

DateType32 MonthToDate(std::int32_t number, std::int32_t last) {
    if (number <= 0) return {};
    const std::int32_t year = number / 12, month = number % 12 + 1;
    return {month, last ? MonthDays(year, month) : 1, year};
}

DateType32 BeginningOfYear(DateType32 date, std::int32_t) { return {1, 1, date.GetYear()}; }

DateType32 EndOfYear(DateType32 date, std::int32_t) { return {12, 31, date.GetYear()}; }

DateType32 FirstDateOfCalYear(DateType32 date) { return BeginningOfYear(date); }

bool DateIsBusinessDay(DateType32 date) {
    if (!date.IsValid()) return false;
    const year_month_day calendar = Calendar(date);
    const sys_days on{calendar};
    const weekday week{on};
    if (week == Saturday || week == Sunday) return false;
    for (const Holiday& holiday : holidays) {
        if (DayOf(holiday, calendar.year()) == on) return false;
    }
    return true;
}

namespace {

using Text = std::array<char, 12>;

Text Written(DateType32 date) {
    Text text{};
    if (!date.IsZero()) {
        std::snprintf(text.data(), text.size(), "%02u/%02u/%04u", date.GetMonth() % 100u, date.GetDay() % 100u,
                      date.GetYear() % 10000u);
    }
    return text;
}

// Parses three numbers separated by `mark`, each of one to `most` digits.
std::optional<std::array<std::int32_t, 3>> ThreeNumbers(std::string_view text, char mark,
                                                        const std::array<std::size_t, 3>& most) {
    std::array<std::int32_t, 3> numbers{};
    for (std::size_t i = 0; i < 3; ++i) {
        const std::size_t end = i < 2 ? text.find(mark) : text.size();
        if (end == std::string_view::npos || end == 0 || end > most[i]) return {};
        const auto [stop, error] = std::from_chars(text.data(), text.data() + end, numbers[i]);
        if (error != std::errc() || stop != text.data() + end || numbers[i] < 0) return {};
        text.remove_prefix(i < 2 ? end + 1 : end);
    }
    return numbers;
}

std::optional<DateType32> Read(std::string_view text) {
    DateType32 date;
    if (const auto us = ThreeNumbers(text, '/', {2, 2, 4}); us && text.size() - text.rfind('/') == 5) {
        date.Set((*us)[0], (*us)[1], (*us)[2]);
    } else if (const auto iso = ThreeNumbers(text, '-', {4, 2, 2}); iso && text.size() == 10) {
        date.Set((*iso)[1], (*iso)[2], (*iso)[0]);
    }
    if (!date.IsValid()) return {};
    return date;
}

} // namespace

Util::TString DateToString(DateType32 date, std::int32_t) { return Written(date).data(); }

void FormatDate(char* out, DateType32 date, std::int32_t) { std::strcpy(out, Written(date).data()); }

bool StringToDate(Util::TextView text, DateType32& out) {
    const auto date = Read(text);
    if (date) out = *date;
    return date.has_value();
}

DateType32 StringToDate(Util::TextView text) { return Read(text).value_or(DateType32()); }

Util::TString DMDateType::GetString() const {
    if (m_date.IsZero()) return {};
    return Util::FormatText("%04d-%02d-%02d", m_date.GetYear(), m_date.GetMonth(), m_date.GetDay());
}
