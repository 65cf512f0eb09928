// The sync without direct deposit, from its command to what the local service holds.
#include "app/host/edits.h"
#include "app/host/sendcenter.h"
#include "app/host/staff.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/hostbase/locks.h"
#include "host/postings/paycheck.h"
#include "host/small/cloudgate.h"
#include "host/small/eventbeacon.h"
#include "host/storehost/filemgr.h"
#include "host/storehost/refuse.h"
#include "host/wagecalc/employee.h"
#include "sync/nonddentitiesprocessor.h"
#include "tests/fixture/service.h"
#include "tests/mapping/failedreads.h"
#include "tests/sync/bookshop.h"

#include <sys/wait.h>
#include <unistd.h>
#include <algorithm>
#include <csignal>
#include <set>

namespace {

using host::LocalService;
using testing::IsEmpty;

std::int64_t Count(const std::string& rows) { return NumbersOf("SELECT count(*) FROM " + rows).at(0); }

std::uint32_t PayOnceMore() {
    const auto paycheck = host::CopyPaycheck(static_cast<std::uint32_t>(Paychecks().back()));
    paycheck->SetDate({3, 25, 2025});
    EXPECT_TRUE(host::SaveTransaction(*paycheck));
    return paycheck->GetRecNum();
}

bool SendUsageData() { return ExecuteCommand({"vxw:process_payroll_usage_data", "sendUsageData=true"}) == 0; }

class NonDDSync : public BookshopTest {
public:
    // The service has all payroll items and employees, and exactly the paychecks that meet the condition.
    void ExpectAllArrived(const std::string& condition = "1", const Numbers& waiting = {}) {
        const host::ServiceHoldings held = service.Holdings(userId);
        EXPECT_EQ(std::ssize(held.items), Count("pay_item"));
        EXPECT_EQ(std::ssize(held.people), Count("employee"));
        Numbers ids;
        std::set<std::string> uniqueIds;
        for (const auto& paycheck : held.paychecks) {
            ids.push_back(paycheck.id);
            uniqueIds.insert(paycheck.uniqueId);
            EXPECT_THAT(paycheck.lines, testing::Not(IsEmpty()));
        }
        const std::string selected = " FROM trans WHERE view = 20 AND " + condition;
        EXPECT_THAT(ids, testing::UnorderedElementsAreArray(NumbersOf("SELECT payrollServiceID" + selected)));
        EXPECT_EQ(uniqueIds.size(), ids.size());
        EXPECT_EQ(Paychecks("onlineState = 2 AND payrollEverSent = 1"), Paychecks(condition));
        EXPECT_EQ(held.Deposited(), 0);
        EXPECT_THAT(held.transactions, IsEmpty()); // nothing was withdrawn
        EXPECT_EQ(WaitingPaychecks(), waiting);
    }

    // Starts a process that opens the company and calls `work`.
    pid_t StartOtherProcess(const std::function<void()>& work) {
        host::CloseCompany(); // an open file must not be inherited
        const pid_t child = fork();
        Open();
        if (child != 0) return child;
        work();
        _exit(0);
    }

    static bool WasKilled(pid_t child) {
        int status = 0;
        EXPECT_EQ(waitpid(child, &status, 0), child);
        EXPECT_TRUE(status == 0 || WTERMSIG(status) == SIGKILL) << status;
        return status != 0;
    }

    // Goes to that state, and expects to stay in it while another process holds the locks that `lock` takes.
    void RunWhileLocked(NonDDState state, const std::function<bool()>& lock) {
        RunUntil(state);
        const pid_t other = StartOtherProcess([&] {
            if (lock()) raise(SIGSTOP);
        });
        int status = 0;
        ASSERT_TRUE(waitpid(other, &status, WUNTRACED) == other && WIFSTOPPED(status));
        for (std::int32_t run = 0; run < 5; ++run) RunCommand();
        EXPECT_EQ(State(), state);
        kill(other, SIGKILL);
        WasKilled(other);
    }
};

// Ends its process at the n-th tracking line or step of a progress window.
class Killer : public ScriptedDesk {
public:
    explicit Killer(std::int32_t events) : m_events(events) {
        TrackingLines::SendTo([this](const TrackingLine&) { Count(); });
    }
    bool Working(const Progress&) override { return Count(), true; }

private:
    void Count() {
        if (--m_events == 0) raise(SIGKILL);
    }
    std::int32_t m_events;
};

} // namespace

TEST_F(NonDDSync, TwoYearsArriveInBatchesAndANewPaycheckFollows) {
    Make({.employees = 6, .payDates = 53, .newest = {}});
    std::size_t before = 0;
    RunUntil(HISTORICAL_PAYCHECKS_MARKED, [&] {
        const std::size_t now = Paychecks("onlineState = 2").size();
        EXPECT_LE(now - std::exchange(before, now), 50u);
    });
    const std::string sinceLastYear = "date >= " + std::to_string(DateType32(1, 1, 2024).Raw());
    ASSERT_LT(Paychecks(sinceLastYear).size(), Paychecks().size());
    ExpectAllArrived(sinceLastYear);

    const std::int64_t token = service.Holdings(userId).token;
    service.Misbehave("gateway", 1);
    EXPECT_TRUE(RunCommand()) << "nothing waits, so there is no exchange";
    service.Behave();
    EXPECT_EQ(service.Holdings(userId).token, token);

    desk.AllowBoxes();
    PayOnceMore();
    host::PaychecksWereMade();
    host::RunMessages();
    ExpectAllArrived(sinceLastYear);
    EXPECT_EQ(State(), HISTORICAL_PAYCHECKS_MARKED);
}

TEST_F(NonDDSync, NothingIsMarkedWithoutRealmUserOrSwitch) {
    Make();
    EXPECT_FALSE(RunCommand("accessPoint=ELSEWHERE"));
    CloudGate::User().header = "";
    EXPECT_FALSE(RunCommand());
    host::SignIn(header);
    DBMgr::SetRealmId("");
    EXPECT_FALSE(RunCommand());
    EXPECT_EQ(Count("pay_item WHERE to_send"), 0);
}

TEST_F(NonDDSync, AFailedSendLeavesTheState) {
    Make();
    service.SignIn("Authorization: Bearer somebody else");
    EXPECT_FALSE(RunCommand());
    service.SignIn(header);
    Refuse(StoreOperation::Lock, {.table = "", .lock = LockKind::Payroll});
    EXPECT_FALSE(RunCommand());
    EXPECT_EQ(State(), NOT_STARTED);
    EXPECT_THAT(service.Holdings(userId).items, IsEmpty());
}

TEST_F(NonDDSync, AnAnswerMayBeLostAtEveryBatch) {
    Make();
    SetBatches(2, 10);
    for (const char* fault : {"cut", "gateway"}) {
        RunUntil(HISTORICAL_PAYCHECKS_MARKED, [&] {
            service.Misbehave(fault, 1, LocalService::Pass::Data);
            const NonDDState state = State();
            if (!RunCommand()) {
                EXPECT_EQ(State(), state);
            }
            service.Behave();
        });
        ExpectAllArrived();
        NonDDStateHelper::GetInstance().Reset(false); // a second cycle sends items and employees as modifications
    }
}

TEST_F(NonDDSync, TheProcessMayBeKilledAtEveryBatch) {
    Make();
    SetBatches(4, 15);
    std::int32_t kills = 0;
    for (std::int32_t runs = 0, events = 1; State() != HISTORICAL_PAYCHECKS_MARKED; ++runs) {
        ASSERT_LT(runs, 400);
        Clock::Stop(Clock::Seconds() + 2);
        const bool killed = WasKilled(StartOtherProcess([&] {
            Killer killer(events);
            const DeskInUse used(killer);
            RunCommand();
        }));
        kills += killed;
        events = killed ? events + 2 : 1 + runs % 2;
    }
    EXPECT_GT(kills, 20);
    Clock::Stop(Clock::Seconds() + 2);
    ASSERT_TRUE(RunCommand());
    ExpectAllArrived();
}

class NonDDSyncInBatchesOf : public NonDDSync, public testing::WithParamInterface<std::int32_t> {};
INSTANTIATE_TEST_SUITE_P(Employees, NonDDSyncInBatchesOf, testing::Values(2, 50));

TEST_P(NonDDSyncInBatchesOf, ARecordThatAnotherProcessHasLockedHoldsUpItsStageAndIsSentAfterwards) {
    Make();
    SetBatches(GetParam(), 10);
    const auto item = static_cast<std::int32_t>(NumbersOf("SELECT rec FROM pay_item").at(2));
    const auto employee = static_cast<std::int32_t>(NumbersOf("SELECT rec FROM employee").at(2));
    desk.AllowBoxes(); // the exchange tells of a lock that it cannot take
    RunWhileLocked(NOT_STARTED, [&] { return (new CCPayItem(item))->AcquireWriteLock(); });
    RunWhileLocked(PAYROLL_ITEMS_MARKED, [&] { return (new CPayrollEmployee(employee))->AcquireWriteLock(); });
    const Numbers all = Paychecks();
    RunWhileLocked(ALL_EMPLOYEES_MARKED, [&] {
        static const LockHold historical = TakeTransLock(static_cast<std::uint32_t>(all[all.size() / 2]), nullptr);
        static const LockHold recent = TakeTransLock(static_cast<std::uint32_t>(all[all.size() - 2]), nullptr);
        return historical && recent;
    });
    RunUntil(HISTORICAL_PAYCHECKS_MARKED);
    ExpectAllArrived();
}

TEST_F(NonDDSync, ADirectDepositThatWasNeverSentIsNotPaid) {
    Make();
    const Numbers all = Paychecks(), unsent{all[3], all.back()}; // a historical and a new one
    PayByDeposit(unsent);
    RunUntil(HISTORICAL_PAYCHECKS_MARKED);
    ExpectAllArrived("payrollServiceID > 0");
    EXPECT_EQ(Paychecks("payrollServiceID IS NULL"), unsent);
}

// They were marked when direct deposit ended. Without the PIN, the service would refuse any upload that contains them.
TEST_F(NonDDSync, DepositsThatWaitForDirectDepositHoldUpNothingElse) {
    Make();
    SetBatches(50, 2);
    const Numbers all = Paychecks(), deposits{all[3], all.back()}; // as many as a batch
    PayByDeposit(deposits);
    for (const std::int64_t one : deposits) {
        RunSql("UPDATE trans SET onlineState = 1, onService = 1, payrollServiceID = ? WHERE rec = ?",
               GetPPayrollDynPrefs()->IncLocalNextPayCheckID(), one);
    }
    RunUntil(HISTORICAL_PAYCHECKS_MARKED);
    ExpectAllArrived("onlineState <> 1", deposits);
    EXPECT_EQ(Paychecks("onlineState = 2").size(), all.size() - deposits.size());
    service.Misbehave("gateway", 1);
    EXPECT_TRUE(RunCommand()) << "nothing else waits, so there is no exchange";
}

TEST_F(NonDDSync, AChangeThatWaitsAtTheServiceIsKeptForTheSendCenter) {
    Make();
    RunUntil(ALL_EMPLOYEES_MARKED);
    const std::string token = GetPPayrollDynPrefs()->GetWendraToken().c_str();
    service.SetServices(userId, LocalService::Status::Active, std::nullopt);
    RunCommand();
    EXPECT_EQ(GetPPayrollDynPrefs()->GetWendraToken().c_str(), token);

    // The file learns of its enrolment, and from then on it takes statuses from the service again.
    SetFeatureStatus(FeatureDD, ESG_FS_APPLIED_FOR);
    EXPECT_TRUE(RunCommand());
    EXPECT_EQ(State(), NOT_STARTED);
    desk.AllowBoxes();
    desk.OnDialog("pin", [](Values& values) { return values["pin"] = "4711", true; });
    host::GetUpdate();
    EXPECT_EQ(GetFeatureActivationStatus(FeatureDD), ESG_FS_ACTIVE);
}

TEST_F(NonDDSync, ATransactionThatTheServiceHasAddedIsBookedWholeAlsoAfterUsageData) {
    Make();
    RunUntil(ALL_EMPLOYEES_MARKED);
    const auto items = service.Holdings(userId).items;
    const auto tax = std::ranges::find(items, "TAXITEM", &host::ServiceHoldings::Item::kind);
    host::Staff(service, userId).AddAdjustment("2025-03-03", tax->id, 777'77);
    desk.AllowBoxes();
    PayOnceMore();
    SendUsageData();
    RunUntil(HISTORICAL_PAYCHECKS_MARKED);
    const std::string amount = std::to_string(BalFromCents(777'77).value);
    EXPECT_EQ(NumbersOf("SELECT DISTINCT trans FROM line WHERE abs(amount) = " + amount).size(), 1u);
}

TEST_F(NonDDSync, ABatchThatLeavesWithUsageDataArrivesWhole) {
    Make();
    SetBatches(50, 10);
    RunUntil(ALL_EMPLOYEES_MARKED);
    ASSERT_TRUE(NonDDProxyEntitiesProcessor().MarkPayrollEntities());
    ASSERT_EQ(WaitingPaychecks().size(), 10u);
    ASSERT_TRUE(SendUsageData());
    EXPECT_THAT(WaitingPaychecks(), IsEmpty());
    RunUntil(HISTORICAL_PAYCHECKS_MARKED);
    ExpectAllArrived();
}

TEST_F(NonDDSync, APayrollMadeBeforeTheFirstRunArrives) {
    Make();
    desk.AllowBoxes();
    PayOnceMore();
    ASSERT_EQ(WaitingPaychecks().size(), 1u); // for usage reporting
    RunUntil(HISTORICAL_PAYCHECKS_MARKED);
    ExpectAllArrived();
}

TEST_F(NonDDSync, AClockThatWasSetBackStartsANewCycle) {
    Make();
    RunUntil(ALL_EMPLOYEES_MARKED);
    Clock::Stop(Clock::Seconds() - 60);
    EXPECT_TRUE(NonDDProxyEntitiesProcessor().MarkPayrollEntities());
    EXPECT_EQ(State(), NOT_STARTED);
    RunUntil(HISTORICAL_PAYCHECKS_MARKED);
    ExpectAllArrived();
}

TEST_F(NonDDSync, ANewCycleBeginsWholeOrNotAtAll) {
    Make();
    RunUntil(HISTORICAL_PAYCHECKS_MARKED);
    const auto progress = [] { return Count("preference WHERE name LIKE 'NON_DD_%' AND value <> ''"); };
    const std::int64_t before = progress();
    Clock::Stop(Clock::Seconds() - 60);
    for (const std::int32_t skip : {0, 1, 2, 3}) {
        SCOPED_TRACE(skip);
        Refuse(StoreOperation::Write, {.table = "preference"}, 1, lockHeldElsewhere, skip);
        EXPECT_FALSE(NonDDProxyEntitiesProcessor().MarkPayrollEntities());
        EXPECT_EQ(State(), HISTORICAL_PAYCHECKS_MARKED);
        EXPECT_EQ(progress(), before);
    }
    NonDDProxyEntitiesProcessor().MarkPayrollEntities();
    EXPECT_EQ(State(), NOT_STARTED);
}

// The send would store its time, and items that were changed before it would never be marked.
TEST_F(NonDDSync, NothingIsSentAfterAFailedReadOfTheItems) {
    Make();
    RunUntil(HISTORICAL_PAYCHECKS_MARKED);
    RunSql("UPDATE pay_item SET to_send = 1 WHERE rec = 1");
    ExpectEachFailedReadToFail(
        "payroll_preferences", [] { return NonDDProxyEntitiesProcessor().MarkPayrollEntities(); });
}

TEST_F(NonDDSync, TheCommandFailsWhenItsMarksCannotBeStored) {
    Make();
    RunUntil(HISTORICAL_PAYCHECKS_MARKED);
    ASSERT_TRUE(RunCommand());
    desk.AllowBoxes();
    const std::uint32_t paycheck = PayOnceMore();
    RunSql("UPDATE trans SET onlineState = 0 WHERE rec = ?", paycheck); // as if it were left to the marker
    RunSql("CREATE TEMP TRIGGER full BEFORE INSERT ON preference WHEN NEW.name = 'NON_DD_LAST_PAYCHECK_MARKED_RECNUM' "
           "BEGIN SELECT RAISE(ABORT, 'full'); END");
    EXPECT_FALSE(RunCommand());
    EXPECT_THAT(WaitingPaychecks(), IsEmpty());
    RunSql("DROP TRIGGER full");
    EXPECT_TRUE(RunCommand());
    ExpectAllArrived();
}

TEST_F(NonDDSync, AFailedReadOrWriteOfAPreferenceLosesNothing) {
    Make();
    SetBatches(4, 15);
    for (std::int32_t runs = 0, skip = 0; State() != HISTORICAL_PAYCHECKS_MARKED; ++runs) {
        ASSERT_LT(runs, 400);
        const NonDDState state = State();
        const bool write = runs % 2 != 0;
        Refuse(write ? StoreOperation::Write : StoreOperation::Read, {.table = "preference"}, 1, lockHeldElsewhere,
               write ? skip % 7 : skip % 23);
        skip += write;
        RunCommand();
        ClearRefusals();
        ASSERT_GE(State(), state);
    }
    ASSERT_TRUE(RunCommand());
    ExpectAllArrived();
}
