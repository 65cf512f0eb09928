/*
 * Checks the packed calendar date, the clock functions and the conversions between dates, times
 * and texts. Most tests are plain calculations on fixed dates built with D. The ClockTimes fixture
 * stops the clock at an instant whose day differs between New York and UTC, so a mix-up of the two
 * zones shows. Text conversions are mostly checked in both directions, with malformed input giving
 * a zero or empty value.
 */
#include "host/corekit/status.h"
#include "host/hostbase/clocktime.h"
#include "host/windows/clock.h"

#include <gtest/gtest.h>

namespace {

// Takes year, month, day, whereas CreateDate wants month, day, year.
DateType32 D(std::int32_t year, std::int32_t month, std::int32_t day) { return CreateDate(month, day, year); }

TEST(Dates, RawValuesCompareLikeTheCalendar) {
    EXPECT_LT(D(2023, 12, 31), D(2024, 1, 1));
    EXPECT_LT(NullDate, D(0, 1, 1));
    EXPECT_LT(D(0, 1, 1), LowDate);
    // Year, month and day sit in descending order of weight, so comparing raw numbers compares
    // dates. Here the sum is 132645405.
    EXPECT_EQ(D(2024, 2, 29).Raw(), 2024u * 65536 + 2 * 256 + 29);
    EXPECT_EQ(DateType32::TheNullDate, DateType32());
}

TEST(Dates, OnlyCalendarDatesAreLegal) {
    EXPECT_TRUE(LegalDate(D(2024, 2, 29)));
    // D(0, 1, 1) sorts above NullDate, having the raw value 257, but is not a legal date either.
    for (DateType32 date : {NullDate, D(2023, 2, 29), D(2024, 13, 1), D(2024, 4, 31), D(2024, 0, 5), D(0, 1, 1)}) {
        EXPECT_FALSE(LegalDate(date, 0, 0)) << date.Raw();
        EXPECT_FALSE(date.ValidDate());
    }
}

TEST(Dates, CountDays) {
    EXPECT_EQ(DateAdd(D(2024, 2, 28), 2), D(2024, 3, 1));
    EXPECT_EQ(DateSub(D(2024, 1, 1), 1), D(2023, 12, 31));
    EXPECT_EQ(IncDate(D(2023, 2, 28)), D(2023, 3, 1));
    // 29 rather than 28, because February 2024 has a leap day.
    EXPECT_EQ(DateMinusDate(D(2024, 3, 1), D(2024, 2, 1)), 29);
    // Adding to the null date must not give a date that looks current.
    EXPECT_LT(DateAdd(NullDate, 30), GetSystemDate());
    // There is no February 29 in 2023, so the day falls back to the 28th.
    EXPECT_EQ(SameDayLastYear(D(2024, 2, 29)), D(2023, 2, 28));
    EXPECT_EQ(SameDayLastYear(D(2025, 2, 28)), D(2024, 2, 28));
    EXPECT_TRUE(DateInRange(D(2024, 1, 31), D(2024, 1, 1), D(2024, 1, 31)));
    EXPECT_FALSE(DateInRange(D(2024, 2, 1), D(2024, 1, 1), D(2024, 1, 31)));
}

TEST(Dates, QuartersAndMonthsAreNumberedAcrossYears) {
    const std::int32_t quarter = DateToQuarter(D(2024, 1, 15));
    // The number is the year times 4 plus a quarter counted from 0. The first quarter of 2024 is
    // 8096, and the one before it, 8095, leads back to October 2023.
    EXPECT_EQ(quarter, 2024 * 4);
    EXPECT_EQ(DateToQuarter(D(2023, 12, 31)), quarter - 1);
    EXPECT_EQ(QuarterToDate(quarter - 1, FirstDayOfPeriod), D(2023, 10, 1));
    EXPECT_EQ(QuarterToDate(quarter, LastDayOfPeriod), D(2024, 3, 31));
    EXPECT_EQ(MonthToDate(DateToMonth(D(2024, 2, 10)), LastDayOfPeriod), D(2024, 2, 29));
    EXPECT_EQ(DateToQuarter(NullDate), 0);
    EXPECT_EQ(BeginningOfYear(D(2024, 7, 4)), D(2024, 1, 1));
    EXPECT_EQ(EndOfYear(D(2024, 7, 4)), D(2024, 12, 31));
}

TEST(Dates, BusinessDaysLeaveOutFederalHolidays) {
    // Holidays of 2024, followed by one that was moved and by a plain Saturday.
    const DateType32 off[] = {
        D(2024, 1, 1),   D(2024, 1, 15),  D(2024, 2, 19),  D(2024, 5, 27),
        D(2024, 6, 19),  D(2024, 7, 4),   D(2024, 9, 2),   D(2024, 10, 14),
        D(2024, 11, 11), D(2024, 11, 28), D(2024, 12, 25), D(2023, 1, 2) /* a Sunday holiday, observed on Monday */,
        D(2024, 3, 2)};
    for (DateType32 date : off) EXPECT_FALSE(DateIsBusinessDay(date)) << DateToString(date, FourDigitYear).c_str();
    EXPECT_TRUE(DateIsBusinessDay(D(2021, 7, 2))); // the 4th was a Sunday, the 5th is off
    EXPECT_TRUE(DateIsBusinessDay(D(2020, 7, 3))); // one on a Saturday is not moved
}

TEST(Dates, TextsReadBack) {
    EXPECT_EQ(DateToString(D(2024, 3, 7), FourDigitYear), "03/07/2024");
    EXPECT_EQ(DateToString(NullDate, FourDigitYear), "");
    EXPECT_EQ(DMDateType(D(2024, 3, 7)).GetString(), "2024-03-07");
    // Ten characters and the terminating zero.
    char text[11];
    FormatDate(text, D(2024, 3, 7), 10);
    EXPECT_STREQ(text, "03/07/2024");

    for (const char* good : {"03/07/2024", "3/7/2024", "2024-03-07"}) EXPECT_EQ(StringToDate(good), D(2024, 3, 7));
    // A text that cannot be read must leave the caller's date as it was; the last line of this
    // test checks that.
    DateType32 kept = D(2000, 1, 1);
    for (const char* bad : {"", "03/07/24", "02/30/2024", "2024-3-7", "03-07-2024", "3/7/2024x", "+3/7/2024", "//",
                            "13/01/2024", "2024/03/07", " 3/7/2024"}) {
        EXPECT_FALSE(StringToDate(bad, kept)) << bad;
        EXPECT_TRUE(StringToDate(bad).IsZero()) << bad;
    }
    EXPECT_EQ(kept, D(2000, 1, 1));
}

TEST(Dates, RoundTripThroughAStatusAttribute) {
    Util::Status status;
    status.SetAttribute("day", D(2024, 3, 7));
    // any_cast demands the exact type, so the attribute has to be stored as a DateType32 and not
    // as a number or text.
    EXPECT_EQ(boost::any_cast<DateType32>(status.GetAttribute("day")), D(2024, 3, 7));
}

class ClockTimes : public testing::Test {
protected:
    // 03:30:15 UTC on July 2 is 23:30:15 on July 1 in New York, which is four hours behind in
    // summer.
    void SetUp() override { Clock::Stop(SystemTime{2024, 7, 2, 3, 30, 15}); }
};

TEST_F(ClockTimes, LocalAndUniversalDaysDiffer) {
    DateType32 day;
    day.Set(GetVXSystemTime(), LocalZone);
    EXPECT_EQ(day, D(2024, 7, 1)); // tests run in New York
    EXPECT_EQ(GetSystemDate(), day);
    day.Set(GetVXSystemTime(), UtcZone);
    EXPECT_EQ(day, D(2024, 7, 2));
}

TEST_F(ClockTimes, TextsReadBack) {
    EXPECT_EQ(GetVXSystemTimeString(), "20240702033015.000");
    EXPECT_EQ(SystemTimeAndTimeTConverter::timestamp(GetVXSystemTimeString()), GetVXSystemTime());
    EXPECT_EQ(DateAndTimeToString(GetVXSystemTime(), FourDigitYear), "07/01/2024 23:30:15");
    // The longer texts fail on a day 32, an hour 24 and a letter among the seconds.
    for (const char* bad : {"", "2024", "20240732033015.000", "20240702243015.000", "2024070203301x.000"}) {
        EXPECT_EQ(SystemTimeAndTimeTConverter::timestamp(bad), 0u) << bad;
    }
}

TEST_F(ClockTimes, DateWithTimeIsLocal) {
    const std::uint32_t time = DateToDateAndTime(D(2024, 7, 1), 23, 30, 15);
    EXPECT_EQ(time, GetVXSystemTime());
    EXPECT_EQ(DateAndTimeToDate(time), D(2024, 7, 1));
    // A time of 0 means no time and gives the null date, not a day in 1970.
    EXPECT_TRUE(DateAndTimeToDate(0).IsZero());
}

TEST(HoursTexts, ReadBack) {
    EXPECT_EQ(TimeToString({3661, 0}), "1:01:01");
    // Hours may exceed a day: 125 hours and a half are 451800 seconds.
    EXPECT_EQ(TimeType(DMTimeType("125:30:00")), (TimeType{125 * 3600 + 1800, 0}));
    // A negative duration of a minute and a half has to keep its sign through the text.
    EXPECT_EQ(TimeType(DMTimeType(TimeToString({-90, 0}))), (TimeType{-90, 0}));
    EXPECT_FALSE(TimeType(DMTimeType("")).HasValue());
    EXPECT_FALSE(TimeType(DMTimeType("999999:00:00")).HasValue()); // more seconds than fit
    EXPECT_EQ(TimeToString(TimeType()), "");
}

} // namespace
