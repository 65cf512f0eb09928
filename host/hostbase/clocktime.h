#pragma once
// Points in time: seconds since 1970 UTC in 32 bits, all read from Clock, and their text formats.
#include "host/corekit/timetype.h"
#include "host/corekit/tstring.h"
#include "host/hostbase/dates.h"

#include <cstdint>
#include <ctime>

#pragma GCC visibility push(default)

std::uint32_t GetVXSystemTime();
std::uint32_t GetVXRealSystemTime();
Util::TString GetVXSystemTimeString(); // now as "YYYYMMDDhhmmss.000", UTC

class SystemTimeAndTimeTConverter {
public:
    static std::uint32_t time();
    static std::uint32_t timestamp(Util::TextView text); // parses GetVXSystemTimeString's format; 0 on failure
    static std::tm gmtime(std::uint32_t seconds);
};

// Convert between a timestamp and a local date with a time of day.
std::uint32_t DateToDateAndTime(DateType32 date, std::int32_t hour, std::int32_t minute, std::int32_t second);
DateType32 DateAndTimeToDate(std::uint32_t seconds);
Util::TString DateAndTimeToString(std::uint32_t seconds, std::int32_t format); // "MM/DD/YYYY HH:MM:SS", local

// Hours as queries return them: "H:MM:SS".
class DMTimeType {
public:
    explicit DMTimeType(const Util::TString& text) : m_text(text) {}
    operator TimeType() const; // has no value if the text is malformed

private:
    Util::TString m_text;
};
Util::TString TimeToString(TimeType time);

#pragma GCC visibility pop
