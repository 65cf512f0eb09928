#include "sync/paycheckonlinedata.h"

#include "foundation/deletedlogs.h"
#include "host/cannedqueries/cannedqueries.h"
#include "host/storehost/statement.h"
#include "tests/fixture/fixture.h"

#include <gmock/gmock.h>

namespace {

using EmployeeManagement::PaycheckOnlineData;
using Paychecks = std::vector<EmployeeManagement::PaycheckUsageTransRecNum>;

class OnlineData : public BakeryTest {
public:
    OnlineData() { Statement("UPDATE trans SET onlineState = 1 WHERE view = 20").Step(); }
    Util::Status Query(std::int32_t kind, std::uint32_t sendState = 1) {
        return PaycheckOnlineData().GetPaycheckRecNums(paychecks, kind, sendState);
    }
    Paychecks paychecks;
};

TEST_F(OnlineData, EachKindRunsItsQuery) {
    using testing::Pair;
    const std::pair sendState("paramItemSendState", "1"), depositItem("paramDDSpecialCode", "13");
    const struct {
        const char* query;
        const char* isVoid; // null if the query has no such parameter
    } kinds[] = {
        {"RegularOrVoidedPaychecks", "0"},
        {"RegularAndVoidPaychecks", nullptr},
        {"RegularOrVoidedPaychecks", "1"},
        {"DirectDepositOrVoidedPaychecks", "0"},
        {"DirectDepositAndVoidPaychecks", nullptr},
        {"DirectDepositOrVoidedPaychecks", "1"},
        {"AllRegularAndDirectDepositOrVoidedPaychecks", "0"},
        {"AllRegularAndDirectDepositOrVoidedPaychecks", "1"},
        {"AllPaychecks", "0"}};
    for (std::int32_t kind = 0; kind < std::ssize(kinds); ++kind) {
        EXPECT_TRUE(Query(kind).Succeeded()) << kind;
        std::map<std::string, std::string, std::less<>> expected{sendState, depositItem};
        if (kinds[kind].isVoid) expected["paramItemIsVoid"] = kinds[kind].isVoid;
        EXPECT_EQ(DQE::LastCannedParameters(kinds[kind].query), expected) << kind;
    }
    for (const std::int32_t unknown : {-1, 9}) EXPECT_EQ(Query(unknown).GetCode(), Util::Status::UnknownKind);
}

TEST_F(OnlineData, PaychecksComeWithTheirOwnLines) {
    const Util::Status found = Query(PaycheckOnlineData::All);
    EXPECT_EQ(found.GetCode(), Util::Status::Done);
    Statement stored("SELECT t.rec, l.rec FROM trans t JOIN line l ON l.trans = t.rec AND l.position = 0 "
                     "WHERE t.view = 20 ORDER BY t.rec");
    for (const auto& paycheck : paychecks) {
        ASSERT_TRUE(stored.Step());
        EXPECT_EQ(paycheck.masterRecNum, stored.Int(0));
        EXPECT_EQ(paycheck.targRecNum, stored.Int(1));
    }
    EXPECT_FALSE(stored.Step());
    EXPECT_EQ(found.GetStatusMessage(), "Found a total of " + std::to_string(paychecks.size()) + " paychecks");

    EXPECT_EQ(Query(PaycheckOnlineData::All, 2).GetCode(), Util::Status::NothingToDo);
    EXPECT_TRUE(paychecks.empty());
}

TEST_F(OnlineData, AFailedQueryIsNotAnEmptyResult) {
    DQE::SetCannedFault("AllPaychecks", DQE::CannedFault::EmptyColumn, 1);
    EXPECT_EQ(Query(PaycheckOnlineData::All).GetCode(), Util::Status::Failure);
    DQE::SetCannedFault("AllPaychecks", DQE::CannedFault::Unknown);
    EXPECT_EQ(Query(PaycheckOnlineData::All).GetCode(), Util::Status::Failure);
    DQE::SetCannedFault("AllPaychecks", DQE::CannedFault::RunFails);
    EXPECT_FALSE(Query(PaycheckOnlineData::All).Succeeded());
}

TEST_F(OnlineData, OnlyPaychecksAreReadFromTheDeletionLog) {
    std::vector<std::uint32_t> ids{7};
    CWendraDeletedItemsLog log;
    log.AppendEmp(3);
    PaycheckOnlineData data;
    EXPECT_EQ(data.GetDeletedPaycheckIDs(ids).GetCode(), Util::Status::NothingToDo);
    EXPECT_TRUE(ids.empty());
    log.AppendPaycheck(40000);
    log.AppendPaycheck(12);
    const Util::Status found = data.GetDeletedPaycheckIDs(ids);
    EXPECT_EQ(found.GetStatusMessage(), "Found 2 deleted paychecks for usage reporting");
    EXPECT_THAT(ids, testing::ElementsAre(40000u, 12u));
    data.ClearDeletedItems();
    EXPECT_EQ(log.FirstEmp(), 0);
}

} // namespace
