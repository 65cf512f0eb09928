#include "host/hostbase/query.h"

#include "host/hostbase/storeddate.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/rows.h"
#include "host/storehost/statement.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

// A row source for these tests: kinds 5001 (size below 10), 5002 (the rest), 5003 (all).
struct Thing {
    std::string name;
    std::uint32_t serviceId = 0;
    std::int32_t size = 0;
    DateType32 born;
    bool draft = false;
    BalType amount;
    TimeType hours;
    std::int64_t wide = 0;
};

const RecordTable<Thing>& Things() {
    static const RecordTable<Thing> table(
        "query_thing",
        {
            FieldOf("name", &Thing::name, ColumnId{1}),
            FieldOf("serviceId", &Thing::serviceId, ColumnId{2}).NullWhenZero(),
            FieldOf("size", &Thing::size, ColumnId{3}),
            FieldOf("born", &Thing::born, ColumnId{4}).NullWhenZero(),
            FieldOf("draft", &Thing::draft, ColumnId{5}),
            FieldOf("amount", &Thing::amount, ColumnId{6}).StateQuery(ColumnId{7}),
            FieldOf("hours", &Thing::hours, ColumnId{8}),
            FieldOf("wide", &Thing::wide, ColumnId{10}),
        });
    return table;
}

const bool known = [] {
    RowSource rows{.from = "query_thing q", .record = "q.rec"};
    rows.kinds = {{5001, "q.size < 10"}, {5002, "q.size >= 10"}, {5003, ""}};
    rows.Add(Things().Core(), "q");
    rows.Add(ColumnId{9}, {"q.rec", FieldKind::UInt32});
    rows.withoutDrafts = "q.draft = 0";
    RegisterRows(std::move(rows));
    return true;
}();

constexpr ColumnId name{1}, serviceId{2}, size{3}, born{4}, amount{6}, state{7}, hours{8}, record{5003 * 65536 + 9};

class Query : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_TRUE(known);
        CompanyFile::Create(":memory:");
        Things().Insert({.name = "100%_a", .serviceId = 7, .size = 5, .born = CreateDate(2, 1, 1990)});    // 1
        Things().Insert({.name = "100xya", .size = 50, .amount = BalFromCents(-250), .hours = {3600, 0}}); // 2
        Things().Insert({.name = "b", .serviceId = 9, .size = 5, .amount = refBalEmptyDollar});            // 3
        Things().Insert({.name = "", .serviceId = 12, .size = -3, .draft = true});                         // 4
        Things().Insert({.name = "c", .serviceId = 3, .size = 20, .amount = {BalType::Quantity, 150000}}); // 5
    }
    void TearDown() override { CompanyFile::Close(); }

    static std::vector<std::int32_t> Records(DQEWrapper& query) {
        query.SetSelect(record);
        if (!query.DoQuery().Succeeded()) return {-1};
        std::vector<std::int32_t> found;
        for (bool row = query.First(); row; row = query.Next()) found.push_back(query.GetInt(0));
        return found;
    }
    static std::vector<std::int32_t> Where(ColumnId column, SelectOp op, const QueryValue& value) {
        DQEWrapper query;
        query.SetStatement(column, op, value);
        return Records(query);
    }
    using Found = std::vector<std::int32_t>;
};

TEST_F(Query, ComparesOnlyWhatHasAValue) {
    EXPECT_EQ(Where(serviceId, SelectOp::Equal, 0), Found{});
    EXPECT_EQ(Where(serviceId, SelectOp::NotEqual, 7), (Found{3, 5}));
    EXPECT_EQ(Where(serviceId, SelectOp::AtLeast, 0), (Found{1, 3, 5}));
    EXPECT_EQ(Where(serviceId, SelectOp::Less, 9u), (Found{1, 5}));
    EXPECT_EQ(Where(serviceId, SelectOp::Is, "NULL"), Found{2});
    EXPECT_EQ(Where(serviceId, SelectOp::IsNot, "NULL"), (Found{1, 3, 5}));
    EXPECT_EQ(Where(born, SelectOp::NotEqual, ""), Found{1});
    EXPECT_EQ(Where(born, SelectOp::Greater, CreateDate(1, 31, 1990)), Found{1});
    EXPECT_EQ(Where(hours, SelectOp::Greater, 0), Found{2});
    EXPECT_EQ(Where(size, SelectOp::Equal, serviceId), Found{});
    EXPECT_EQ(Where(serviceId, SelectOp::Less, size), Found{5});
    EXPECT_EQ(Where(record, SelectOp::Equal, ColumnId{77 * 65536 + 9}), (Found{1, 2, 3, 5}));
}

TEST_F(Query, ListTextsAreNumbersInBrackets) {
    EXPECT_EQ(Where(serviceId, SelectOp::In, "(3,7)"), (Found{1, 5}));
    EXPECT_EQ(Where(serviceId, SelectOp::NotIn, "( 3, 7 )"), Found{3});
    EXPECT_EQ(Where(size, SelectOp::In, "(-5, 50)"), Found{2});
    EXPECT_EQ(Where(serviceId, SelectOp::In, "()"), Found{});
    EXPECT_EQ(Where(serviceId, SelectOp::NotIn, "()"), (Found{1, 3, 5}));
    for (const char* bad : {"", "3,7", "(3,7", "(3 7)", "(3,,7)", "(3,)", "(a)", "(3) OR 1=1", "(1);", "(1.5)"}) {
        EXPECT_EQ(Where(serviceId, SelectOp::In, bad), Found{-1}) << bad;
    }
}

TEST_F(Query, TextsAreComparedLiterally) {
    EXPECT_EQ(Where(name, SelectOp::BeginsWith, "100%_"), Found{1});
    EXPECT_EQ(Where(name, SelectOp::BeginsWith, "100"), (Found{1, 2}));
    EXPECT_EQ(Where(name, SelectOp::Equal, "x' OR '1'='1"), Found{});
    EXPECT_EQ(Where(name, SelectOp::Equal, std::string("b")), Found{3});
}

TEST_F(Query, StatementsAreGroupedAsWritten) {
    DQEWrapper query;
    const auto small = query.SetStatement(size, SelectOp::Less, 10);
    const auto big = query.SetStatement(size, SelectOp::Greater, 40);
    const auto either = query.SetStatement(small, SelectOp::Or, big);
    const auto named = query.SetStatement(name, SelectOp::NotEqual, "b");
    query.SetStatement(either, SelectOp::And, named);
    query.SetStatement(record, SelectOp::Greater, 1); // not part of another condition, so it must be true too
    EXPECT_EQ(Records(query), Found{2});
}

TEST_F(Query, KindsCombineAndDraftsAreOptIn) {
    DQEWrapper small, both, drafts;
    small.SetTrans(5001);
    EXPECT_EQ(Records(small), (Found{1, 3}));
    both.SetTrans(5002);
    both.SetTrans(5001);
    EXPECT_EQ(Records(both), (Found{1, 2, 3, 5}));
    drafts.SetTrans(5001);
    drafts.SetTrans(RowKind::WithDrafts);
    EXPECT_EQ(Records(drafts), (Found{1, 3, 4}));
}

TEST_F(Query, SortsAndKeepsRecordOrderAmongEquals) {
    DQEWrapper down, two;
    down.SetSorting(size, DQE::Descending);
    EXPECT_EQ(Records(down), (Found{2, 5, 1, 3}));
    two.SetSorting(size, DQE::Ascending);
    two.SetSorting(name, DQE::Descending);
    EXPECT_EQ(Records(two), (Found{3, 1, 5, 2}));
}

TEST_F(Query, CountsByGroups) {
    DQEWrapper query;
    query.SetSelect(record, DQE::Count);
    query.SetSelect(size);
    query.SetSorting(size, DQE::Ascending);
    ASSERT_TRUE(query.DoQuery().Succeeded());
    Found found;
    for (bool row = query.First(); row; row = query.Next()) {
        found.push_back(query.GetInt(0));
        found.push_back(query.GetInt(1));
    }
    EXPECT_EQ(found, (Found{2, 5, 1, 20, 1, 50}));

    DQEWrapper latest;
    latest.SetTrans(5003);
    latest.SetSelect(born, DQE::Largest);
    latest.SetSorting(born, DQE::Descending);
    ASSERT_TRUE(latest.DoQuery().Succeeded());
    ASSERT_TRUE(latest.First());
    EXPECT_EQ(latest.GetDateType(0), CreateDate(2, 1, 1990));
}

TEST_F(Query, ReadsEveryKindOfColumn) {
    DQEWrapper query;
    query.SetTrans(5003);
    for (ColumnId column : {name, serviceId, born, amount, state, hours}) query.SetSelect(column);
    ASSERT_TRUE(query.DoQuery().Succeeded());

    ASSERT_TRUE(query.First());
    EXPECT_EQ(query.GetText(0), "100%_a");
    EXPECT_EQ(query.GetTransPtrType(1), 7u);
    ASSERT_TRUE(query.Next());
    EXPECT_FALSE(query.HasValue(1));
    EXPECT_EQ(query.GetInt(1), 0);
    EXPECT_TRUE(query.GetDateType(2).IsZero());
    EXPECT_EQ(query.GetBalType(3, 4), BalFromCents(-250));
    EXPECT_EQ(query.GetText(5), "1:00:00");
    ASSERT_TRUE(query.Next());
    EXPECT_TRUE(query.GetBalType(3, 4).IsEmpty());
    EXPECT_TRUE(query.GetBalType(3, DQE::NoStateColumn).HasValue());
    EXPECT_EQ(query.GetText(5), "");
    ASSERT_TRUE(query.Next());
    EXPECT_EQ(query.GetText(0), "c");
    EXPECT_DOUBLE_EQ(Bal2Double(query.GetRate(3, 4, 4)), 1.5);
    EXPECT_FALSE(query.Next());
    EXPECT_EQ(query.GetText(0), "");
    ASSERT_TRUE(query.Last());
    EXPECT_EQ(query.GetText(0), "c");
    ASSERT_TRUE(query.Prev());
    EXPECT_EQ(query.GetText(0), "b");
}

TEST_F(Query, ResultIsACopyOfManyRows) {
    for (std::int32_t i = 0; i < 10000; ++i) {
        Things().Insert({.name = std::string(i % 7, 'x'),
                         .serviceId = i % 3 ? 4000000000u + i : 0,
                         .size = -i,
                         .wide = std::int64_t{i} << 33});
    }
    DQEWrapper query;
    query.SetTrans(5003);
    for (ColumnId column : {record, name, serviceId, size, ColumnId{10}}) query.SetSelect(column);
    query.SetStatement(record, SelectOp::Greater, 5);
    ASSERT_TRUE(query.DoQuery().Succeeded());
    RunSql("DELETE FROM query_thing");
    std::int32_t i = 0;
    for (bool row = query.First(); row; row = query.Next(), ++i) {
        ASSERT_EQ(query.GetInt(0), i + 6);
        ASSERT_EQ(query.GetText(1).GetLength(), static_cast<std::uint64_t>(i % 7));
        ASSERT_EQ(query.HasValue(2), i % 3 != 0);
        ASSERT_EQ(query.GetUnsignedLong(2), i % 3 ? 4000000000u + i : 0);
        ASSERT_EQ(query.GetInt(3), -i);
        ASSERT_EQ(query.GetBalType(4, DQE::NoStateColumn).value, std::int64_t{i} << 33);
    }
    EXPECT_EQ(i, 10000);
}

TEST_F(Query, ExistsOnlyGivesOneRow) {
    DQEWrapper query;
    query.SetExistsOnly();
    EXPECT_EQ(Records(query), Found{1});
    EXPECT_TRUE(query.ResultExists());
}

TEST_F(Query, ALimitKeepsTheFirstRowsOfTheOrder) {
    DQEWrapper all, limited, none;
    for (DQEWrapper* query : {&all, &limited}) query->SetSorting(size, DQE::Descending);
    limited.SetLimit(2);
    none.SetLimit(0);
    Found first = Records(all);
    ASSERT_GT(first.size(), 2u);
    first.resize(2);
    EXPECT_EQ(Records(limited), first);
    EXPECT_EQ(Records(none), Found{});
}

TEST_F(Query, FailsForInvalidQueriesAndStoreErrors) {
    DQEWrapper kind, column, mixed, nothing;
    kind.SetTrans(4999);
    EXPECT_EQ(Records(kind), Found{-1});
    column.SetTrans(5003);
    EXPECT_FALSE(column.SetSelect(ColumnId{60000}).Succeeded());
    EXPECT_EQ(Records(column), Found{-1});
    EXPECT_FALSE(column.ResultExists());
    mixed.SetTrans(5003);
    mixed.SetStatement(size, SelectOp::Is, "null");
    EXPECT_EQ(Records(mixed), Found{-1});
    const ReadWatch reads;
    EXPECT_FALSE(nothing.DoQuery().Succeeded());
    EXPECT_TRUE(reads.Failed());

    FailQuery(QueryFailure::Fails, 1);
    EXPECT_EQ(Where(size, SelectOp::Equal, 50), Found{2});
    EXPECT_EQ(Where(size, SelectOp::Equal, 50), Found{-1});
    FailQuery(QueryFailure::Throws);
    EXPECT_THROW(Where(size, SelectOp::Equal, 50), std::exception);
    CompanyFile::Close();
    EXPECT_EQ(Where(size, SelectOp::Equal, 50), Found{-1});
}

} // namespace
