/*
 * Checks Windows-style time calls against a clock kept inside the process, which a test can stop,
 * set or make refuse requests. That clock and the TZ variable outlive a single test, so the
 * fixture restores both afterwards. Expected values are fixed dates worked out by hand, mostly at
 * the edges of a day, a year or a daylight saving period.
 */
#include "host/windows/clock.h"

#include <gtest/gtest.h>
#include <cstdlib>
#include <ctime>

namespace {

class ClockTest : public testing::Test {
protected:
    void TearDown() override {
        Clock::Reset();
        // The season test leaves TZ on its last zone, Sydney. The C library takes up the new value
        // when tzset runs.
        setenv("TZ", "America/New_York", 1);
        tzset();
    }
};

TEST_F(ClockTest, AStoppedClockAdvancesOnlyBySleepOrBeingSet) {
    // Half a second before a leap day ends: 59.500 s plus 600 ms carries through every field to 1
    // March, 0.100 s.
    Clock::Stop({2024, 2, 29, 23, 59, 59, 500});
    const std::uint32_t ticks = GetTickCount();
    Sleep(600);
    EXPECT_EQ(GetSystemTime(), (SystemTime{2024, 3, 1, 0, 0, 0, 100}));
    EXPECT_EQ(GetTickCount() - ticks, 600u);
    EXPECT_EQ(Clock::Slept(), 600);
    ASSERT_TRUE(SetSystemTime({2020, 1, 1}));
    EXPECT_EQ(Clock::Seconds(), 1577836800);
    EXPECT_EQ(GetTickCount() - ticks, 600u); // setting the clock does not change the tick count
}

TEST_F(ClockTest, SettingTheTimeAffectsOnlyThisProcess) {
    constexpr double busyMachine = 600; // seconds that the test may take
    const std::int64_t machine = std::time(nullptr);
    ASSERT_TRUE(SetSystemTime({1999, 12, 31, 23, 0, 0, 0}));
    // 946681200 is one hour before 2000 began in UTC. A set clock keeps running, hence a tolerance
    // instead of equality.
    EXPECT_NEAR(static_cast<double>(Clock::Seconds()), 946681200, busyMachine);
    EXPECT_NEAR(static_cast<double>(std::time(nullptr)), static_cast<double>(machine), busyMachine);
    for (const SystemTime& wrong : {SystemTime{2023, 2, 29}, SystemTime{2023, 13, 1}, SystemTime{2023, 1, 1, 24}, {}})
        EXPECT_FALSE(SetSystemTime(wrong));
    Clock::RefuseSetting(true);
    EXPECT_FALSE(SetSystemTime({2020, 1, 1}));
    EXPECT_EQ(GetSystemTime().year, 1999);
}

TEST_F(ClockTest, ReportsStandardOrDaylightTimeOfTheLocalZone) {
    struct Case {
        const char* zone;
        SystemTime now;
        std::int32_t season;
    };
    for (const Case& entry : {Case{"America/New_York", {2024, 1, 15}, 1}, Case{"America/New_York", {2024, 7, 15}, 2},
                              Case{"America/Phoenix", {2024, 7, 15}, 0}, Case{"Australia/Sydney", {2024, 1, 15}, 2},
                              Case{"Australia/Sydney", {2024, 7, 15}, 1}}) {
        setenv("TZ", entry.zone, 1);
        tzset();
        Clock::Stop(entry.now);
        EXPECT_EQ(GetTimeZoneInformation(), entry.season) << entry.zone << entry.now.month;
    }
}

TEST_F(ClockTest, ConvertsToTheGivenZone) {
    // The offset is in minutes and is subtracted from UTC: 480 gives UTC-8, and the extra -60 in
    // summer gives UTC-7. So 10:00 UTC on 10 March, the second Sunday, is already 3:00 local time.
    const TimeZone pacific{480, {11, 1, 0, 2}, 0, {3, 2, 0, 2}, -60};
    const TimeZone sydney{-600, {4, 1, 0, 3}, 0, {10, 1, 0, 2}, -60};
    const TimeZone phoenix{420};
    struct Case {
        const TimeZone& zone;
        SystemTime utc, local;
    };
    const Case cases[] = {
        {pacific, {2024, 3, 10, 9, 59, 59, 7}, {2024, 3, 10, 1, 59, 59, 7}},
        {pacific, {2024, 3, 10, 10, 0, 0}, {2024, 3, 10, 3, 0, 0}},
        {pacific, {2024, 11, 3, 8, 59, 59}, {2024, 11, 3, 1, 59, 59}},
        {pacific, {2024, 11, 3, 9, 0, 0}, {2024, 11, 3, 1, 0, 0}},
        {pacific, {2025, 1, 1, 7, 0, 0}, {2024, 12, 31, 23, 0, 0}},
        {sydney, {2024, 4, 6, 15, 59, 59}, {2024, 4, 7, 2, 59, 59}},
        {sydney, {2024, 4, 6, 16, 0, 0}, {2024, 4, 7, 2, 0, 0}},
        {sydney, {2024, 12, 31, 13, 0, 0}, {2025, 1, 1, 0, 0, 0}},
        {phoenix, {2024, 7, 1, 0, 0, 0}, {2024, 6, 30, 17, 0, 0}},
    };
    for (const Case& entry : cases) {
        SystemTime local;
        ASSERT_TRUE(SystemTimeToTzSpecificLocalTime(entry.zone, entry.utc, local));
        EXPECT_EQ(local, entry.local) << entry.utc.month << '/' << entry.utc.day << ' ' << entry.utc.hour;
    }
    Clock::RefuseConversion(true);
    // A recognisable value shows that a refused conversion leaves the output alone.
    SystemTime untouched{1, 1, 1};
    EXPECT_FALSE(SystemTimeToTzSpecificLocalTime(pacific, {2024, 1, 1}, untouched));
    EXPECT_EQ(untouched, (SystemTime{1, 1, 1}));
}

} // namespace
