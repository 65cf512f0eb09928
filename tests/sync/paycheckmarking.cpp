// Tests which paychecks the marking handlers mark to be sent, using a fake transaction.
#include "app/example/example.h"
#include "app/example/services.h"
#include "foundation/supportreset.h"
#include "host/cannedqueries/cannedqueries.h"
#include "host/recordstore/lists.h"
#include "host/recordstore/testing.h"
#include "host/small/accessguard.h"
#include "host/small/eventbeacon.h"
#include "host/storehost/refuse.h"
#include "host/storehost/statement.h"
#include "host/wagecalc/employee.h"
#include "service/derozurirav.h"
#include "service/psdates.h"
#include "service/psmark.h"
#include "service/waitingpaychecks.h"
#include "sync/cloudmarkinghandler.h"
#include "sync/paycheckmarkingprocessor.h"
#include "sync/usagereportingpaycheckmarkinghandler.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"

#include <gmock/gmock.h>

namespace {

using namespace EmployeeManagement;
using Util::Status;

struct Paycheck final : IPayrollTransaction {
    TViewType view = TVIEW_PAYCHECK;
    bool draft = false, isVoid = false, beingVoided = false, accepted = false, deposit = false, asModification = false;
    std::uint32_t record = 7, id = 0;
    OnlineStateType state = ONLINE_NOT_TO_SEND;
    DateType32 date{6, 14, 2024};
    CName payee;
    bool unanswered = false, hasOld = false, oldSent = false;
    OnlineStateType oldState = ONLINE_NOT_TO_SEND;

    TViewType GetViewType() const override { return view; }
    bool IsDraft() const override { return draft; }
    bool IsVoid() const override { return isVoid; }
    bool IsBeingVoided() const override { return beingVoided; }
    std::uint32_t GetRecNum() const override { return record; }
    const OnlineStateType& GetOnlineState() const override { return state; }
    void SetOnlineState(OnlineStateType to) override { state = to; }
    std::uint32_t GetPayrollServiceID() const override { return id; }
    void SetPayrollServiceID(std::uint32_t to) override { id = to; }
    const CName& GetPayee() const override { return payee; }
    const DateType32& GetDate() const override { return date; }
    bool IsEverAccepted() const override { return accepted; }
    bool IsSentUnanswered() const override { return unanswered; }
    bool HasOldTransactionData() const override { return hasOld; }
    OnlineStateType GetOldOnlineState() const override { return oldState; }
    bool WasOldEverSent() const override { return oldSent; }
    bool HasDirectDepositTarget() const override { return deposit; }
    void SetSendAsModification(bool send) override { asModification = send; }
};

struct Counter final : IPayrollServerPreferences {
    std::uint32_t next = 40;
    std::uint32_t GetNextPaycheckServiceID() const override { return next; }
    void SetNextPaycheckServiceID(std::uint32_t id) override { next = id; }
    std::uint32_t IncrementNextPaycheckServiceID() override { return next ? next++ : 0; }
};

struct Subscription final : IPayrollSubscription {
    DateType32 activation{1, 10, 2023};
    DateType32 GetUsageDataSubscriptionActivationDate() const override { return activation; }
};

struct Service final : SubscriptionDrivenBehaviors {
    bool reporting = true, cloud = false;
    bool MustTrackPaychecksForUsageReporting() const override { return reporting; }
    bool MustTrackPaychecksForCloudUpload() const override { return cloud; }
};

void SetActivationDate(DateType32 date) {
    const std::unique_ptr<ClassicPayrollService> record(ClassicServiceRecordFactory());
    LockReturnInfoType lock;
    ASSERT_EQ(record->AcquireLock(&lock), 0);
    record->SetCpUsageDataSubscriptionActivationDate(date);
    ASSERT_EQ(record->Write(), 0);
}

class MarkingTest : public GarageTest {
public:
    MarkingTest() { StopClockAt({6, 20, 2024}); }

    // The handler owns these objects; the test keeps non-owning pointers to them.
    Counter* counter = new Counter;
    Subscription* subscription = new Subscription;
    Service* service = new Service;
    UsageReportingPaycheckMarkingHandler usage{
        std::unique_ptr<IPayrollSubscription>(subscription),
        std::unique_ptr<ISubscriptionDrivenBehaviors>(service),
        std::make_unique<CWendraDeletedItemsLog>(),
        std::unique_ptr<IPayrollServerPreferences>(counter),
        {6, 20, 2024}};
    std::unique_ptr<CloudMarkingHandler> cloud = CreateCloudMarkingHandler(true);
};

TEST_F(MarkingTest, OnlyPaychecksInTheReportingPeriodAreMarked) {
    const struct {
        DateType32 date, activation;
        bool marked;
    } cases[] = {
        {{6, 20, 2023}, {1, 10, 2023}, true}, // exactly one year
        {{6, 19, 2023}, {1, 10, 2023}, false},
        {{6, 14, 2024}, {6, 14, 2024}, true},
        {{6, 13, 2024}, {6, 14, 2024}, false}, // before the reporting began
    };
    for (const auto& [date, activation, marked] : cases) {
        subscription->activation = activation;
        counter->next = 40;
        Paycheck paycheck;
        paycheck.date = date;
        const Status status = usage.ProcessSavedPaycheck(paycheck);
        EXPECT_EQ(status.GetCode(), marked ? Status::Done : Status::NothingToDo);
        EXPECT_STREQ(status.GetStatusMessage().c_str(), "");
        EXPECT_EQ(paycheck.state, marked ? ONLINE_TO_SEND : ONLINE_NOT_TO_SEND);
        EXPECT_EQ(paycheck.id, marked ? 40u : 0u);
    }
    EXPECT_TRUE(log.Has(" --> New paycheck for  on 06/20/2023 marked to be sent for usage reporting purposes."));
    EXPECT_TRUE(log.Has(" --> New paycheck for  on 06/20/2023 now has the following PSID 40."));
}

TEST_F(MarkingTest, ASaveThatMarksNothingReturnsTheReason) {
    const auto after = [&](auto change) {
        Paycheck paycheck;
        change(paycheck);
        const Paycheck before = paycheck;
        const Status reported = usage.ProcessSavedPaycheck(paycheck);
        EXPECT_EQ(paycheck.state, before.state);
        EXPECT_EQ(paycheck.id, before.id);
        return std::pair(reported.GetCode(), std::string(reported.GetStatusMessage().str()));
    };
    using testing::HasSubstr;
    using testing::Pair;
    EXPECT_THAT(after([](Paycheck& p) { p.view = TVIEW_LIABCHECK; }),
                Pair(Status::Failure,
                     "ProcessSavedPaycheck() only operates on paycheck transactions. Detected transaction type 21"));
    EXPECT_THAT(after([](Paycheck& p) { p.draft = true; }), Pair(Status::NothingToDo, HasSubstr("marked as draft")));
    EXPECT_THAT(after([](Paycheck& p) { p.isVoid = true, p.record = 0; }),
                Pair(Status::NothingToDo, HasSubstr("is new and void")));
    EXPECT_THAT(after([](Paycheck& p) { p.state = ONLINE_TO_SEND; }),
                Pair(Status::NothingToDo, "Paycheck is already marked to be sent."));
    EXPECT_THAT(
        after([](Paycheck& p) { p.isVoid = true; }), Pair(Status::Failure, HasSubstr("No old transaction data")));
    subscription->activation = {};
    EXPECT_THAT(after([](Paycheck&) {}), Pair(Status::IllegalActivationDate, HasSubstr("activation date is invalid")));
    service->reporting = false;
    EXPECT_THAT(after([](Paycheck&) {}),
                Pair(Status::NoActionRequired, "Current service does not demand that usage data be sent."));
}

// Both handlers treat voids the same way.
TEST_F(MarkingTest, AVoidIsSentOnlyWhenTheServiceHasThePaycheck) {
    const struct {
        OnlineStateType before;
        bool sentBefore, voidedNow;
        std::int32_t code;
        OnlineStateType after;
        bool hasId;
    } cases[] = {
        {ONLINE_TO_SEND, false, true, Status::Done, ONLINE_NOT_TO_SEND, true},
        {ONLINE_TO_SEND, true, true, Status::NothingToDo, ONLINE_TO_SEND, false},
        {ONLINE_SENT, true, true, Status::Done, ONLINE_TO_SEND, true},
        {ONLINE_SENT, true, false, Status::NothingToDo, ONLINE_SENT, false},
        {ONLINE_NOT_TO_SEND, false, true, Status::NothingToDo, ONLINE_NOT_TO_SEND, false},
    };
    for (IPaycheckMarkingHandler* const handler :
         {static_cast<IPaycheckMarkingHandler*>(&usage), static_cast<IPaycheckMarkingHandler*>(cloud.get())}) {
        for (const auto& expected : cases) {
            Paycheck paycheck;
            paycheck.isVoid = paycheck.hasOld = true;
            paycheck.beingVoided = expected.voidedNow;
            paycheck.state = paycheck.oldState = expected.before;
            paycheck.oldSent = expected.sentBefore;
            EXPECT_EQ(handler->ProcessSavedPaycheck(paycheck).GetCode(), expected.code);
            EXPECT_EQ(paycheck.state, expected.after);
            EXPECT_EQ(paycheck.id != 0, expected.hasId);
        }
    }
}

TEST_F(MarkingTest, DeletionsAreLoggedOnce) {
    Paycheck paycheck;
    paycheck.id = 77;
    EXPECT_EQ(usage.ProcessDeletedPaycheck(paycheck).GetCode(), Status::NothingToDo); // the service never had it
    EXPECT_EQ(cloud->ProcessDeletedPaycheck(paycheck).GetCode(), Status::NothingToDo);
    paycheck.accepted = true;
    paycheck.deposit = true;
    EXPECT_EQ(usage.ProcessDeletedPaycheck(paycheck).GetCode(), Status::NoActionRequired);
    CWendraDeletedItemsLog deleted;
    EXPECT_EQ(deleted.FirstPaycheck(), 0u);
    EXPECT_STREQ(cloud->ProcessDeletedPaycheck(paycheck).GetStatusMessage().c_str(),
                 "Deleted paycheck with WendraTxnId=77 was successfully tracked for cloud upload.");
    paycheck.deposit = false;
    EXPECT_EQ(usage.ProcessDeletedPaycheck(paycheck).GetCode(), Status::Done);
    EXPECT_EQ(deleted.FirstPaycheck(), 77u);
    EXPECT_EQ(deleted.NextPaycheck(), 0u);

    paycheck.id = 78;
    Refuse(StoreOperation::Write, {}, -1);
    for (IPaycheckMarkingHandler* const handler :
         {static_cast<IPaycheckMarkingHandler*>(&usage), static_cast<IPaycheckMarkingHandler*>(cloud.get())}) {
        const Status status = handler->ProcessDeletedPaycheck(paycheck);
        EXPECT_EQ(status.GetCode(), Status::Failure);
        EXPECT_STREQ(status.GetStatusMessage().c_str(),
                     "An error occured while recording deletion of paycheck with WendraTxnId=78");
    }
    paycheck.view = TVIEW_LIABCHECK;
    EXPECT_EQ(usage.ProcessDeletedPaycheck(paycheck).GetCode(), Status::Failure);
}

// A paycheck without an ID would reach the service as a new paycheck on every send.
TEST_F(MarkingTest, WithoutAnIDNothingIsMarked) {
    counter->next = 0;
    Paycheck paycheck;
    EXPECT_EQ(usage.ProcessSavedPaycheck(paycheck).GetCode(), Status::Failure);
    EXPECT_EQ(paycheck.state, ONLINE_NOT_TO_SEND);
    EXPECT_TRUE(log.Has("no payroll-service ID for paycheck 7"));
    paycheck.id = 5; // an existing ID is kept
    EXPECT_EQ(usage.ProcessSavedPaycheck(paycheck).GetCode(), Status::Done);
    EXPECT_EQ(paycheck.id, 5u);
}

// --- the cloud

TEST_F(MarkingTest, TheCloudTakesPaychecksFromTheLastValidServiceYear) {
    const std::int32_t year = PSGetLastValidServiceDate().GetYear();
    Paycheck early, edited, inTime;
    early.date = edited.date = {12, 31, year - 1};
    edited.id = 3;
    edited.state = ONLINE_SENT;
    inTime.date = {1, 1, year};
    EXPECT_EQ(cloud->ProcessSavedPaycheck(early).GetCode(), Status::NothingToDo);
    EXPECT_EQ(cloud->ProcessSavedPaycheck(edited).GetCode(), Status::NothingToDo);
    EXPECT_EQ(early.state, ONLINE_NOT_TO_SEND);
    EXPECT_EQ(cloud->ProcessSavedPaycheck(inTime).GetCode(), Status::Done);
    EXPECT_EQ(inTime.state, ONLINE_TO_SEND);
    EXPECT_NE(inTime.id, 0u);
    std::vector<std::string> lines;
    for (const auto& sent : TrackingLines::All()) lines.push_back(sent.text);
    EXPECT_THAT(
        lines, testing::ElementsAre("Event=Payroll_OTS_Fix, EventType=NewPC_Mark_For_Cloud, Status=NotMarked",
                                    "Event=Payroll_OTS_Fix, EventType=EditPC_Mark_For_Cloud, Status=NotMarked"));
}

TEST_F(MarkingTest, AfterASupportResetAnEditedPaycheckIsAModification) {
    SetOnlinePayrollServiceInfoReset(true);
    Paycheck sent, waiting;
    sent.id = waiting.id = 3;
    sent.state = ONLINE_SENT;
    waiting.state = ONLINE_TO_SEND;
    EXPECT_EQ(cloud->ProcessSavedPaycheck(sent).GetCode(), Status::Done);
    EXPECT_TRUE(sent.asModification);
    EXPECT_EQ(sent.state, ONLINE_TO_SEND);
    EXPECT_EQ(cloud->ProcessSavedPaycheck(waiting).GetCode(), Status::NothingToDo);
    EXPECT_TRUE(waiting.asModification);
}

TEST_F(MarkingTest, UnmarkingRestoresThePreviousState) {
    Paycheck known, unknown, idle, voided;
    known.state = unknown.state = ONLINE_TO_SEND;
    known.accepted = true;
    voided.isVoid = voided.hasOld = true;
    voided.state = voided.oldState = ONLINE_TO_SEND;
    EXPECT_EQ(cloud->UnmarkSavedPaycheck(known).GetCode(), Status::Done);
    EXPECT_EQ(known.state, ONLINE_SENT);
    EXPECT_EQ(cloud->UnmarkSavedPaycheck(unknown).GetCode(), Status::Done);
    EXPECT_EQ(unknown.state, ONLINE_NOT_TO_SEND);
    EXPECT_EQ(cloud->UnmarkSavedPaycheck(idle).GetCode(), Status::NothingToDo);
    EXPECT_EQ(cloud->UnmarkSavedPaycheck(voided).GetCode(), Status::Done);
    EXPECT_EQ(voided.state, ONLINE_NOT_TO_SEND);
    voided.oldSent = true;
    EXPECT_EQ(cloud->UnmarkSavedPaycheck(voided).GetCode(), Status::NothingToDo);

    Paycheck unanswered;
    unanswered.state = ONLINE_TO_SEND;
    unanswered.unanswered = true;
    EXPECT_EQ(cloud->UnmarkSavedPaycheck(unanswered).GetCode(), Status::NothingToDo);
    EXPECT_EQ(unanswered.state, ONLINE_TO_SEND);
}

// --- all handlers that the active features need

TEST_F(BakeryTest, EachReasonToMarkPaychecksHasItsHandler) {
    using testing::ElementsAre;
    const auto save = [](Paycheck paycheck) {
        paycheck.date = GetSystemDate();
        std::vector<Status> results(5, Status::Failure);
        PaycheckMarkingProcessor processor;
        processor.ProcessSavedPaycheck(paycheck, results);
        std::vector<std::int32_t> codes;
        for (const Status& status : results) codes.push_back(status.GetCode());
        return codes;
    };
    SetCatalogue("ServiceType4_3", "FeatureList", "USAGERPT,CLOUD2");
    example::GiveServices();
    EXPECT_THAT(save({}), ElementsAre(Status::Done)); // no feature needs marking
    SetFeatureStatus(FeatureCLOUD2);
    EXPECT_THAT(save({}), ElementsAre(Status::Done, Status::Done));
    SetFeatureStatus(FeatureUSAGERPT);
    EXPECT_THAT(save({}), ElementsAre(Status::IllegalActivationDate, Status::Done, Status::Done));
    SetActivationDate({1, 10, 2023});
    // The second handler finds the paycheck already marked.
    EXPECT_THAT(save({}), ElementsAre(Status::Done, Status::NothingToDo, Status::Done));

    const PaycheckMarkingProcessor processor;
    EXPECT_TRUE(processor.AllStatusesSucceeded({}));
    EXPECT_TRUE(processor.AllStatusesSucceeded({Status::Done, Status::NoActionRequired}));
    EXPECT_FALSE(processor.AllStatusesSucceeded({Status::Done, Status::Failure, Status::Done}));
}

// --- employees

class EmployeeIdsTest : public BakeryTest {
public:
    EmployeeIdsTest() {
        EdListViewIter all(GetNameListPtr(), EmployeeView, ShowInactive);
        CPayrollEmployee employee;
        for (all.First(employee); employee.IsValid(); all.Next(employee)) employees.push_back(employee.GetRecNum());
    }

    static std::int16_t IdOf(std::int32_t employee) { return CPayrollEmployee(employee).GetPayrollServiceID(); }
    static bool IsToSend(std::int32_t employee) { return CPayrollEmployee(employee).GetToSend() != 0; }
    static Status Scan() { return CreateUsageReportingPaycheckMarkingHandler()->ScanAndUpdateAllEmployeePSIDS(); }

    std::vector<std::int32_t> employees;
};

TEST_F(EmployeeIdsTest, AllEmployeesGetAnIDButOnlyPaidOnesAreMarked) {
    Statement("UPDATE trans SET onlineState = 1, payrollServiceID = rec WHERE rec = "
              "(SELECT MAX(rec) FROM trans WHERE view = 20)")
        .Step();
    std::set<std::int32_t> paid;
    EmployeesThatHavePaychecksToSend(paid);
    ASSERT_EQ(paid.size(), 1u);
    EXPECT_EQ(Scan().GetCode(), Status::Done);
    std::set<std::int16_t> ids;
    for (const std::int32_t employee : employees) {
        ids.insert(IdOf(employee));
        EXPECT_EQ(IsToSend(employee), paid.contains(employee));
    }
    EXPECT_EQ(ids.size(), employees.size());
    EXPECT_FALSE(ids.contains(0));

    ListTests::CountWrites();
    EXPECT_EQ(Scan().GetCode(), Status::Done);
    for (const std::int32_t employee : employees) EXPECT_EQ(ListTests::Writes(nameList, employee), 0);
}

TEST_F(EmployeeIdsTest, EmployeesThatCannotBeWrittenAreListed) {
    const auto record = [&](std::size_t n) { return static_cast<std::uint32_t>(employees[n]); };
    Refuse(StoreOperation::Lock, {.record = record(0), .lock = LockKind::ListElement, .group = nameList}, -1);
    Refuse(StoreOperation::Write, {.table = "name", .record = record(2)}, -1);
    const Status status = Scan();
    EXPECT_EQ(status.GetCode(), Status::Failure);
    const auto name = [&](std::size_t n) { return CPayrollEmployee(employees[n]).GetName().str(); };
    EXPECT_EQ(status.GetStatusMessage().str(),
              "Failed to write PayrolService IDs for employees:  " + name(0) + ", " + name(2) + ",");
    EXPECT_EQ(IdOf(employees[0]), 0);
    EXPECT_NE(IdOf(employees[1]), 0);
    ClearRefusals();

    Refuse(StoreOperation::End);
    EXPECT_EQ(Scan().GetCode(), Status::Failure); // nothing was stored
    EXPECT_EQ(IdOf(employees[0]), 0);
}

TEST_F(EmployeeIdsTest, AFailedSearchForPaidEmployeesIsAFailure) {
    DQE::SetCannedFault("EmployeesThatHavePaychecksToSend", DQE::CannedFault::RunFails);
    EXPECT_EQ(Scan().GetCode(), Status::Failure);
    DQE::ClearCannedFaults();
    EXPECT_EQ(Scan().GetCode(), Status::Done);
}

TEST_F(EmployeeIdsTest, DeniedAccessToAnEmployeeIsOnlyLogged) {
    DLPEngine::SetRules({.listType = nameList, .refused = {employees.begin(), employees.end()}});
    Statement("UPDATE trans SET onlineState = 1, payrollServiceID = rec WHERE view = 20").Step();
    EXPECT_EQ(Scan().GetCode(), Status::Done);
    DLPEngine::SetRules({});
    EXPECT_NE(IdOf(employees[0]), 0);
    EXPECT_TRUE(log.Has("is not permitted for this DLP user"));
}

} // namespace
