/*
 * Converts between 32-bit timestamps, calendar fields, text and durations. The current time comes
 * from Clock::Seconds by way of GetVXSystemTime, so all readings here follow one clock. The
 * compact time string is UTC in both directions, while DateToDateAndTime, DateAndTimeToDate and
 * DateAndTimeToString work in the local zone. Conversions to a timestamp return 0 on failure.
 */
#include "host/hostbase/clocktime.h"

#include "host/corekit/format.h"
#include "host/windows/clock.h"

#include <cstdio>
#include <cstdlib>

namespace {

constexpr std::int64_t secondsInMinute = 60, secondsInHour = 3600;

std::tm Local(std::uint32_t seconds) {
    const std::time_t time = seconds;
    std::tm parts{};
    localtime_r(&time, &parts);
    return parts;
}

} // namespace

std::uint32_t GetVXSystemTime() { return static_cast<std::uint32_t>(Clock::Seconds()); }

std::uint32_t GetVXRealSystemTime() { return GetVXSystemTime(); }

Util::TString GetVXSystemTimeString() {
    const std::tm now = SystemTimeAndTimeTConverter::gmtime(GetVXSystemTime());
    return Util::FormatText("%04d%02d%02d%02d%02d%02d.000", now.tm_year + 1900, now.tm_mon + 1, now.tm_mday,
                            now.tm_hour, now.tm_min, now.tm_sec);
}

std::uint32_t SystemTimeAndTimeTConverter::time() { return GetVXSystemTime(); }

std::uint32_t SystemTimeAndTimeTConverter::timestamp(Util::TextView text) {
    // The fraction is optional; its three characters must be digits but do not affect the result.
    if (text.size() != 14 && !(text.size() == 18 && text[14] == '.')) return 0;
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (i != 14 && (text[i] < '0' || text[i] > '9')) return 0;
    }
    const auto number = [&](std::size_t from, std::size_t digits) {
        std::int32_t value = 0;
        while (digits--) value = value * 10 + text[from++] - '0';
        return value;
    };
    const SystemTime utc{number(0, 4), number(4, 2), number(6, 2), number(8, 2), number(10, 2), number(12, 2)};
    if (!CreateDate(utc.month, utc.day, utc.year).IsValid()) return 0;
    if (utc.hour > 23 || utc.minute > 59 || utc.second > 59) return 0;
    const std::int64_t seconds = FromSystemTime(utc);
    // Because 0 means failure, the first second of 1970 cannot be expressed; times above
    // UINT32_MAX would wrap if they were cast.
    return seconds > 0 && seconds <= UINT32_MAX ? static_cast<std::uint32_t>(seconds) : 0;
}

std::tm SystemTimeAndTimeTConverter::gmtime(std::uint32_t seconds) {
    const std::time_t time = seconds;
    std::tm parts{};
    gmtime_r(&time, &parts);
    return parts;
}

std::uint32_t DateToDateAndTime(DateType32 date, std::int32_t hour, std::int32_t minute, std::int32_t second) {
    if (!date.IsValid()) return 0;
    std::tm parts{};
    // std::tm counts years from 1900 and months from 0.
    parts.tm_year = date.GetYear() - 1900;
    parts.tm_mon = date.GetMonth() - 1;
    parts.tm_mday = date.GetDay();
    parts.tm_hour = hour;
    parts.tm_min = minute;
    parts.tm_sec = second;
    // A negative value makes mktime work out whether daylight saving time applies on that date; 0
    // would force standard time.
    parts.tm_isdst = -1;
    const std::time_t seconds = std::mktime(&parts);
    return seconds > 0 && seconds <= UINT32_MAX ? static_cast<std::uint32_t>(seconds) : 0;
}

DateType32 DateAndTimeToDate(std::uint32_t seconds) {
    DateType32 date;
    if (seconds) date.Set(seconds, LocalZone);
    return date;
}

Util::TString DateAndTimeToString(std::uint32_t seconds, std::int32_t) {
    const std::tm parts = Local(seconds);
    return Util::FormatText("%02d/%02d/%04d %02d:%02d:%02d", parts.tm_mon + 1, parts.tm_mday, parts.tm_year + 1900,
                            parts.tm_hour, parts.tm_min, parts.tm_sec);
}

DMTimeType::operator TimeType() const {
    std::int32_t hours = 0, minutes = 0, seconds = 0;
    const char* text = m_text.c_str();
    const bool negative = *text == '-';
    if (negative) ++text;
    // sscanf would skip blanks or accept a second sign here, so a digit must come first.
    if (*text < '0' || *text > '9') return {};
    if (std::sscanf(text, "%6d:%2d:%2d", &hours, &minutes, &seconds) != 3) return {};
    // Six digits of hours can exceed 32 bits: 999999 hours are 3,599,996,400 seconds. The sum is
    // therefore made in 64 bits and checked before it is narrowed.
    const std::int64_t all = hours * secondsInHour + minutes * secondsInMinute + seconds;
    // %2d also reads a sign, so "1:-5:00" gets past sscanf and is refused here.
    if (minutes < 0 || seconds < 0 || all > INT32_MAX) return {};
    return {static_cast<std::int32_t>(negative ? -all : all), 0};
}

Util::TString TimeToString(TimeType time) {
    if (!time.HasValue()) return {};
    // Widened first because the lowest int32 has no positive counterpart. The sign is written
    // separately, as the remainders of a negative number would be negative too.
    const std::int64_t all = std::abs(std::int64_t{time.seconds});
    return Util::FormatText("%s%d:%02d:%02d", time.seconds < 0 ? "-" : "", all / secondsInHour,
                            all % secondsInHour / secondsInMinute, all % secondsInMinute);
}
