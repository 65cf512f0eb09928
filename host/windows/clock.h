#pragma once
// The clock of the process. The application reads the date and time through it, so that a test can stop it at any
// moment; a stopped clock advances only through Sleep or by being set.
#include <cstdint>

#pragma GCC visibility push(default)

struct SystemTime {
    std::int32_t year = 0;
    std::int32_t month = 0; // 1 to 12
    std::int32_t day = 0;
    std::int32_t hour = 0;
    std::int32_t minute = 0;
    std::int32_t second = 0;
    std::int32_t millisecond = 0;
    bool operator==(const SystemTime&) const = default;
};

class Clock {
public:
    static std::int64_t Seconds(); // since 1970, UTC
    static std::int64_t Milliseconds();

    // For tests.
    static void Stop(std::int64_t seconds); // at this moment; Sleep no longer waits
    static void Stop(const SystemTime& utc);
    static std::int64_t Slept();               // total milliseconds passed to Sleep
    static void RefuseSetting(bool refuse);    // SetSystemTime returns false
    static void RefuseConversion(bool refuse); // SystemTimeToTzSpecificLocalTime returns false
    static void Reset();                       // restores the machine's time and clears the above
};

SystemTime ToSystemTime(std::int64_t seconds);
std::int64_t FromSystemTime(const SystemTime& utc); // seconds since 1970; excess days roll into the next month

SystemTime GetSystemTime(); // UTC
// Sets this process's clock, never the machine's. Returns false if that is refused or the time is invalid.
bool SetSystemTime(const SystemTime& utc);

std::uint32_t GetTickCount();           // milliseconds; differences wrap
std::int64_t Ticks100ns();              // for measuring durations, in units of 100 ns
void Sleep(std::uint32_t milliseconds); // dispatches no messages

enum ZoneState : std::int32_t { ZoneWithoutDaylightTime = 0, ZoneInStandardTime = 1, ZoneInDaylightTime = 2 };

// Returns the current ZoneState of the computer's time zone.
std::int32_t GetTimeZoneInformation();

// A yearly change of the clocks: the nth weekday of a month, at this hour of local time.
struct ZoneChange {
    static constexpr std::int32_t LastWeek = 5;

    std::int32_t month = 0; // 0 = no change
    std::int32_t week = 0;
    std::int32_t weekday = 0; // 0 = Sunday
    std::int32_t hour = 0;
};

// The biases are in minutes: UTC = local time + bias + the bias of the season.
struct TimeZone {
    std::int32_t bias = 0;
    ZoneChange standard;
    std::int32_t standardBias = 0;
    ZoneChange daylight;
    std::int32_t daylightBias = 0;
};

bool SystemTimeToTzSpecificLocalTime(const TimeZone& zone, const SystemTime& utc, SystemTime& local);

#pragma GCC visibility pop
