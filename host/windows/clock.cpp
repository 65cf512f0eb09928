#include "host/windows/clock.h"

#include "host/small/statereset.h"

#include <chrono>
#include <ctime>
#include <optional>
#include <thread>

namespace {

using namespace std::chrono;

struct State {
    std::int64_t offset = 0;               // milliseconds that this process's clock is ahead of the machine's
    std::optional<std::int64_t> stoppedAt; // milliseconds since 1970
    std::int64_t ticksAhead = 0;           // time slept while stopped, in units of 100 ns
    std::int64_t ticksStopped = 0;
    std::int64_t slept = 0;
    bool refuseSetting = false;
    bool refuseConversion = false;
};
constinit State state;

constexpr std::int64_t ticksInMillisecond = 10000;
constexpr std::int32_t earliestYear = 1601;

std::int64_t MachineMilliseconds() {
    return duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
}

std::int64_t MachineTicks() { return duration_cast<nanoseconds>(steady_clock::now().time_since_epoch()).count() / 100; }

SystemTime FromMilliseconds(std::int64_t value) {
    const sys_time<milliseconds> time{milliseconds(value)};
    const auto midnight = floor<days>(time);
    const year_month_day date(midnight);
    const hh_mm_ss clock(time - midnight);
    return {static_cast<int>(date.year()),
            static_cast<std::int32_t>(static_cast<unsigned>(date.month())),
            static_cast<std::int32_t>(static_cast<unsigned>(date.day())),
            static_cast<std::int32_t>(clock.hours().count()),
            static_cast<std::int32_t>(clock.minutes().count()),
            static_cast<std::int32_t>(clock.seconds().count()),
            static_cast<std::int32_t>(clock.subseconds().count())};
}

std::int64_t ToMilliseconds(const SystemTime& time) { return FromSystemTime(time) * 1000 + time.millisecond; }

bool IsTime(const SystemTime& time) {
    const year_month_day date(
        year(time.year), month(static_cast<unsigned>(time.month)), day(static_cast<unsigned>(time.day)));
    return time.year >= earliestYear && date.ok() && time.hour >= 0 && time.hour < 24 && time.minute >= 0 &&
           time.minute < 60 && time.second >= 0 && time.second < 60 && time.millisecond >= 0 && time.millisecond < 1000;
}

// Returns when the change happens in that year, in seconds of the local time in effect before it.
std::int64_t ChangeInYear(const ZoneChange& change, std::int32_t inYear) {
    const auto inMonth = year(inYear) / month(static_cast<unsigned>(change.month));
    const weekday on(static_cast<unsigned>(change.weekday));
    const sys_days date = change.week >= ZoneChange::LastWeek
                              ? sys_days(inMonth / on[last])
                              : sys_days(inMonth / on[static_cast<unsigned>(change.week)]);
    return duration_cast<seconds>(date.time_since_epoch()).count() + change.hour * 3600;
}

bool IsDaylight(const TimeZone& zone, std::int64_t utc) {
    if (!zone.daylight.month || !zone.standard.month) return false;
    const std::int64_t standardTime = utc - (zone.bias + zone.standardBias) * 60;
    const std::int64_t daylightTime = utc - (zone.bias + zone.daylightBias) * 60;
    const std::int32_t inYear = ToSystemTime(standardTime).year;
    const std::int64_t begin = ChangeInYear(zone.daylight, inYear);
    const std::int64_t end = ChangeInYear(zone.standard, inYear);
    if (begin < end) return standardTime >= begin && daylightTime < end;
    return standardTime >= begin || daylightTime < end; // south of the equator
}

bool HasDaylight(std::int32_t monthOfYear, std::int32_t inYear) {
    std::tm noon{};
    noon.tm_year = inYear - 1900;
    noon.tm_mon = monthOfYear - 1;
    noon.tm_mday = 1;
    noon.tm_hour = 12;
    noon.tm_isdst = -1;
    std::mktime(&noon);
    return noon.tm_isdst > 0;
}

} // namespace

std::int64_t Clock::Milliseconds() { return state.stoppedAt ? *state.stoppedAt : MachineMilliseconds() + state.offset; }

std::int64_t Clock::Seconds() { return Milliseconds() / 1000; }

void Clock::Stop(std::int64_t seconds) {
    if (!state.stoppedAt) state.ticksStopped = MachineTicks();
    state.stoppedAt = seconds * 1000;
}

void Clock::Stop(const SystemTime& utc) {
    Stop(FromSystemTime(utc));
    state.stoppedAt = ToMilliseconds(utc);
}

std::int64_t Clock::Slept() { return state.slept; }

void Clock::RefuseSetting(bool refuse) { state.refuseSetting = refuse; }

void Clock::RefuseConversion(bool refuse) { state.refuseConversion = refuse; }

void Clock::Reset() {
    const std::int64_t ahead = state.ticksAhead;
    state = {};
    state.ticksAhead = ahead; // the tick count never goes backwards
}

SystemTime ToSystemTime(std::int64_t seconds) { return FromMilliseconds(seconds * 1000); }

std::int64_t FromSystemTime(const SystemTime& utc) {
    const std::int32_t months = utc.month - 1;
    const std::int32_t years = utc.year + (months >= 0 ? months / 12 : -((11 - months) / 12));
    const auto first = sys_days(year(years) / month(static_cast<unsigned>((months % 12 + 12) % 12 + 1)) / 1);
    const auto day = first + days(utc.day - 1);
    return duration_cast<seconds>(day.time_since_epoch()).count() + utc.hour * 3600 + utc.minute * 60 + utc.second;
}

SystemTime GetSystemTime() { return FromMilliseconds(Clock::Milliseconds()); }

bool SetSystemTime(const SystemTime& utc) {
    if (state.refuseSetting || !IsTime(utc)) return false;
    const std::int64_t wanted = ToMilliseconds(utc);
    if (state.stoppedAt) state.stoppedAt = wanted;
    else state.offset = wanted - MachineMilliseconds();
    return true;
}

std::int64_t Ticks100ns() { return (state.stoppedAt ? state.ticksStopped : MachineTicks()) + state.ticksAhead; }

std::uint32_t GetTickCount() { return static_cast<std::uint32_t>(Ticks100ns() / ticksInMillisecond); }

void Sleep(std::uint32_t milliseconds) {
    state.slept += milliseconds;
    if (!state.stoppedAt) {
        std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
        return;
    }
    *state.stoppedAt += milliseconds;
    state.ticksAhead += milliseconds * ticksInMillisecond;
}

std::int32_t GetTimeZoneInformation() {
    const std::time_t now = Clock::Seconds();
    std::tm local{};
    localtime_r(&now, &local);
    if (local.tm_isdst > 0) return ZoneInDaylightTime;
    const std::int32_t inYear = local.tm_year + 1900;
    return HasDaylight(1, inYear) || HasDaylight(7, inYear) ? ZoneInStandardTime : ZoneWithoutDaylightTime;
}

bool SystemTimeToTzSpecificLocalTime(const TimeZone& zone, const SystemTime& utc, SystemTime& local) {
    if (state.refuseConversion || !IsTime(utc)) return false;
    const std::int64_t seconds = FromSystemTime(utc);
    const std::int32_t season = IsDaylight(zone, seconds) ? zone.daylightBias : zone.standardBias;
    local = ToSystemTime(seconds - (zone.bias + season) * 60);
    local.millisecond = utc.millisecond;
    return true;
}

const StateReset stateReset(Clock::Reset);
