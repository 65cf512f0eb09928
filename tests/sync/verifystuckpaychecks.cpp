#include "sync/verifystuckpaychecks.h"

#include "app/example/services.h"
#include "host/cannedqueries/cannedqueries.h"
#include "host/hostbase/query.h"
#include "host/journalengine/checkpoint.h"
#include "host/small/eventbeacon.h"
#include "host/storehost/filemgr.h"
#include "host/storehost/refuse.h"
#include "host/storehost/statement.h"
#include "service/psdates.h"
#include "sync/paycheckchange.h"
#include "tests/fixture/fixture.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using Kind = ProblemCheckpoint::Kind;
constexpr char resetQuery[] = "ResetOnlineState_Paychecks";

// Six paychecks wait: four direct deposits and two checks.
class StuckPaychecks : public BakeryTest {
public:
    StuckPaychecks() {
        example::GiveServices();
        for (const std::uint32_t record : Waiting()) {
            TransTag paycheck;
            TransTag::ReadTrans(record, &paycheck);
            (HasDirectDepositTarget(paycheck) ? deposits : checks).push_back(record);
        }
        TrackingLines::Clear();
    }

    static std::vector<std::uint32_t> Waiting() {
        std::vector<std::uint32_t> records;
        for (Statement all("SELECT rec FROM trans WHERE view = 20 AND onlineState = 1"); all.Step();)
            records.push_back(static_cast<std::uint32_t>(all.Int(0)));
        return records;
    }
    static bool Waits(std::uint32_t record) { return std::ranges::count(Waiting(), record) == 1; }
    static std::int64_t MarkOf(std::uint32_t record) {
        Statement mark("SELECT payrollEverSent FROM trans WHERE rec = " + std::to_string(record));
        mark.Step();
        return mark.Int(0);
    }
    static void ClearID(std::uint32_t record) { RunSql("UPDATE trans SET payrollServiceID = 0 WHERE rec = ?", record); }
    static void BackDate(std::uint32_t record, std::uint8_t mark, std::int32_t days = 1) {
        RunSql("UPDATE trans SET date = ?1, payrollDate = ?1, payrollEverSent = ?2 WHERE rec = ?3",
               DateAdd(PSGetLastValidServiceDate(), -days).Raw(), mark, record);
    }
    static std::vector<Kind> TakeFindings() {
        std::vector<Kind> kinds;
        for (const auto& finding : ProblemCheckpoint::Findings()) kinds.push_back(finding.kind);
        ProblemCheckpoint::ClearFindings();
        return kinds;
    }
    static std::vector<std::string> Tracked() {
        std::vector<std::string> lines;
        for (const TrackingLine& line : TrackingLines::All()) lines.push_back(line.text);
        return lines;
    }

    std::vector<std::uint32_t> deposits, checks;
};

TEST_F(StuckPaychecks, OnlyThoseThatCanNeverBeAcceptedLeaveTheSend) {
    EXPECT_FALSE(VerifyStuckPaychecks(false));
    EXPECT_FALSE(VerifyStuckPaychecks(true));
    EXPECT_THAT(TakeFindings(), ElementsAre());

    ClearID(checks.at(0));
    RunSql("UPDATE trans SET payrollServiceID = NULL WHERE rec = ?", checks.at(1));
    ClearID(deposits.at(0));
    BackDate(deposits.at(1), SentUnanswered, 0);
    BackDate(deposits.at(2), NeverSent);
    BackDate(deposits.at(3), SentUnanswered);
    EXPECT_TRUE(VerifyStuckPaychecks(false));
    EXPECT_THAT(TakeFindings(), ElementsAre(Kind::Problem, Kind::Problem));
    EXPECT_EQ(Waiting().size(), 6u);

    EXPECT_FALSE(VerifyStuckPaychecks(true));
    EXPECT_THAT(TakeFindings(), ElementsAre(Kind::Problem, Kind::Fixed, Kind::Fixed, Kind::Problem, Kind::Fixed));
    EXPECT_THAT(Waiting(), ElementsAre(deposits[0], deposits[1]));
    EXPECT_EQ(MarkOf(deposits[1]), SentUnanswered);
    EXPECT_EQ(MarkOf(deposits[2]), NeverSent);
    EXPECT_EQ(MarkOf(deposits[3]), EverSent);
    EXPECT_THAT(Tracked(), ElementsAre("Event=Payroll_OTS_Fix, EventType=OTS_NonDD_Paychecks_Fix, Status=Cleared",
                                       "Event=Payroll_OTS_Fix, EventType=OTS_DD_Paychecks_Fix, Status=Cleared"));
    EXPECT_TRUE(HeldLocks().empty());
}

TEST_F(StuckPaychecks, ADepositStaysWhenTheDepositsCannotBeRead) {
    ClearID(deposits.at(0));
    FailQuery(QueryFailure::Fails);
    VerifyStuckPaychecks(true);
    EXPECT_TRUE(log.Has("while retrieving older paychecks"));
    Refuse(StoreOperation::Read, {.table = "pay_item"}, -1);
    VerifyStuckPaychecks(true);
    EXPECT_TRUE(Waits(deposits[0]));
}

TEST_F(StuckPaychecks, ALockedPaycheckIsLeftAndTheOthersAreRepaired) {
    for (const std::uint32_t record : checks) ClearID(record);
    Refuse(StoreOperation::Lock, {.record = checks.at(0), .lock = LockKind::Transaction});
    EXPECT_FALSE(VerifyStuckPaychecks(true)); // true only when both kinds fail
    EXPECT_THAT(TakeFindings(), ElementsAre(Kind::Problem, Kind::NotFixed, Kind::Fixed));
    EXPECT_TRUE(Waits(checks[0]));
    EXPECT_FALSE(Waits(checks[1]));

    BackDate(deposits.at(0), SentUnanswered);
    Refuse(StoreOperation::Lock, {.lock = LockKind::Transaction}, -1);
    TrackingLines::Clear();
    EXPECT_TRUE(VerifyStuckPaychecks(true));
    EXPECT_THAT(Tracked(), ElementsAre(HasSubstr("Status=Failed"), HasSubstr("Status=Failed")));
}

TEST_F(StuckPaychecks, AFailedRepairOfOldPaychecksChangesNothing) {
    BackDate(deposits.at(0), SentUnanswered);
    BackDate(deposits.at(1), SentUnanswered);
    const std::function<void()> causes[] = {
        [] { DQE::SetCannedFault(resetQuery, DQE::CannedFault::Unknown); },
        [] { DQE::SetCannedFault(resetQuery, DQE::CannedFault::RunFails); },
        [] { Refuse(StoreOperation::Begin); },
        [] { Refuse(StoreOperation::End, {}, -1); },
        [&] { Refuse(StoreOperation::Lock, {.record = deposits[1], .lock = LockKind::Transaction}); },
    };
    for (const auto& cause : causes) {
        SCOPED_TRACE(&cause - causes);
        cause();
        VerifyStuckPaychecks(true);
        DQE::ClearCannedFaults();
        ClearRefusals();
        EXPECT_EQ(TakeFindings().back(), Kind::NotFixed);
        EXPECT_EQ(Waiting().size(), 6u);
        EXPECT_EQ(MarkOf(deposits[0]), SentUnanswered);
    }
}

TEST_F(StuckPaychecks, AnIndexFileIsNotChecked) {
    ClearID(checks.at(0));
    DBMgr::TheConnection().kind = DBMgr::OldIndexFile;
    EXPECT_FALSE(VerifyStuckPaychecks(false));
}

TEST_F(StuckPaychecks, ChangePaycheckSaysWhyNothingChanged) {
    const auto unmark = [](CPaycheck& paycheck) { return paycheck.SetOnlineState(ONLINE_NOT_TO_SEND) >= 0; };
    const std::uint32_t record = checks.at(0);
    EXPECT_EQ(ChangePaycheck(0, unmark), PaycheckChange::NotLoaded);
    EXPECT_EQ(ChangePaycheck(999999, unmark), PaycheckChange::NotLoaded);
    EXPECT_EQ(ChangePaycheck(record, [&](CPaycheck& paycheck) { return !unmark(paycheck); }), PaycheckChange::Declined);
    Refuse(StoreOperation::Lock, {.lock = LockKind::Transaction});
    EXPECT_EQ(ChangePaycheck(record, unmark), PaycheckChange::InUse);
    Refuse(StoreOperation::Write, {.table = "trans"});
    EXPECT_EQ(ChangePaycheck(record, unmark), PaycheckChange::NotSaved);
    EXPECT_TRUE(Waits(record));
    EXPECT_TRUE(HeldLocks().empty());
}

} // namespace
