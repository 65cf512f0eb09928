/*
 * Converts between OFX date text, calendar fields and a count of seconds. m_clock holds the local
 * time and m_offset the zone's distance from UTC, so the field getters split m_clock as it is and
 * only GetTimeT applies the offset. Read lets SetDate check the day, then adds the time and sets
 * the zone; GetText writes the same form back.
 */
#include "host/ofxmodel/datetime.h"

#include "host/ofxmodel/dictionary.h"

#include <algorithm>
#include <charconv>
#include <chrono>
#include <cmath>
#include <cstdio>

namespace {

using namespace std::chrono;

constexpr std::int64_t daySeconds = 86400;
constexpr std::size_t maxClockLength = 64; // of a date's text before the name of its zone

// Rounds down, where plain division would round towards zero. Second -1 gives (-1 - 86399) / 86400
// = -1, the last day of 1969, and -86400 gives -1 as well.
std::int64_t DayOf(std::int64_t clock) { return (clock >= 0 ? clock : clock - daySeconds + 1) / daySeconds; }

year_month_day DateOf(std::int64_t clock) { return sys_days(days(DayOf(clock))); }

// Is 0 to 86399 even before 1970, since DayOf rounds down: -1 + 86400 = 86399, or 23:59:59.
std::int32_t SecondOfDay(std::int64_t clock) { return static_cast<std::int32_t>(clock - DayOf(clock) * daySeconds); }

bool AllDigits(std::string_view text) { return text.find_first_not_of("0123456789") == text.npos; }

// Parses the few digits of one field.
std::int32_t Number(std::string_view digits) {
    std::int32_t number = 0;
    std::from_chars(digits.data(), digits.data() + digits.size(), number);
    return number;
}

// Pads the number with zeros. An upload has too many dates for snprintf.
char* WriteDigits(char* at, std::int32_t number, std::ptrdiff_t width) {
    // Twelve characters hold any 32-bit number with its sign. A number longer than `width` gets no
    // zeros and is written whole.
    char digits[12];
    char* const end = std::to_chars(digits, std::end(digits), number).ptr;
    return std::copy(digits, end, std::fill_n(at, width - (end - digits), '0'));
}

// A name that was read points into the text given to ReadZone, so it is valid only as long as that
// text.
struct Zone {
    std::int32_t offset = 0;
    std::string_view name;
};

// "[-5:EST]", "[5.5:IST]"; hours with a fraction.
std::optional<Zone> ReadZone(std::string_view text) {
    // A date without a bracket is taken as GMT.
    if (text.empty()) return Zone{0, "GMT"};
    if (text.size() < 2 || text.front() != '[' || text.back() != ']') return std::nullopt;
    text = text.substr(1, text.size() - 2);
    const std::size_t colon = std::min(text.find(':'), text.size());
    std::string_view hours = text.substr(0, colon);
    // from_chars accepts a minus sign but no plus sign.
    if (hours.starts_with('+')) hours.remove_prefix(1);
    double offset = 0;
    const char* const last = hours.data() + hours.size();
    const auto [end, error] = std::from_chars(hours.data(), last, offset, std::chars_format::fixed);
    // from_chars also reads "nan" and "inf". The negated comparison rejects both, as a comparison
    // with NaN is false.
    if (error != std::errc() || end != last || !(std::abs(offset) <= 24)) return std::nullopt;
    // Hours become whole minutes: 5.5 gives 330. Without a colon the name is empty.
    return Zone{static_cast<std::int32_t>(std::lround(offset * 60)), text.substr(std::min(colon + 1, text.size()))};
}

} // namespace

void OEDateTimeBase::Set(std::int64_t secondsSince1970) {
    m_clock = secondsSince1970;
    m_offset = 0;
    m_zone = "GMT";
    m_empty = false;
}

void OEDateTimeBase::SetDate(std::int32_t year, std::int32_t month, std::int32_t day) {
    // Emptied first, so that a refused date leaves no old value behind.
    SetEmpty();
    const year_month_day date(std::chrono::year(year), std::chrono::month(static_cast<unsigned>(month)),
                              std::chrono::day(static_cast<unsigned>(day)));
    // The ranges are tested apart from ok() because the chrono types store less than 32 bits, so a
    // large number might pass as a valid one. ok() then catches days such as 30 February.
    if (year < 1 || year > 9999 || month < 1 || month > 12 || day < 1 || day > 31 || !date.ok()) return;
    Set(sys_days(date).time_since_epoch().count() * daySeconds);
}

void OEDateTimeBase::SetTimeZone(const char* name, std::int32_t hours, std::int32_t minutes) {
    m_zone = name;
    // The minutes follow the sign of the hours: -3 and 30 give -210.
    m_offset = hours * 60 + (hours < 0 ? -minutes : minutes);
}

std::int32_t OEDateTimeBase::GetFullYear() const {
    return m_empty ? 0 : static_cast<std::int32_t>(DateOf(m_clock).year());
}

std::int32_t OEDateTimeBase::GetMonth() const {
    return m_empty ? 0 : static_cast<std::int32_t>(static_cast<unsigned>(DateOf(m_clock).month()));
}

std::int32_t OEDateTimeBase::GetDay() const {
    return m_empty ? 0 : static_cast<std::int32_t>(static_cast<unsigned>(DateOf(m_clock).day()));
}

// The time getters need no test for empty, as an empty date has a clock of 0.
std::int32_t OEDateTimeBase::GetHour() const { return SecondOfDay(m_clock) / 3600; }

std::int32_t OEDateTimeBase::GetMinute() const { return SecondOfDay(m_clock) / 60 % 60; }

std::int32_t OEDateTimeBase::GetSecond() const { return SecondOfDay(m_clock) % 60; }

// Noon at an offset of -300 minutes is 17:00 UTC.
std::int64_t OEDateTimeBase::GetTimeT() const { return m_empty ? 0 : m_clock - m_offset * 60; }

OEString OEDateTimeBase::GetText() const {
    if (m_empty) return OEString(ofx::NoValue);
    const year_month_day date = DateOf(m_clock);
    char text[maxClockLength];
    char* at = WriteDigits(text, static_cast<std::int32_t>(date.year()), 4);
    at = WriteDigits(at, static_cast<std::int32_t>(static_cast<unsigned>(date.month())), 2);
    at = WriteDigits(at, static_cast<std::int32_t>(static_cast<unsigned>(date.day())), 2);
    for (const std::int32_t part : {GetHour(), GetMinute(), GetSecond()}) at = WriteDigits(at, part, 2);
    *at++ = '[';
    if (m_offset == 0) *at++ = '0';
    else at += std::snprintf(at, static_cast<std::size_t>(std::end(text) - at), "%.6g", m_offset / 60.0);
    std::string whole;
    whole.reserve(static_cast<std::size_t>(at - text) + m_zone.GetLength() + 2);
    whole.append(text, static_cast<std::size_t>(at - text)).append(":").append(m_zone.View()).append("]");
    return whole;
}

std::optional<OEDateTimeBase> OEDateTimeBase::Read(std::string_view text) {
    OEDateTimeBase date;
    if (text.empty() || text == ofx::NoValue) return date;
    const std::size_t bracket = std::min(text.find('['), text.size());
    const std::optional<Zone> zone = ReadZone(text.substr(bracket));
    std::string_view clock = text.substr(0, bracket);
    // Drops a fraction of a second. With anything but digits after the point, the point stays and
    // fails the digit test below.
    if (const std::size_t point = clock.find('.'); point != clock.npos && AllDigits(clock.substr(point + 1)))
        clock = clock.substr(0, point);
    // The lengths are a date alone, with hours and minutes, or with seconds too.
    if (!zone || (clock.size() != 8 && clock.size() != 12 && clock.size() != 14) || !AllDigits(clock))
        return std::nullopt;
    date.SetDate(Number(clock.substr(0, 4)), Number(clock.substr(4, 2)), Number(clock.substr(6, 2)));
    const auto part = [&](std::size_t at) { return clock.size() > at ? Number(clock.substr(at, 2)) : 0; };
    // A second of 60, as in a leap second, is accepted and carries into the next minute.
    if (date.m_empty || part(8) > 23 || part(10) > 59 || part(12) > 60) return std::nullopt;
    date.m_clock += part(8) * 3600 + part(10) * 60 + part(12);
    // Set after SetDate, which resets the zone to GMT. The clock is not shifted, because it is
    // local time.
    date.m_offset = zone->offset;
    date.m_zone = OEString(zone->name);
    return date;
}
