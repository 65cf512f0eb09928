#include "host/storehost/recordtable.h"

#include "host/storehost/statement.h"
#include "host/storehost/storefailures.h"
#include "host/storehost/transactionguards.h"
#include "tests/storehost/sample.h"

#include <gtest/gtest.h>

#include <deque>
#include <limits>

namespace {
struct InMemory : testing::Test {
    InMemory() {
        Samples();
        CompanyFile::Create(":memory:");
    }
    ~InMemory() override {
        ClearRefusals();
        CompanyFile::Close();
    }
};
using RecordTables = InMemory;

SampleRecord Full() {
    SampleRecord record;
    record.name = "Müller \"x\"'; DROP TABLE sample;";
    record.code = std::string("a\0b", 3);
    record.serviceId = std::numeric_limits<std::uint32_t>::max();
    record.small = -32768;
    record.big = std::numeric_limits<std::int64_t>::min();
    record.colour = Colour::Blue;
    record.hidden = true;
    record.amount = {BalType::Quantity | BalType::Percentage, -123456789012345};
    record.hours = {-1, 0};
    record.bits = {1, 0, 255, 0, 0, 0, 0, 0, 0, 7};
    record.entries = {{-1, {0, 12345}, "one", {}, std::numeric_limits<std::int64_t>::min()},
                      {std::numeric_limits<std::int32_t>::max(), {}, std::string(300, 'x'), {}, 1}};
    return record;
}

TEST_F(RecordTables, RecordsRoundTrip) {
    for (const SampleRecord& record : {Full(), SampleRecord{}}) {
        const std::uint32_t number = Samples().Insert(record);
        SampleRecord back = Full(); // every old value must be overwritten
        ASSERT_TRUE(Samples().Load(number, back));
        EXPECT_TRUE(Samples().Equal(record, back));
        EXPECT_EQ(back.code, record.code);
        EXPECT_EQ(back.entries.size(), record.entries.size());
    }
}

TEST_F(RecordTables, LoadEachReadsInOrderOrThrows) {
    const std::uint32_t full = Samples().Insert(Full()), empty = Samples().Insert({});
    const auto load = [](const char* where) {
        std::deque<SampleRecord> records;
        Samples().LoadEach(where, 0, [&](std::uint32_t) -> SampleRecord& { return records.emplace_back(Full()); });
        return records;
    };
    const std::deque<SampleRecord> records = load("rec > ? ORDER BY rec DESC");
    ASSERT_EQ(records.size(), 2u);
    EXPECT_TRUE(Samples().Equal(records[0], {}));
    EXPECT_TRUE(Samples().Equal(records[1], Full()));
    EXPECT_THROW(load("rec > ? ORDER BY -rec"), StoreError) << "no index has this order";

    Refuse(StoreOperation::Read, {.table = "sample", .record = full});
    EXPECT_THROW(load("rec > ?"), StoreError);
    ClearRefusals();
    RunSql("UPDATE sample SET hidden = 2 WHERE rec = ?", empty);
    EXPECT_THROW(load("rec > ?"), StoreError);
}

TEST_F(RecordTables, StoreOnlyWhatHasChanged) {
    const SampleRecord before = Full();
    const std::uint32_t number = Samples().Insert(before);
    SampleRecord ours = before;
    ours.amount.value = 5;
    ours.entries.pop_back();
    RunSql("UPDATE sample SET name = 'theirs', serviceid = NULL WHERE rec = ?", number);
    EXPECT_TRUE(Samples().Update(number, before, ours));
    SampleRecord now;
    Samples().Load(number, now);
    EXPECT_EQ(now.name, "theirs");
    EXPECT_EQ(now.serviceId, 0u);
    EXPECT_EQ(now.amount.value, 5);
    EXPECT_EQ(now.amount.flags, before.amount.flags);
    EXPECT_EQ(now.entries.size(), 1u);

    EXPECT_TRUE(Samples().Update(number, now, now));
    EXPECT_FALSE(Samples().Update(number + 1, now, now));
    EXPECT_FALSE(Samples().Update(number + 1, before, ours));
}

TEST_F(RecordTables, MergeTheChangesOfTwoUsers) {
    const SampleRecord before = Full();
    SampleRecord mine = before, fresh = before;
    mine.name = "mine";
    mine.entries[0].note = "mine";
    fresh.name = fresh.code = "fresh";
    fresh.hours = {};
    const SampleRecord merged = Samples().Merge(before, mine, fresh);
    EXPECT_EQ(merged.name, "mine");
    EXPECT_EQ(merged.code, "fresh");
    EXPECT_FALSE(merged.hours.HasValue());
    EXPECT_EQ(merged.entries[0].note, "mine");
    EXPECT_FALSE(Samples().Equal(before, mine));
}

TEST_F(RecordTables, NumbersAreNotUsedAgain) {
    EXPECT_EQ(Samples().Last(), 0u);
    EXPECT_EQ(Samples().Insert({}), 1u);
    EXPECT_EQ(Samples().Insert({}, 7), 7u);
    EXPECT_EQ(Samples().Insert({}, 7), 0u); // the number is in use
    EXPECT_NE(CompanyFile::LastError(), "");
    EXPECT_TRUE(Samples().Delete(7));
    EXPECT_FALSE(Samples().Delete(7));
    EXPECT_EQ(Samples().Insert({}), 8u);
    EXPECT_EQ(Samples().Last(), 8u);
    EXPECT_EQ(Samples().Count(), 2u);
}

// 300 records are more than any walk reads ahead.
TEST_F(RecordTables, WalksNestAndSeeTheirOwnChanges) {
    for (int i = 1; i <= 300; ++i) {
        SampleRecord record;
        record.big = i;
        record.hidden = i % 3 == 0;
        Samples().Insert(record);
    }
    SampleRecord outer, inner;
    std::int64_t sum = 0;
    int steps = 0;
    for (std::uint32_t at = 0; (at = Samples().LoadNext(at, outer, "hidden = 1")) != 0;) {
        EXPECT_EQ(outer.big, at);
        if (at % 60 == 0) {
            for (std::uint32_t in = 0; (in = Samples().LoadNext(in, inner)) != 0;) sum += inner.big;
        }
        ++steps;
    }
    EXPECT_EQ(steps, 100);
    EXPECT_EQ(sum, 5 * 300 * 301 / 2);

    // Changes records on both sides of the walk's position.
    std::vector<std::uint32_t> visited;
    for (std::uint32_t at = 0; (at = Samples().LoadNext(at, outer)) != 0;) {
        visited.push_back(at);
        if (at == 100) RunSql("DELETE FROM sample WHERE rec BETWEEN 100 AND 295");
        if (at == 298) Samples().Insert({});
        if (at == 299) {
            RollbackOnExit undone;
            RunSql("DELETE FROM sample");
            EXPECT_EQ(Samples().LoadNext(at, inner), 0u);
        }
    }
    EXPECT_EQ(visited.size(), 106u);
    EXPECT_EQ(visited.back(), 301u);
}

// Loads in ascending order read ahead too; a gap must stay a gap, and a change must show.
TEST_F(RecordTables, LoadInOrderWithGaps) {
    SampleRecord record;
    for (int i = 1; i <= 400; ++i) {
        record.big = i;
        Samples().Insert(record);
    }
    RunSql("DELETE FROM sample WHERE rec % 7 = 0");
    for (std::uint32_t number = 1; number <= 410; ++number) {
        if (number == 200) RunSql("UPDATE sample SET big = -big WHERE rec > 200");
        const bool there = number <= 400 && number % 7 != 0;
        ASSERT_EQ(Samples().Load(number, record), there) << number;
        if (!there) continue;
        ASSERT_EQ(record.big, number > 200 ? -std::int64_t{number} : std::int64_t{number});
    }
}

TEST_F(RecordTables, FindAndStoreNothingWithoutAFile) {
    CompanyFile::Close();
    SampleRecord record;
    EXPECT_EQ(Samples().Insert(record), 0u);
    EXPECT_FALSE(Samples().Update(1, record, Full()));
    EXPECT_FALSE(Samples().Load(1, record));
    EXPECT_EQ(Samples().LoadNext(0, record), 0u);
    EXPECT_EQ(Samples().Count() + Samples().Last(), 0u);
    EXPECT_THROW(RunSql("DELETE FROM sample"), StoreError);
}

TEST_F(RecordTables, CanBeRefusedByATest) {
    Samples().Insert({});
    Samples().Insert({});
    SampleRecord record;
    EXPECT_TRUE(Samples().Load(2, record));
    Refuse(StoreOperation::Read, {.table = "sample", .record = 2}, 2);
    EXPECT_TRUE(Samples().Load(1, record));
    EXPECT_THROW(Samples().Load(2, record), StoreError);
    EXPECT_THROW(Samples().LoadNext(1, record), StoreError);
    EXPECT_EQ(Samples().LoadNext(1, record), 2u);
    Refuse(StoreOperation::Write, {.table = "other"});
    Refuse(StoreOperation::Write, {.table = "sample"}, 3);
    EXPECT_EQ(Samples().Insert(record), 0u);
    EXPECT_FALSE(Samples().Update(1, record, Full()));
    EXPECT_FALSE(Samples().Delete(1));
    EXPECT_TRUE(Samples().Delete(1));
}

TEST_F(RecordTables, AFailureWatchSeesARefusedWriteBeginOrCommit) {
    const auto insert = [] {
        RollbackOnExit transaction;
        return transaction && Samples().Insert({}) != 0 && transaction.Commit();
    };
    for (const StoreOperation operation : {StoreOperation::Begin, StoreOperation::Write, StoreOperation::End}) {
        SCOPED_TRACE(static_cast<std::int32_t>(operation));
        const FailureWatch watch;
        Refuse(operation, {}, 1, lockHeldElsewhere, /*skip=*/1);
        EXPECT_TRUE(insert());
        EXPECT_FALSE(watch.Failed());
        EXPECT_FALSE(insert());
        EXPECT_TRUE(watch.Failed());
    }
}

TEST_F(RecordTables, RegisteredLateAreCreatedInTheOpenFile) {
    struct Late {
        std::string text;
    };
    const RecordTable<Late> table("late", {FieldOf("text", &Late::text)});
    EXPECT_EQ(table.Insert({"now"}), 1u);
}

TEST_F(RecordTables, StatementsOutliveTheirFile) {
    Samples().Insert({});
    Statement statement("SELECT rec FROM sample WHERE rec > ?");
    statement.Bind(1, 0);
    EXPECT_TRUE(statement.Step());
    EXPECT_EQ(statement.Int(0), 1);
    EXPECT_FALSE(statement.Step());
    EXPECT_FALSE(statement.Step());
    statement.Bind(1, 0);
    EXPECT_TRUE(statement.Step());
    CompanyFile::Create(":memory:");
    EXPECT_THROW(statement.Step(), StoreError);
    EXPECT_EQ(statement.Int(0), 0);
}
} // namespace
