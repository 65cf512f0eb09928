#include "tests/ledgerentries/fixture.h"

#include "host/ledgerentries/ratehistory.h"
#include "host/windows/clock.h"

#include <memory>

namespace {
class Rates : public Ledger {
protected:
    Rates() { Clock::Stop(SystemTime{.year = 2021, .month = 6, .day = 15, .hour = 16}); }
};
} // namespace

TEST_F(Rates, ApplyFromTheirDateUntilTheNextRate) {
    RateHistory history(RateHistory::companyFactor, false, 0);
    EXPECT_FALSE(history.ItemHasRateHistoryData(0));
    EXPECT_FALSE(history.ReadFromDisk(0));
    BalType rate;
    DateType32 start;
    EXPECT_NE(history.GetNextRate(rate, start), 0);
    EXPECT_TRUE(rate.IsEmpty());
    EXPECT_TRUE(history.GetRate(GetSystemDate()).IsEmpty());

    const auto percent = [](std::int64_t whole) { return QntyCreate(true, whole, 0, true); };
    history.Set(CreateDate(7, 1, 2021), percent(90));
    history.Set(LowDate, percent(100));
    history.Set(CreateDate(6, 15, 2021), percent(120));
    history.Set(CreateDate(7, 1, 2021), percent(80));
    ASSERT_TRUE(history.WriteToDisk(0));

    RateHistory stored(RateHistory::companyFactor);
    ASSERT_TRUE(stored.ReadFromDisk(0));
    EXPECT_TRUE(stored.ItemHasRateHistoryData(0));
    EXPECT_FALSE(stored.ItemHasRateHistoryData(1));
    EXPECT_EQ(stored.GetRate(CreateDate(6, 14, 2021)), percent(100));
    stored.GetCurrentRate(rate, start); // today's
    EXPECT_EQ(rate, percent(120));
    EXPECT_EQ(start, CreateDate(6, 15, 2021));
    EXPECT_EQ(stored.GetNextRate(rate, start), 0);
    EXPECT_EQ(rate, percent(80));

    DateType32 *starts, *ends;
    BalType* rates;
    ASSERT_EQ(stored.GetRateHistory(starts, ends, rates), 3);
    const std::unique_ptr<DateType32[]> ownedStarts(starts), ownedEnds(ends);
    const std::unique_ptr<BalType[]> ownedRates(rates);
    EXPECT_EQ(ends[0], CreateDate(6, 14, 2021));
    EXPECT_EQ(ends[1], CreateDate(6, 30, 2021));
    EXPECT_TRUE(ends[2].IsZero());

    EffectiveRate* entries;
    const std::int16_t count = stored.DupRateHistory(entries);
    const std::unique_ptr<EffectiveRate[]> owned(entries);
    RateHistory copy(RateHistory::companyFactor);
    copy.CopyRateHistory(count, entries);
    copy.Remove(CreateDate(7, 1, 2021));
    EXPECT_NE(copy.GetNextRate(rate, start), 0);
    EXPECT_TRUE(start.IsZero());
}
