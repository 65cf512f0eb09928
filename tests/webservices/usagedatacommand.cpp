// The usage-data command, from the marking of past paychecks to what the local service holds afterwards.
#include "app/example/example.h"
#include "app/example/services.h"
#include "app/host/edits.h"
#include "app/host/host.h"
#include "app/host/localservice.h"
#include "app/host/sendcenter.h"
#include "app/host/staff.h"
#include "foundation/deletedlogs.h"
#include "foundation/recordchange.h"
#include "foundation/supportreset.h"
#include "host/cannedqueries/cannedqueries.h"
#include "host/commandhub/runner.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/remoteconfig.h"
#include "host/hostbase/query.h"
#include "host/hostbase/working.h"
#include "host/postings/paycheck.h"
#include "host/small/eventbeacon.h"
#include "host/storehost/refuse.h"
#include "host/storehost/statement.h"
#include "host/wagecalc/employee.h"
#include "host/windows/clock.h"
#include "host/windows/machine.h"
#include "host/windows/results.h"
#include "resources/texts/usagedata.h"
#include "service/servicerecordchange.h"
#include "service/waitingpaychecks.h"
#include "sync/historicalpaycheckprocessor.h"
#include "sync/usagereportingvalidator.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"

#include <gmock/gmock.h>

namespace {

using namespace EmployeeManagement;
using host::LocalService;
using testing::Contains;
using testing::Field;
using testing::IsEmpty;
using testing::SizeIs;
using Util::Status;

using Numbers = std::vector<std::int64_t>;

// A column of the paychecks that meet the condition, in ascending order.
Numbers Paychecks(const std::string& condition, const std::string& column = "rec") {
    Numbers found;
    Statement rows("SELECT " + column + " FROM trans WHERE view = 20 AND " + condition + " ORDER BY 1");
    while (rows.Step()) found.push_back(rows.Int(0));
    return found;
}

Numbers Marked() { return Paychecks("onlineState = 1"); }
Numbers Since(DateType32 day) { return Paychecks("NOT isVoid AND date >= " + std::to_string(day.Raw())); }

std::unique_ptr<CPaycheck> Read(std::int64_t record) {
    std::unique_ptr<CPaycheck> paycheck;
    CPaycheck::Create(static_cast<std::uint32_t>(record), std::make_unique<TXNConfirm>(), paycheck);
    return paycheck;
}

const std::string scan = "scanAndMarkPaychecks=true&";
const std::string scanOnce = scan + "oneTime=true&";
const std::string send = "sendUsageData=true&";
const std::string sendOnlyUsage = send + "sendOnlyUsageData=true&";
const std::string withBoxes = "displaySendSuccess=true&displaySendFailure=true&";

std::int32_t Command(const std::string& arguments) {
    return ExecuteCommand(CCommandAndArgs("vxw:process_payroll_usage_data?" + arguments));
}

void ActivateOn(DateType32 day) {
    ASSERT_TRUE(ChangeServiceRecord([&](ClassicPayrollService& record) {
        return record.SetCpUsageDataSubscriptionActivationDate(day);
    }));
}

const DateType32 today{3, 4, 2025};
const DateType32 activation{2, 1, 2025};

// The company has reported its usage since 02/01/2025, and nothing is marked or sent yet.
class UsageTest : public PayrollTest {
public:
    explicit UsageTest(bool deposits = false)
        : userId((deposits ? example::bakerySubscription : example::garageSubscription).userId),
          service((Folder() / "service").string()) {
        using enum LocalService::Status;
        StopClockAt(today);
        service.SetClock(Clock::Seconds());
        service.SetServices(userId, deposits ? Active : No, No);
        SetCatalogue("DirectDeposit", "DDEmpPayUrl", service.Address());
        SetConnected(true);
        if (deposits) example::MakeBakery(":memory:");
        else example::MakeGarage(":memory:", {5, 30, {}});
        host::CompanyIsOpen();
        example::GiveServices();
        constexpr std::int32_t levelWithUsageReporting = 2;
        SetFeatureStatus(deposits ? FeatureTFP : FeatureCLOUD2, ESG_FS_INACTIVE);
        SetServiceKey("4LANE-1190-08", levelWithUsageReporting);
        SetFeatureStatus(FeatureUSAGERPT);
        ActivateOn(activation);
    }

    Numbers IdsAtService() const {
        Numbers ids;
        for (const auto& paycheck : service.Holdings(userId).paychecks) ids.push_back(paycheck.id);
        return ids;
    }

    std::string userId;
    LocalService service;
};

// --- marking

TEST_F(UsageTest, MarksThePaychecksSinceTheActivationAndSendsThem) {
    const Numbers reported = Since(activation);
    ASSERT_THAT(reported, SizeIs(9));
    EXPECT_EQ(Command(""), S_OK);
    EXPECT_THAT(Marked(), IsEmpty());
    EXPECT_EQ(Command(scan), S_OK);
    EXPECT_EQ(Marked(), reported);

    desk.Answer(text::UsageDataSent, "", 2);
    EXPECT_EQ(Command(send + withBoxes), S_OK);
    EXPECT_EQ(Paychecks("onlineState = 2 AND payrollEverSent = 1"), reported);
    EXPECT_EQ(IdsAtService(), Paychecks("payrollServiceID > 0", "payrollServiceID"));
    const host::ServiceHoldings held = service.Holdings(userId);
    EXPECT_THAT(held.people, SizeIs(3));
    EXPECT_THAT(held.items, IsEmpty());
    EXPECT_THAT(held.paychecks.at(0).lines, IsEmpty());
    EXPECT_THAT(HeldLocks(), IsEmpty());

    SetConnected(false); // nothing waits, so no connection is needed
    EXPECT_EQ(Command(scan + send + withBoxes), S_OK);
}

TEST_F(UsageTest, LooksBackOneYearAndNotBeforeAnAccountantsCopy) {
    ActivateOn({1, 1, 2020});
    PrefGetPrefHandle()->SetAccountantCopyDividingDate({12, 1, 2024});
    const auto count = [] { return CreateUsageReportingPaycheckMarkingHandler()->GetNumberOfPaychecksToMark(); };
    EXPECT_EQ(count(), Since({3, 4, 2024}).size());
    EXPECT_LT(count(), Paychecks("NOT isVoid").size());
    PrefGetPrefHandle()->SetAccntntCopyExists(true);
    EXPECT_EQ(count(), Since({12, 1, 2024}).size());
    ActivateOn({});
    EXPECT_EQ(count(), 0u);
    EXPECT_EQ(CreateUsageReportingPaycheckMarkingHandler()->ScanAndMarkAllPaychecks(nullptr).GetCode(),
              Status::IllegalActivationDate);
}

TEST_F(UsageTest, ShowsTheWorkingDialogFromElevenPaychecks) {
    std::vector<WorkingShown> dialogs;
    WatchWorkingDialogs(&dialogs);
    const auto markAgain = [](std::size_t count) {
        const Numbers all = Paychecks("1");
        RunSql("UPDATE trans SET payrollServiceID = NULL, onlineState = 0 WHERE rec >= ?", all[all.size() - count]);
        return VisualHistoricalPaycheckProcessor().ScanAndMark().GetCode();
    };
    ActivateOn({1, 1, 2025});
    EXPECT_EQ(Command(scan), S_OK);
    dialogs.clear();
    EXPECT_EQ(VisualHistoricalPaycheckProcessor().ScanAndMark().GetCode(), Status::NotUsed);
    EXPECT_EQ(markAgain(10), Status::Done);
    EXPECT_THAT(dialogs, IsEmpty());
    EXPECT_EQ(markAgain(11), Status::Done);
    WatchWorkingDialogs(nullptr);
    ASSERT_THAT(dialogs, SizeIs(1));
    EXPECT_EQ(dialogs[0].total, 11);
    EXPECT_EQ(dialogs[0].steps, 11);
}

TEST_F(UsageTest, APaycheckThatFailsStaysUnmarkedAndTheOthersGoOn) {
    const Numbers reported = Since(activation);
    const auto record = [&](std::size_t index) { return static_cast<std::uint32_t>(reported[index]); };
    Refuse(StoreOperation::Lock, {.table = "", .record = record(0), .lock = LockKind::Transaction});
    Refuse(StoreOperation::Write, {.table = "trans", .record = record(1)});
    const Status result = VisualHistoricalPaycheckProcessor().ScanAndMark();
    EXPECT_EQ(result.GetCode(), Status::Failure);
    EXPECT_THAT(result.GetStatusMessage().str(), testing::EndsWith("[successfully marked=7, unsuccessfully marked=2]"));
    EXPECT_EQ(Paychecks("(onlineState = 1 OR payrollServiceID > 0)"), Numbers(reported.begin() + 2, reported.end()));
    EXPECT_THAT(HeldLocks(), IsEmpty());
}

TEST_F(UsageTest, OneTimeScansUntilAScanHasSucceeded) {
    for (const std::uint32_t queriesBefore : {0u, 1u}) { // the count, then the scan
        FailQuery(QueryFailure::Fails, queriesBefore);
        EXPECT_EQ(Command(scanOnce), E_FAIL);
    }
    Refuse(StoreOperation::Lock, {.table = "", .lock = LockKind::Transaction});
    EXPECT_EQ(Command(scanOnce), E_FAIL);
    EXPECT_EQ(Command(scanOnce), S_OK);
    EXPECT_EQ(Marked(), Since(activation));

    ActivateOn({1, 1, 2025});
    EXPECT_EQ(Command(scanOnce), S_OK);
    EXPECT_EQ(Marked(), Since(activation));
    EXPECT_EQ(Command(scan), S_OK);
    EXPECT_EQ(Marked(), Since({1, 1, 2025}));
}

TEST_F(UsageTest, TheValidatorFindsTheOldestWaitingPaycheck) {
    EXPECT_FALSE(UsageReportingValidator().FindOldestUnsentData().GetBoolAttribute(unsentDataExistsAttribute));
    Command(scan);
    RunSql("UPDATE trans SET timeStamp = ?", Clock::Seconds() - 2 * 24 * 3600);
    const Status found = UsageReportingValidator().FindOldestUnsentData();
    EXPECT_TRUE(found.GetBoolAttribute(unsentDataExistsAttribute));
    EXPECT_EQ(boost::any_cast<DateType32>(found.GetAttribute(oldestPaycheckDateAttribute)), DateType32(3, 2, 2025));
    EXPECT_EQ(found.GetStatusMessage(), "The oldest unsent paycheck was created on 03/02/2025");

    ActivateOn({3, 3, 2025});
    EXPECT_EQ(UsageReportingValidator().FindOldestUnsentData().GetStatusMessage(), "No unsent paycheck data was found");
    for (const auto fault : {DQE::CannedFault::Unknown, DQE::CannedFault::RunFails}) {
        DQE::SetCannedFault("FindOldestUnsentPaycheck", fault);
        EXPECT_FALSE(UsageReportingValidator().FindOldestUnsentData().Succeeded());
    }
    SetFeatureStatus(FeatureUSAGERPT, ESG_FS_INACTIVE);
    EXPECT_EQ(UsageReportingValidator().FindOldestUnsentData().GetCode(), Status::NoActionRequired);

    ESGService::ResetServicesCache();
    EmptyFeatureCaches();
    Refuse(StoreOperation::Read, {.table = "raw"}, -1); // the service record
    EXPECT_EQ(UsageReportingValidator().FindOldestUnsentData().GetCode(), Status::Failure);
}

// --- sending

TEST_F(UsageTest, AFailedSendKeepsTheMarksAndIsRepeated) {
    WriteFile("Components/Payroll/PAYSTAT.DAT", "[PayrollTracking]\nEnablePayrollTracking=1\n");
    using enum LocalService::Pass;
    const std::pair<const char*, std::function<void()>> obstacles[] = {
        {"payroll is locked", [] { Refuse(StoreOperation::Lock, {.table = "", .lock = LockKind::Payroll}); }},
        {"a paycheck is locked",
         [] { Refuse(StoreOperation::Lock, {.table = "", .lock = LockKind::Transaction}, -1); }},
        {"no connection", [] { SetConnected(false); }},
        {"sign-on refused", [&] { service.Misbehave("wrong-pin", 1, Update); }},
        {"gateway refuses the data", [&] { service.Misbehave("gateway", 1, Data); }},
        {"response lost", [&] { service.Misbehave("cut", 1, Data); }},
    };
    ASSERT_EQ(Command(scan), S_OK);
    for (const auto& [name, obstacle] : obstacles) {
        SCOPED_TRACE(name);
        desk.AllowBoxes();
        desk.boxes.clear();
        TrackingLines::Clear();
        obstacle();
        EXPECT_EQ(Command(send + withBoxes + "tracking=true"), E_FAIL);
        ClearRefusals();
        SetConnected(true);
        EXPECT_EQ(Marked(), Since(activation));
        ASSERT_FALSE(desk.boxes.empty());
        EXPECT_EQ(desk.boxes.back().entry, text::UsageDataNotSent.entry);
        EXPECT_THAT(TrackingLines::All(), Contains(Field(&TrackingLine::text, testing::HasSubstr("send usage data"))));
        EXPECT_THAT(HeldLocks(), IsEmpty());
    }
    desk.AllowBoxes(false);
    EXPECT_EQ(Command(send), S_OK);
    EXPECT_THAT(Marked(), IsEmpty());
    EXPECT_THAT(IdsAtService(), SizeIs(Since(activation).size()));
}

TEST_F(UsageTest, DataThatTheServiceRefusesIsSentAsNewAgain) {
    constexpr std::int32_t idFarBeyondTheAccounts = 5'000'000;
    GetPPayrollDynPrefs()->SetLocalNextPayCheckID(idFarBeyondTheAccounts);
    EXPECT_EQ(Command(scan + send), E_FAIL);
    EXPECT_EQ(Paychecks("onlineState = 1 AND payrollEverSent = 0"), Since(activation));
    EXPECT_THAT(IdsAtService(), IsEmpty());
}

TEST_F(UsageTest, AConfirmationThatCannotBeStoredIsAFailure) {
    ASSERT_EQ(Command(scan), S_OK);
    const auto last = static_cast<std::uint32_t>(Marked().back());
    Refuse(StoreOperation::Write, {.table = "trans", .record = last}, 1, lockHeldElsewhere, 1);
    EXPECT_EQ(Command(send), E_FAIL);
    EXPECT_THAT(Marked(), Contains(last));
    EXPECT_EQ(Command(send), S_OK);
    EXPECT_THAT(Marked(), IsEmpty());
}

TEST_F(UsageTest, NewAndDeletedPaychecksFollow) {
    ASSERT_EQ(Command(scan + send), S_OK);
    const std::int64_t model = Since(activation).back();
    const std::unique_ptr<CPaycheck> next = host::CopyPaycheck(static_cast<std::uint32_t>(model));
    next->SetDate({3, 25, 2025});
    ASSERT_TRUE(host::SaveTransaction(*next));
    ASSERT_TRUE(host::DeleteTransaction(*Read(Since(activation).front())));
    EXPECT_EQ(Command(send), S_OK);
    EXPECT_EQ(IdsAtService(), Paychecks("payrollServiceID > 0", "payrollServiceID"));
    EXPECT_THAT(service.Holdings(userId).deleted.paychecks, SizeIs(1));
    EXPECT_EQ(CWendraDeletedItemsLog().FirstPaycheck(), 0u);
}

// --- with direct deposit

// The newest payroll waits for the Send Center.
class UsageWithDeposits : public UsageTest {
public:
    UsageWithDeposits() : UsageTest(true) {
        desk.OnDialog("pin", [](Values& values) {
            values["pin"] = "4711";
            return true;
        });
    }
    void SendFromSendCenter() {
        desk.AllowBoxes();
        EXPECT_TRUE(host::SendPayroll().sent);
        desk.AllowBoxes(false);
    }
    const std::string isDeposit = "rec IN (SELECT trans FROM line WHERE ddAccountNumber <> '')";
};

TEST_F(UsageWithDeposits, NoDepositIsMarkedOrPaid) {
    const Numbers waiting = Paychecks("onlineState = 1 AND " + isDeposit);
    ASSERT_FALSE(waiting.empty());
    EXPECT_EQ(Command(scan + send + withBoxes), S_OK); // waits for the Send Center, so no box reports a success
    EXPECT_THAT(IdsAtService(), IsEmpty());
    EXPECT_EQ(Paychecks("onlineState <> 0 AND " + isDeposit), waiting);

    EXPECT_EQ(Command(sendOnlyUsage), S_OK);
    EXPECT_FALSE(IdsAtService().empty());
    EXPECT_EQ(IdsAtService(), Paychecks("payrollServiceID > 0 AND NOT " + isDeposit, "payrollServiceID"));
    EXPECT_EQ(service.Holdings(userId).Deposited(), 0);
    EXPECT_THAT(service.Holdings(userId).transactions, IsEmpty());
    EXPECT_EQ(Paychecks("onlineState = 1 AND payrollEverSent = 0"), waiting);

    // The deposits have IDs below the service's next one now, and must be paid all the same.
    EXPECT_TRUE(ExistPaychecksToSend());
    SendFromSendCenter();
    std::string records;
    for (const std::int64_t record : waiting) records += (records.empty() ? "" : ",") + std::to_string(record);
    Statement deposits("SELECT abs(sum(amount)) FROM line WHERE ddAccountNumber <> '' AND trans IN (" + records + ")");
    ASSERT_TRUE(deposits.Step());
    EXPECT_EQ(service.Holdings(userId).Deposited(), deposits.Int(0));
    ASSERT_THAT(service.Holdings(userId).transactions, SizeIs(1));
    EXPECT_EQ(std::abs(service.Holdings(userId).transactions[0].cents), deposits.Int(0));
    EXPECT_THAT(Marked(), IsEmpty());
}

TEST_F(UsageWithDeposits, ChangesToEmployeesAndTheCompanyWaitForThePayrollSend) {
    SendFromSendCenter();
    ASSERT_EQ(Command(scan), S_OK);
    Statement first("SELECT rec FROM employee WHERE payrollServiceID = 1");
    ASSERT_TRUE(first.Step());
    CPayrollEmployee employee(static_cast<std::int32_t>(first.Int(0)));
    first.Step();
    ASSERT_FALSE(service.Holdings(userId).people.at(0).inactive);
    ASSERT_EQ(RecordChange::Done, ChangeRecord(employee, [&] {
                  employee.SetIsHidden(true);
                  employee.SetToSend(1);
                  return true;
              }));
    ASSERT_TRUE(GetPPayrollDynPrefs()->SetWendraSendCompanyInfo(1));
    ASSERT_TRUE(DBPreferences::SetCompanyDBPreference("OnlinePayrollServiceInfoReset", "true").Succeeded());

    ASSERT_EQ(Command(sendOnlyUsage), S_OK);
    EXPECT_THAT(Marked(), IsEmpty());
    EXPECT_TRUE(GetPPayrollDynPrefs()->GetWendraSendCompanyInfo());
    EXPECT_TRUE(SupportResetIsInEffect());

    SendFromSendCenter();
    EXPECT_TRUE(service.Holdings(userId).people.at(0).inactive);
    EXPECT_FALSE(GetPPayrollDynPrefs()->GetWendraSendCompanyInfo());
}

TEST_F(UsageWithDeposits, NeitherUsageDataNorAnUpdateCountsAsASendOfTheWholePayroll) {
    FileSystem::SetRemoteValue({"DDSend", "TVQDisabled"}, "1");
    RunSql("UPDATE pay_item SET to_send = 0");
    Clock::Stop(Clock::Seconds() + 60); // no item has been modified since
    ASSERT_EQ(Command(scan + sendOnlyUsage), S_OK);
    desk.AllowBoxes();
    ASSERT_TRUE(host::GetUpdate().updated);
    SendFromSendCenter();
    Statement items("SELECT count(*) FROM pay_item");
    ASSERT_TRUE(items.Step());
    EXPECT_THAT(service.Holdings(userId).items, SizeIs(items.Int(0)));

    // The next send starts the marking of the history, which leaves out the deposits that were never sent.
    SendFromSendCenter();
    EXPECT_FALSE(Paychecks("onlineState = 2 AND date < " + std::to_string(activation.Raw())).empty());
    EXPECT_THAT(
        Paychecks("onlineState <> 0 AND date < " + std::to_string(activation.Raw()) + " AND " + isDeposit), IsEmpty());
}

TEST_F(UsageWithDeposits, AChangeThatWaitsAtTheServiceComesWithTheNextUpdate) {
    SendFromSendCenter();
    const std::int64_t deposit = Paychecks("payrollServiceID > 0 AND " + isDeposit, "payrollServiceID").at(0);
    const std::int64_t returned = host::Staff(service, userId).ReturnDeposit(deposit, "2025-03-04", "Account closed");
    const auto isBooked = [&] {
        return Statement("SELECT 1 FROM trans WHERE view <> 20 AND payrollServiceID = " + std::to_string(returned))
            .Step();
    };
    const Util::TString token = GetPPayrollDynPrefs()->GetWendraToken();
    EXPECT_EQ(Command(scan + sendOnlyUsage), E_FAIL); // the service takes no data from a file that is behind
    EXPECT_EQ(GetPPayrollDynPrefs()->GetWendraToken(), token);
    EXPECT_FALSE(isBooked());
    EXPECT_FALSE(Marked().empty());

    desk.AllowBoxes();
    EXPECT_TRUE(host::GetUpdate().updated);
    EXPECT_TRUE(isBooked());
    EXPECT_EQ(Command(sendOnlyUsage), S_OK);
    EXPECT_THAT(Marked(), IsEmpty());
}

} // namespace
