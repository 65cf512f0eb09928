#pragma once
// The one clock of the process. Everything that asks for a time or waits goes through it, so that a test can stop
// it at any moment; a stopped clock moves only by Sleep and by being set.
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
    static std::int64_t Slept();               // milliseconds asked of Sleep so far
    static void RefuseSetting(bool refuse);    // SetSystemTime answers false
    static void RefuseConversion(bool refuse); // SystemTimeToTzSpecificLocalTime answers false
    static void Reset();                       // the machine's time again, nothing refused, nothing slept
};

SystemTime ToSystemTime(std::int64_t seconds);
std::int64_t FromSystemTime(const SystemTime& utc); // seconds since 1970; days beyond the month's end run on

SystemTime GetSystemTime(); // UTC
// Moves this process's clock, never the machine's. False = refused or no such time.
bool SetSystemTime(const SystemTime& utc);

std::uint32_t GetTickCount();           // milliseconds; differences wrap
std::int64_t Ticks100ns();              // for running times, in steps of 100 ns
void Sleep(std::uint32_t milliseconds); // dispatches no messages

// The computer's own zone today: 0 no daylight rule, 1 standard, 2 daylight time.
std::int32_t GetTimeZoneInformation();

// A yearly change of the clocks: the nth weekday of a month (5 = the last), at this hour of local time.
struct ZoneChange {
    std::int32_t month = 0; // 0 = no change
    std::int32_t week = 0;
    std::int32_t weekday = 0; // 0 = Sunday
    std::int32_t hour = 0;
};

// Minutes: UTC = local time + bias + the bias of the season.
struct TimeZone {
    std::int32_t bias = 0;
    ZoneChange standard;
    std::int32_t standardBias = 0;
    ZoneChange daylight;
    std::int32_t daylightBias = 0;
};

bool SystemTimeToTzSpecificLocalTime(const TimeZone& zone, const SystemTime& utc, SystemTime& local);

#pragma GCC visibility pop
