#include "host/cannedqueries/cannedqueries.h"

#include "host/hostbase/storeddate.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/rows.h"

#include <gtest/gtest.h>

#include <memory>
#include <vector>

namespace {

// Paycheck tables for these tests. They are registered last, so the queries use them.
struct Check {
    std::int32_t state = 1;
    bool isVoid = false;
    std::uint32_t serviceId = 0;
    DateType32 date = CreateDate(3, 15, 2024);
    std::uint32_t createdAt = 0;
    bool draft = false;
    std::int32_t everSent = 1;
};
struct CheckLine {
    std::uint32_t check = 0;
    std::int32_t position = 0;
    std::uint32_t payItem = 0;
    std::uint32_t employee = 0;
};
struct Item {
    std::int16_t special = 0;
};

const RecordTable<Check>& Checks() {
    static const RecordTable<Check> table(
        "canned_check",
        {
            FieldOf("state", &Check::state, Col::OnlineState),
            FieldOf("isVoid", &Check::isVoid, Col::IsVoid),
            FieldOf("serviceId", &Check::serviceId, Col::ServiceId).NullWhenZero(),
            FieldOf("date", &Check::date, Col::Date),
            FieldOf("createdAt", &Check::createdAt, Col::CreatedAt),
            FieldOf("draft", &Check::draft),
            FieldOf("everSent", &Check::everSent, Col::EverSent),
        });
    return table;
}
const RecordTable<CheckLine>& CheckLines() {
    static const RecordTable<CheckLine> table(
        "canned_line",
        {
            FieldOf("check", &CheckLine::check),
            FieldOf("position", &CheckLine::position),
            FieldOf("payItem", &CheckLine::payItem, Col::PayItem).NullWhenZero(),
            FieldOf("employee", &CheckLine::employee, Col::Employee).NullWhenZero(),
        });
    return table;
}
const RecordTable<Item>& Items() {
    static const RecordTable<Item> table("canned_item", {FieldOf("special", &Item::special, Col::SpecialItem)});
    return table;
}

const bool known = [] {
    RowSource rows{.from = "canned_line l JOIN canned_check c ON c.rec = l.\"check\"", .record = "l.rec"};
    rows.kinds = {{RowKind::Paychecks, "l.position = 0"}, {RowKind::PaycheckLines, "l.position > 0"}};
    rows.Add(Checks().Core(), "c");
    rows.Add(CheckLines().Core(), "l");
    rows.Add(Col::EffectiveDate, {"c.date", FieldKind::UInt32});
    rows.Add(Col::Line, {"l.rec", FieldKind::UInt32});
    rows.Add(Col::Transaction, {"c.rec", FieldKind::UInt32});
    rows.withoutDrafts = "c.draft = 0";
    RegisterRows(std::move(rows));

    RowSource items{.from = "canned_item i", .record = "i.rec", .kinds = {{RowKind::PayItems, ""}}};
    items.Add(Items().Core(), "i");
    items.Add(Col::PayItem, {"i.rec", FieldKind::UInt32});
    RegisterRows(std::move(items));
    return true;
}();

class CannedQueries : public testing::Test {
protected:
    using Found = std::vector<std::int32_t>;
    using Parameters = std::vector<std::pair<const char*, const char*>>;

    void SetUp() override {
        ASSERT_TRUE(known);
        CompanyFile::Create(":memory:");
        CheckLines().Insert({}, 100); // line numbers are far from those of the checks
        CheckLines().Delete(100);
        m_wages = Items().Insert({0});
        m_deposit = Items().Insert({13});
        Add({.serviceId = 10, .createdAt = 900}, false, 1);                                 // 1
        Add({.serviceId = 30, .createdAt = 500}, true, 2);                                  // 2
        Add({.isVoid = true, .serviceId = 31, .createdAt = 700}, false, 1);                 // 3
        Add({.isVoid = true, .createdAt = 100}, true, 3);                                   // 4
        Add({.state = 2, .serviceId = 40}, false, 4);                                       // 5
        Add({.draft = true}, false, 5);                                                     // 6
        Add({.serviceId = 50, .date = CreateDate(12, 31, 2022), .createdAt = 50}, true, 6); // 7
    }
    void TearDown() override {
        DQE::ClearCannedFaults();
        CompanyFile::Close();
    }

    void Add(const Check& check, bool direct, std::uint32_t employee) {
        const std::uint32_t number = Checks().Insert(check);
        CheckLines().Insert({number, 0, 0, employee});
        CheckLines().Insert({number, 1, m_wages, employee});
        if (direct) CheckLines().Insert({number, 2, m_deposit, employee});
    }

    // Returns the first column of every row, or {-1} if the query failed.
    static Found Run(const char* name, const Parameters& parameters) {
        const std::unique_ptr<DQE::IDBDynamicCannedQuery> query(DQE::DQEFactory::GetDQECannedObject(nullptr, name));
        for (const auto& [key, text] : parameters) EXPECT_TRUE(query->SetParameter(key, text).Succeeded()) << key;
        if (!query->Execute().Succeeded()) return {-1};
        const std::unique_ptr<DQE::IDBResultSet> rows(query->GetResultSet());
        Found found;
        for (DQE::IDBRow* row = rows ? rows->First() : nullptr; row; row = rows->Next()) {
            found.push_back(row->GetColumn(0)->GetInt());
        }
        return found;
    }

    std::uint32_t m_wages = 0, m_deposit = 0;
};

TEST_F(CannedQueries, DistinguishRegularFromDirectDeposit) {
    const auto with = [](const char* state, const char* isVoid) {
        return Parameters{{"paramItemSendState", state}, {"paramItemIsVoid", isVoid}, {"paramDDSpecialCode", "13"}};
    };
    EXPECT_EQ(Run("RegularOrVoidedPaychecks", with("1", "0")), Found{1});
    EXPECT_EQ(Run("RegularOrVoidedPaychecks", with("1", "1")), Found{3});
    EXPECT_EQ(Run("RegularAndVoidPaychecks", with("1", "0")), (Found{1, 3}));
    EXPECT_EQ(Run("DirectDepositOrVoidedPaychecks", with("1", "0")), (Found{2, 7}));
    EXPECT_EQ(Run("DirectDepositAndVoidPaychecks", with("1", "0")), (Found{2, 4, 7}));
    EXPECT_EQ(Run("AllRegularAndDirectDepositOrVoidedPaychecks", with("1", "1")), (Found{3, 4}));
    EXPECT_EQ(Run("AllPaychecks", with("1", "0")), (Found{1, 2, 3, 4, 7}));
    EXPECT_EQ(Run("AllPaychecks", with("2", "0")), Found{5});
}

TEST_F(CannedQueries, RowsNameThePaycheckAndItsOwnLine) {
    const std::unique_ptr<DQE::IDBDynamicCannedQuery> query(
        DQE::DQEFactory::GetDQECannedObject(nullptr, "AllPaychecks"));
    query->SetParameter("paramItemSendState", "2");
    ASSERT_TRUE(query->Execute().Succeeded());
    const std::unique_ptr<DQE::IDBResultSet> rows(query->GetResultSet());
    DQE::IDBRow* row = rows->First();
    ASSERT_TRUE(row);
    CheckLine line;
    ASSERT_TRUE(CheckLines().Load(row->GetColumn(1)->GetInt(), line));
    EXPECT_EQ(line.check, 5u);
    EXPECT_EQ(line.position, 0);
    EXPECT_EQ(row->GetColumn(2), nullptr);
    EXPECT_EQ(rows->Next(), nullptr);
}

TEST_F(CannedQueries, FindTheOldestUnsentPaycheck) {
    EXPECT_EQ(Run("FindOldestUnsentPaycheck", {{"svcActiveTms", "600"}, {"paramDDSpecialCode", "13"}}), Found{700});
    EXPECT_EQ(Run("FindOldestUnsentPaycheck", {{"svcActiveTms", "901"}, {"paramDDSpecialCode", "13"}}), Found{});
}

TEST_F(CannedQueries, FindWhatWaitsToBeSent) {
    const Parameters parameters = {
        {"lastValidSvcDate", "2023-01-01"}, {"nextServerPaycheckId", "30"}, {"paramDDSpecialCode", "13"}};
    EXPECT_EQ(Run("ExistsPaychecksToSendForOstrelService", parameters), (Found{2, 3}));
    EXPECT_EQ(Run("ExistsPaychecksToSendForNonOstrelService", parameters), Found{2});
    EXPECT_EQ(Run("EmployeesThatHavePaychecksToSend", {{"lastValidSvcDate", "2023-01-01"}}), (Found{1, 2, 3}));

    // The service's next ID has passed these without a confirmation. One without an ID cannot be sent.
    Add({.serviceId = 11, .everSent = 0}, true, 1);  // 8
    Add({.serviceId = 12, .everSent = 2}, false, 1); // 9
    Add({.everSent = 0}, true, 1);
    EXPECT_EQ(Run("ExistsPaychecksToSendForOstrelService", parameters), (Found{2, 3, 8, 9}));
    EXPECT_EQ(Run("ExistsPaychecksToSendForNonOstrelService", parameters), (Found{2, 8}));
}

TEST_F(CannedQueries, ResetLeavesSentPaychecksAlone) {
    const std::unique_ptr<DQE::IDBDynamicCannedQuery> query(
        DQE::DQEFactory::GetDQECannedObject(nullptr, "ResetOnlineState_Paychecks"));
    query->SetParameter("paramDateBefore", "2024-03-15");
    Refuse(StoreOperation::Write, {.table = "canned_check"});
    EXPECT_FALSE(query->Execute().Succeeded());
    ClearRefusals();
    ASSERT_TRUE(query->Execute().Succeeded());
    EXPECT_EQ(query->GetResultSet(), nullptr);
    EXPECT_EQ(Run("AllPaychecks", {{"paramItemSendState", "0"}}), Found{7});
    query->SetParameter("paramDateBefore", "2025-01-01");
    ASSERT_TRUE(query->Execute().Succeeded());
    EXPECT_EQ(Run("AllPaychecks", {{"paramItemSendState", "2"}}), Found{5});
}

TEST_F(CannedQueries, FailForBadNamesAndParameters) {
    EXPECT_EQ(DQE::DQEFactory::GetDQECannedObject(nullptr, "Unknown"), nullptr);
    const std::unique_ptr<DQE::IDBDynamicCannedQuery> query(
        DQE::DQEFactory::GetDQECannedObject(nullptr, "AllPaychecks"));
    EXPECT_FALSE(query->SetParameter("paramOther", "1").Succeeded());
    EXPECT_TRUE(query->SetParameter("svcActiveTms", "x").Succeeded()); // a parameter of another query
    EXPECT_FALSE(query->Execute().Succeeded());                        // its own parameter is missing
    EXPECT_EQ(Run("AllPaychecks", {{"paramItemSendState", "1 OR 1"}}), Found{-1});
    EXPECT_EQ(Run("EmployeesThatHavePaychecksToSend", {{"lastValidSvcDate", ""}}), Found{-1});
    CompanyFile::Close();
    EXPECT_EQ(Run("AllPaychecks", {{"paramItemSendState", "1"}}), Found{-1});
}

} // namespace
