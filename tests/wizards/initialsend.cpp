// The first upload, against the local service.
#include "app/host/deposits.h"
#include "host/commandhub/runner.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/dialogkit/wizard.h"
#include "host/hostbase/query.h"
#include "host/storehost/refuse.h"
#include "host/wagecalc/taxtablefile.h"
#include "resources/texts/service.h"
#include "service/featurestatuschange.h"
#include "service/firstuploadmarks.h"
#include "service/psdates.h"
#include "service/servicelevel.h"
#include "service/servicerecordchange.h"
#include "service/servicestates.h"
#include "tests/sync/withlocalservice.h"
#include "wizards/balancingexports.h"
#include "wizards/psapply.h"
#include "wizards/taxformreconciler.h"

#include <gmock/gmock.h>
#include <sqlite3.h>
#include <cstring>

namespace {

using namespace withservice;
using Status = host::LocalService::Status;
using Pass = host::LocalService::Pass;
using testing::IsEmpty;

class FirstUpload : public WithLocalService {
public:
    FirstUpload() : WithLocalService(Plan::DirectDeposit) {}

    // Replaces the bakery by a company that has paid by check since last year and has just enrolled.
    void EnrolNewCompany(DateType32 today, DateType32 lastPayDay) {
        host::CloseCompany();
        SetDay(today);
        example::MakeGarage(Path("new"), {3, 20, lastPayDay});
        SetServiceKey(example::bakerySubscription.key, example::bakerySubscription.subtype);
        ASSERT_TRUE(ChangeServiceRecord([&](ClassicPayrollService& record) {
            char id[32] = {};
            std::strcpy(id, userId.c_str());
            record.SetEsWendraUserID(id);
            return 0;
        }));
        Open("new");
        SetFeatureStatus(FeatureDD, ESG_FS_APPLIED_FOR);
        SetFeatureStatus(FeatureTFP, ESG_FS_APPLIED_FOR);
        service.SetServices(userId, Status::Applied, Status::Applied);
    }

    // The bakery sends its deposits, and then applies for the tax service.
    void ApplyWithDirectDeposit() {
        ASSERT_TRUE(Send().sent);
        SetFeatureStatus(FeatureTFP, ESG_FS_APPLIED_FOR);
        service.SetServices(userId, std::nullopt, Status::Applied);
    }

    static std::uint32_t NewestCheck() {
        return static_cast<std::uint32_t>(Number(
            "SELECT max(rec) FROM trans WHERE view = 20 AND rec NOT IN (SELECT trans FROM line WHERE ddAccountNumber "
            "<> '')"));
    }
    static InitialPSDataResultType Upload() { return SendInitialPSData(false, true, GetSystemDate()); }
    static std::string ThisYear() { return " AND t.date >> 16 = " + std::to_string(GetSystemDate().GetYear()); }
    bool WasShown(TextId text) const { return std::ranges::count(desk.boxes, text.entry, &Box::entry) != 0; }

    // Sums by payroll item what the service holds in the lines of that kind.
    Texts LinesAtService(const std::string& kind) const {
        std::map<std::int64_t, std::int64_t> sums;
        for (const auto& paycheck : service.Holdings(userId).paychecks) {
            for (const auto& line : paycheck.lines) sums[line.item] += line.kind == kind ? line.cents : 0;
        }
        Texts lines;
        for (const auto& [item, cents] : sums) {
            if (cents != 0) lines.insert(std::to_string(item) + ": " + std::to_string(cents));
        }
        return lines;
    }

    std::int64_t PeopleWithTaxData() const {
        sqlite3* file = nullptr;
        sqlite3_open_v2(AccountPath().c_str(), &file, SQLITE_OPEN_READWRITE, nullptr);
        std::int64_t count = 0;
        const auto add = [](void* counter, int, char**, char**) {
            ++*static_cast<std::int64_t*>(counter);
            return 0;
        };
        EXPECT_EQ(sqlite3_exec(file, "SELECT 1 FROM record WHERE text LIKE '%<EMPTAXINFO>%'", add, &count, nullptr), 0);
        sqlite3_close(file);
        return count;
    }

    // Lets an attempt fail. The service refuses a paycheck whose lines don't add up.
    void WithFault(const std::string& fault, const std::function<void()>& attempt, Pass pass = Pass::Data) {
        const char* const raiseNetPay =
            "UPDATE line SET amount = amount - ? WHERE position = 0 AND trans = (SELECT max(rec) FROM trans WHERE "
            "view = 20 AND rec NOT IN (SELECT trans FROM line WHERE ddAccountNumber <> ''))";
        if (fault == "refused") RunSql(raiseNetPay, 1);
        else service.Misbehave(fault, 1, pass);
        attempt();
        if (fault == "refused") RunSql(raiseNetPay, -1);
    }

    void ExpectTheYearOnceOnBothSides() const {
        EXPECT_TRUE(BothServicesAreActive());
        EXPECT_EQ(AllAtService(), AllInFile());
        EXPECT_EQ(Number("SELECT count(*) FROM trans t WHERE view = 20 AND payrollServiceID = 0" + ThisYear()), 0);
        EXPECT_EQ(Number("SELECT count(*) FROM trans WHERE onlineState = 1"), 0);
        EXPECT_EQ(
            LinesAtService("TAXLINE"),
            Rows("SELECT service_id || ': ' || sum(l.amount) FROM line l JOIN trans t ON t.rec = l.trans "
                 "JOIN pay_item i ON i.rec = l.payItem WHERE view = 20 AND NOT minor AND i.type BETWEEN 6 AND 10" +
                 ThisYear() + " GROUP BY service_id HAVING sum(l.amount)"));
    }
    static std::int64_t MarkedItems() { return Number("SELECT count(*) FROM pay_item WHERE to_send"); }
    static std::int64_t Transactions() { return Number("SELECT count(*) FROM trans"); }
};

TEST_F(FirstUpload, ActivatesTheCompanyAndOnlyTheNextPayrollIsWithdrawn) {
    EnrolNewCompany({8, 20, 2025}, {8, 15, 2025});
    const std::int64_t before = Transactions();
    ASSERT_EQ(Upload(), InitialDataSent) << testing::PrintToString(desk.Texts());
    ExpectTheYearOnceOnBothSides();
    EXPECT_EQ(Transactions(), before);
    EXPECT_EQ(GetOnTaxServiceDate(), DateType32(7, 1, 2025));
    EXPECT_EQ(GetPPayrollDynPrefs()->GetPSOnlineActiveDate(), GetSystemDate());
    EXPECT_TRUE(IsBackupToBeOffered());

    // A later change of the company's data does not make a first upload of the send.
    PayAgain(service.Holdings(userId).paychecks.back().id, {8, 29, 2025});
    GetPPayrollDynPrefs()->SetWendraSendCompanyInfo(1);
    const host::SendReport next = Send();
    EXPECT_TRUE(next.sent) << next.message;
    EXPECT_EQ(Transactions(), before + 2); // the paycheck and the withdrawal of its taxes
}

// Such a company is new, or has left its former service.
TEST_F(FirstUpload, ACompanyWithoutAPlanLearnsOfTheStartAndOfTheEnd) {
    EnrolNewCompany({8, 20, 2025}, {8, 15, 2025});
    SetServiceKey("", 0);
    ASSERT_LT(WhatClassicService(), 0);
    ASSERT_EQ(Upload(), InitialDataSent) << testing::PrintToString(desk.Texts());
    ExpectTheYearOnceOnBothSides();
    PayAgain(service.Holdings(userId).paychecks.back().id, {8, 29, 2025});
    ASSERT_TRUE(Send().sent) << testing::PrintToString(desk.Texts());
    EXPECT_GT(Withdrawn(), 0);
    service.SetServices(userId, Status::Terminated, Status::Terminated);
    EXPECT_TRUE(Update().updated) << testing::PrintToString(desk.Texts());
    EXPECT_TRUE(NoServiceIsInUse());
}

TEST_F(FirstUpload, IsNotRepeatedOnceTheServiceHasStarted) {
    EnrolNewCompany({8, 20, 2025}, {8, 15, 2025});
    ASSERT_EQ(Upload(), InitialDataSent);
    SetDay({10, 2, 2025});
    EXPECT_EQ(Upload(), InitialDataNotSent);
    EXPECT_TRUE(WasShown(text::TaxServiceHasStarted));
    EXPECT_EQ(GetOnTaxServiceDate(), DateType32(7, 1, 2025));
    EXPECT_EQ(GetPPayrollDynPrefs()->GetPSOnlineActiveDate(), DateType32(8, 20, 2025));
    EXPECT_THAT(WaitingMarks(), IsEmpty());
}

TEST_F(FirstUpload, OfAnEarlySignUpHasNoTransactionsAlsoWhenRepeated) {
    EnrolNewCompany({12, 22, 2025}, {12, 19, 2025});
    FailQuery(QueryFailure::Fails); // there may be payroll in the next year
    EXPECT_EQ(IsQTStartCorrect(0), StartNotStored);
    EXPECT_FALSE(GetPreferences()->GetBIsEarlySignUp());
    ASSERT_EQ(IsQTStartCorrect(0), StartsNextYear);
    EXPECT_EQ(GetQTStartFiling(), 4);
    service.Misbehave("cut", 1, Pass::Data);
    ASSERT_EQ(SendInitialPSData(true, false, GetSystemDate()), InitialDataNotActivated);
    ASSERT_EQ(SendInitialPSData(true, false, GetSystemDate()), InitialDataSent);
    EXPECT_THAT(service.Holdings(userId).paychecks, IsEmpty());
    EXPECT_EQ(AllAtService(), AllInFile());
    EXPECT_EQ(GetOnTaxServiceDate(), DateType32(1, 1, 2026));
    EXPECT_EQ(GetPPayrollDynPrefs()->GetPSOnlineActiveDate(), DateType32(1, 1, 2026));
}

TEST_F(FirstUpload, StartsTheTaxServiceAsItsArgumentsSayWhateverWasChosenBefore) {
    struct Case {
        DateType32 today;
        bool choseNextQuarter, earlySignup;
        DateType32 start;
    };
    const Case cases[] = {{{12, 22, 2025}, true, false, {10, 1, 2025}},
                          {{12, 22, 2025}, false, true, {1, 1, 2026}},
                          {{8, 20, 2025}, false, true, {10, 1, 2025}}};
    for (const Case& one : cases) {
        SCOPED_TRACE(DateToString(one.start, FourDigitYear).str());
        host::CloseCompany();
        for (const std::string& file : {AccountPath(), Path("new")}) std::filesystem::remove(file);
        EnrolNewCompany(one.today, DateSub(one.today, 5));
        const std::int32_t quarter = (one.today.GetMonth() - 1) / 3;
        IsQTStartCorrect(one.choseNextQuarter ? 0 : quarter);
        ASSERT_EQ(SendInitialPSData(one.earlySignup, !one.earlySignup, one.today), InitialDataSent)
            << testing::PrintToString(desk.Texts());
        EXPECT_EQ(GetOnTaxServiceDate(), one.start);
        EXPECT_EQ(GetPPayrollDynPrefs()->GetPSOnlineActiveDate(), std::max(one.start, one.today));
        EXPECT_EQ(service.Holdings(userId).paychecks.empty(), one.start.GetYear() != one.today.GetYear());
    }
}

TEST_F(FirstUpload, DoesNotStartNextYearWithPayrollOfThatYear) {
    EnrolNewCompany({12, 22, 2025}, {12, 19, 2025});
    const auto check =
        host::CopyPaycheck(static_cast<std::uint32_t>(Number("SELECT max(rec) FROM trans WHERE view = 20")));
    check->SetDate({1, 2, 2026});
    ASSERT_TRUE(host::SaveTransaction(*check));
    EXPECT_EQ(SendInitialPSData(true, false, GetSystemDate()), InitialDataBadStart);
    EXPECT_TRUE(WasShown(text::PayrollDatedNextYear));
}

// The first attempt has marked the year's payroll, with deposits that the service was never to pay.
TEST_F(FirstUpload, ForNextYearLeavesNoMarksOfAnAttemptToStartThisYear) {
    ApplyWithDirectDeposit();
    SetDay({12, 15, 2025});
    for (const char* const fault : {"gateway-down", "refused"})
        WithFault(fault, [] { EXPECT_EQ(UploadInitialData(false, true, GetSystemDate()), InitialDataNotSent); });
    const auto marked = Number("SELECT max(rec) FROM trans WHERE view = 20 AND onlineState = 1 AND NOT onService");
    Refuse(StoreOperation::Write, {.table = "trans", .record = static_cast<std::uint32_t>(marked)}, -1);
    EXPECT_EQ(SendInitialPSData(true, false, GetSystemDate()), InitialDataNotActivated);
    ClearRefusals();
    ASSERT_EQ(SendInitialPSData(true, false, GetSystemDate()), InitialDataSent);
    EXPECT_THAT(WaitingMarks(), IsEmpty());
    const std::int64_t deposited = service.Holdings(userId).Deposited();
    PayAgain(Deposit(), {12, 24, 2025});
    ASSERT_TRUE(Send().sent) << testing::PrintToString(desk.Texts());
    EXPECT_GT(service.Holdings(userId).Deposited(), deposited);
}

TEST_F(FirstUpload, FromTheReconcilerBringsTheTaxDataAndPaysNoDepositAgain) {
    ApplyWithDirectDeposit();
    const std::int64_t before = Transactions(), deposited = service.Holdings(userId).Deposited();
    ASSERT_GT(deposited, 0);
    ASSERT_THAT(LinesAtService("TAXLINE"), IsEmpty());
    ASSERT_EQ(PeopleWithTaxData(), 0);

    VXCPS::TaxFormReconciler reconciler(VXCPS::DeferGathering);
    ASSERT_EQ(reconciler.SendInitialData(0, 1, GetSystemDate()), InitialDataSent);
    host::RunMessages();
    ExpectTheYearOnceOnBothSides();
    EXPECT_EQ(PeopleWithTaxData(), Number("SELECT count(*) FROM employee JOIN name USING (rec) WHERE NOT deleted"));
    EXPECT_EQ(Transactions(), before); // nothing was withdrawn
}

TEST_F(FirstUpload, WaitsForThePaychecksThatTheServiceIsToPay) {
    SetFeatureStatus(FeatureTFP, ESG_FS_APPLIED_FOR);
    EXPECT_EQ(Upload(), InitialDataPaychecksWait);
    FailQuery(QueryFailure::Fails);
    EXPECT_EQ(Upload(), InitialDataPaychecksWait);
    EXPECT_THAT(service.Holdings(userId).paychecks, IsEmpty());

    SetFeatureStatus(FeatureTFP, ESG_FS_INACTIVE);
    ApplyWithDirectDeposit();
    service.Misbehave("cut", 1, Pass::Data);
    ASSERT_EQ(Upload(), InitialDataNotActivated);
    PayAgain(Deposit(), {3, 25, 2025});
    EXPECT_EQ(Upload(), InitialDataPaychecksWait);
    Update(); // brings the activation
    EXPECT_EQ(Upload(), InitialDataPaychecksWait);
}

TEST_F(FirstUpload, WaitsForDepositsThatHaveLostTheirService) {
    SetFeatureStatus(FeatureDD, ESG_FS_TERMINATED);
    SetFeatureStatus(FeatureTFP, ESG_FS_APPLIED_FOR);
    service.SetServices(userId, Status::Terminated, Status::Applied);
    EXPECT_EQ(Upload(), InitialDataPaychecksWait);
    EXPECT_TRUE(WasShown(text::DepositsWaitWithoutService));
    const std::string waiting = "SELECT rec FROM trans WHERE view = 20 AND onlineState = 1";
    for (const std::string& deposit : Rows(waiting))
        ASSERT_TRUE(host::PayByCheck(static_cast<std::uint32_t>(std::stoul(deposit))));
    EXPECT_EQ(Upload(), InitialDataSent) << testing::PrintToString(desk.Texts());
    ExpectTheYearOnceOnBothSides();
}

// The service stops the deposit of a paycheck only if the void comes with an ordinary send.
TEST_F(FirstUpload, WaitsForAVoidThatStopsADeposit) {
    PayAgain(Deposit(), {3, 25, 2025});
    const std::uint32_t later = Paycheck(Number("SELECT max(payrollServiceID) FROM trans WHERE view = 20"));
    ApplyWithDirectDeposit();
    const std::int64_t withdrawn = Withdrawn();
    service.Misbehave("gateway-down", 1, Pass::Data);
    ASSERT_EQ(Upload(), InitialDataNotActivated);
    ASSERT_TRUE(host::VoidTransaction(*Read(later)));
    EXPECT_EQ(Upload(), InitialDataPaychecksWait);
    EXPECT_TRUE(Update().updated); // shows that the upload has not arrived
    ASSERT_TRUE(Send().sent) << testing::PrintToString(desk.Texts());
    EXPECT_LT(Withdrawn(), withdrawn);
    WithFault(
        "gateway-down", [] { EXPECT_EQ(Upload(), InitialDataNotActivated); }, Pass::Update);
    ASSERT_EQ(Upload(), InitialDataSent) << testing::PrintToString(desk.Texts()); // the service knows the void
    ExpectTheYearOnceOnBothSides();
}

TEST_F(FirstUpload, NeedsARecentDateOfThisQuarterAndAStart) {
    EnrolNewCompany({7, 3, 2025}, {6, 27, 2025});
    for (const DateType32 date : {DateType32(6, 30, 2025), DateType32(7, 5, 2025), DateType32()})
        EXPECT_EQ(SendInitialPSData(false, true, date), InitialDataBadStart);
    EXPECT_FALSE(WasShown(text::ChooseStartQuarter));
    EXPECT_EQ(SendInitialPSData(false, false, {7, 4, 2025}), InitialDataBadStart);
    EXPECT_TRUE(WasShown(text::ChooseStartQuarter));
    SetDay({7, 5, 2025});
    EXPECT_EQ(SendInitialPSData(false, true, {7, 1, 2025}), InitialDataBadStart);
    EXPECT_EQ(SendInitialPSData(false, true, {7, 2, 2025}), InitialDataSent);

    ASSERT_TRUE(KeepFormerMarks());
    GetPPayrollDynPrefs()->SetPSOnlineActiveDate({});
    desk.AnswerText("Time of the payroll service", "Yes");
    service.SetClock(Clock::Seconds() + 4 * 24 * 3600);
    EXPECT_EQ(Upload(), InitialDataClockDiffers);
}

// Paychecks wait in all these companies.
TEST_F(FirstUpload, NeedsTheTaxServiceButABadDateIsReportedFirst) {
    const struct {
        std::int32_t deposits, taxes;
        InitialPSDataResultType result, withBadDate = InitialDataBadStart;
    } cases[] = {{ESG_FS_ACTIVE, ESG_FS_INACTIVE, InitialDataNotSent},
                 {ESG_FS_ACTIVE, ESG_FS_APPLIED_FOR, InitialDataPaychecksWait, InitialDataPaychecksWait},
                 {ESG_FS_APPLIED_FOR, ESG_FS_APPLIED_FOR, InitialDataPaychecksWait},
                 {ESG_FS_ACTIVE, ESG_FS_ACTIVE, InitialDataPaychecksWait},
                 {ESG_FS_TERMINATED, ESG_FS_TERMINATED, InitialDataNotActivated}};
    for (const auto& [deposits, taxes, result, withBadDate] : cases) {
        SCOPED_TRACE(testing::PrintToString(std::pair(deposits, taxes)));
        SetFeatureStatus(FeatureDD, deposits);
        SetFeatureStatus(FeatureTFP, taxes);
        const Texts marks = WaitingMarks();
        RunSql("UPDATE employee SET toSend = ?", 0);
        EXPECT_EQ(SendInitialPSData(false, true, {1, 2, 2025}), withBadDate);
        EXPECT_EQ(SendInitialPSData(false, false, GetSystemDate()), withBadDate);
        EXPECT_EQ(Upload(), result);
        EXPECT_EQ(WaitingMarks(), marks);
        EXPECT_EQ(Number("SELECT count(*) FROM employee WHERE toSend"), 0);
    }
}

TEST_F(FirstUpload, StartsATaxServiceThatIsActiveWithoutAStart) {
    EnrolNewCompany({8, 20, 2025}, {8, 15, 2025});
    SetFeatureStatus(FeatureTFP, ESG_FS_ACTIVE);
    GetPPayrollDynPrefs()->SetWendraDtActive(0);
    service.SetServices(userId, Status::Active, Status::Active);
    ASSERT_EQ(SendInitialPSData(true, false, GetSystemDate()), InitialDataSent) << testing::PrintToString(desk.Texts());
    EXPECT_EQ(GetOnTaxServiceDate(), DateType32(10, 1, 2025));
    ExpectTheYearOnceOnBothSides();
}

// Other uploads of such a company ask for whole modifications too.
TEST_F(FirstUpload, OfACompanyThatUploadsItsDataIsNotTakenForUnconfirmed) {
    EnrolNewCompany({8, 20, 2025}, {8, 15, 2025});
    ASSERT_EQ(Upload(), InitialDataSent);
    SetFeatureStatus(FeatureCLOUD2, ESG_FS_ACTIVE);
    GetPPayrollDynPrefs()->SetWendraSendFullPaycheckMods(1);
    GetPPayrollDynPrefs()->SetPSOnlineActiveDate({}); // as after a start by the provider
    EXPECT_EQ(Upload(), InitialDataNotSent);
    EXPECT_TRUE(WasShown(text::TaxServiceHasStarted));
}

TEST_F(FirstUpload, IsNotSentWhenARecordCannotBeMarked) {
    ApplyWithDirectDeposit();
    const Texts before = AllAtService();
    Refuse(StoreOperation::Write, {.table = "employee"}, -1);
    EXPECT_EQ(Upload(), InitialDataNotActivated);
    ClearRefusals();
    EXPECT_EQ(AllAtService(), before);
    EXPECT_THAT(WaitingMarks(), IsEmpty());
}

TEST_F(FirstUpload, IsNotSentWithoutAPayeeForItsWithdrawals) {
    EnrolNewCompany({5, 20, 2025}, {5, 16, 2025});
    Refuse(StoreOperation::Lock, {.lock = LockKind::List, .group = nameList}, -1);
    EXPECT_EQ(Upload(), InitialDataNotActivated);
    ClearRefusals();
    EXPECT_THAT(service.Holdings(userId).paychecks, IsEmpty());
}

// The company has left the service since the first upload, or the service has not activated it yet.
TEST_F(FirstUpload, ARepetitionThatFailsLeavesTheWagesAndTaxesThatTheServiceHas) {
    ApplyWithDirectDeposit();
    ASSERT_EQ(Upload(), InitialDataSent);
    const Texts taxes = LinesAtService("TAXLINE");
    for (const bool hasLeft : {false, true}) {
        SCOPED_TRACE(hasLeft);
        if (hasLeft) {
            SetFeatureStatus(FeatureTFP);
            ASSERT_TRUE(ChangeFeatureStatus(FeatureTFP, ESG_FS_TERMINATED));
            ASSERT_TRUE(NoServiceIsInUse());
            SetServiceKey(example::bakerySubscription.key, example::bakerySubscription.subtype);
            ASSERT_TRUE(ChangeFeatureStatus(FeatureDD, ESG_FS_ACTIVE));
        }
        SetFeatureStatus(FeatureTFP, ESG_FS_APPLIED_FOR);
        service.SetServices(userId, std::nullopt, Status::Applied);
        for (const char* const fault : {"gateway-down", "refused"}) {
            WithFault(fault, [] { EXPECT_EQ(Upload(), InitialDataNotActivated); });
            const std::int64_t deposited = service.Holdings(userId).Deposited();
            PayAgain(Deposit(), {3, 25, 2025});
            ASSERT_TRUE(Send().sent) << testing::PrintToString(desk.Texts());
            EXPECT_GT(service.Holdings(userId).Deposited(), deposited);
            EXPECT_EQ(LinesAtService("TAXLINE"), taxes);
        }
    }
    ASSERT_EQ(Upload(), InitialDataSent) << testing::PrintToString(desk.Texts());
    ExpectTheYearOnceOnBothSides();
}

// The fault of the first attempt, whether an update follows it, and whether the company has direct deposit.
class RepeatedFirstUpload : public FirstUpload,
                            public testing::WithParamInterface<std::tuple<std::string, bool, bool>> {};

TEST_P(RepeatedFirstUpload, LeavesEverythingOnceOnBothSides) {
    const auto& [fault, withUpdate, hasDeposits] = GetParam();
    if (hasDeposits) ApplyWithDirectDeposit();
    else EnrolNewCompany({5, 20, 2025}, {5, 16, 2025});
    const std::int64_t before = Transactions();
    CArguments arguments("earlySignup=false&fileThisQtr=true");
    arguments.PutDate("initialDate", GetSystemDate());
    const CCommandAndArgs command("vxw:send_payroll_balance_file", arguments);
    WithFault(fault, [&] { EXPECT_LT(ExecuteCommand(command), 0); });
    if (withUpdate) Update();
    desk.boxes.clear();
    ASSERT_EQ(ExecuteCommand(command), 0) << testing::PrintToString(desk.Texts());
    ExpectTheYearOnceOnBothSides();
    EXPECT_EQ(Transactions(), before);
}

INSTANTIATE_TEST_SUITE_P(Faults, RepeatedFirstUpload,
                         testing::Combine(testing::Values("refused", "cut", "gateway-down"), testing::Bool(),
                                          testing::Bool()));

TEST_F(FirstUpload, ALostResponseAndAnUpdateLeaveNoLaterPaycheckBehind) {
    EnrolNewCompany({5, 20, 2025}, {5, 16, 2025});
    WithFault("cut", [] { EXPECT_EQ(UploadInitialData(false, true, GetSystemDate()), InitialDataNotSent); });
    PayAgain(Number("SELECT max(payrollServiceID) FROM trans WHERE view = 20"), {5, 30, 2025});
    EXPECT_TRUE(Update().updated); // brings the activation
    ASSERT_TRUE(Send().sent) << testing::PrintToString(desk.Texts());
    ExpectTheYearOnceOnBothSides();
}

TEST_F(FirstUpload, ALostResponseInJanuaryLeavesNoLaterPaycheckBehind) {
    EnrolNewCompany({1, 6, 2026}, {12, 26, 2025});
    WithFault("cut", [] { EXPECT_EQ(UploadInitialData(false, true, GetSystemDate()), InitialDataNotSent); });
    const auto check =
        host::CopyPaycheck(static_cast<std::uint32_t>(Number("SELECT max(rec) FROM trans WHERE view = 20")));
    check->SetDate({1, 16, 2026});
    ASSERT_TRUE(host::SaveTransaction(*check));
    EXPECT_TRUE(Update().updated); // brings the activation
    EXPECT_EQ(Number("SELECT count(*) FROM trans WHERE view = 20 AND onlineState = 1"), 1);
    ASSERT_TRUE(Send().sent) << testing::PrintToString(desk.Texts());
    EXPECT_GT(Withdrawn(), 0) << "the taxes of that check";
    ExpectTheYearOnceOnBothSides();
}

// The company may have paid the taxes of its checks itself, so it decides which of them the service is to have.
TEST_F(FirstUpload, AnActivationWithoutOneTellsOfThePaychecksThatTheServiceLacks) {
    ApplyWithDirectDeposit();
    const auto check = host::CopyPaycheck(NewestCheck());
    check->SetDate({3, 25, 2025});
    ASSERT_TRUE(host::SaveTransaction(*check));
    const auto waiting = [] { return Number("SELECT count(*) FROM trans WHERE view = 20 AND onlineState = 1"); };
    const auto told = [this] {
        return std::ranges::any_of(desk.boxes, [](const Box& box) {
            return box.text.find("paychecks dated 01/01/2025") != std::string::npos;
        });
    };
    ASSERT_TRUE(Update().updated);
    EXPECT_FALSE(told());
    service.SetServices(userId, std::nullopt, Status::Active);
    ASSERT_TRUE(Update().updated);
    EXPECT_TRUE(told()) << testing::PrintToString(desk.Texts());
    EXPECT_EQ(waiting(), 0);

    const std::int64_t withdrawn = Withdrawn();
    const auto again = Read(static_cast<std::uint32_t>(Number("SELECT max(rec) FROM trans WHERE view = 20")));
    ASSERT_TRUE(host::SaveTransaction(*again));
    EXPECT_EQ(waiting(), 1);
    ASSERT_TRUE(Send().sent);
    EXPECT_GT(Withdrawn(), withdrawn) << "the taxes of that paycheck";
    EXPECT_FALSE(told());
}

TEST_F(FirstUpload, ThatHasFailedCanBeRepeatedAfterAStartByTheProvider) {
    ApplyWithDirectDeposit();
    WithFault("gateway-down", [] { EXPECT_EQ(Upload(), InitialDataNotActivated); });
    staff.StartTaxService("2025-03-04");
    ASSERT_TRUE(Update().updated);
    service.Misbehave("gateway-down", 1, Pass::Update);
    EXPECT_EQ(Upload(), InitialDataNotSent);
    host::PayrollWaits(); // collects what another send would carry
    EXPECT_EQ(Number("SELECT count(*) FROM trans WHERE view = 20 AND onlineState = 1"), 0);
    ASSERT_EQ(Upload(), InitialDataSent) << testing::PrintToString(desk.Texts());
    ExpectTheYearOnceOnBothSides();
}

// The tax service is to start later, but direct deposit goes on.
TEST_F(FirstUpload, DepositsArePaidWhileTheCompanyWaitsForAStartNextYear) {
    ApplyWithDirectDeposit();
    GetPreferences()->SetBIsEarlySignUp(true);
    GetPreferences()->SetDtSuggstActDate({4, 1, 2025});
    PayAgain(Deposit(), {3, 25, 2025});
    const std::int64_t deposited = service.Holdings(userId).Deposited();
    ASSERT_TRUE(Send().sent) << testing::PrintToString(desk.Texts());
    EXPECT_EQ(Number("SELECT count(*) FROM trans WHERE onlineState = 1"), 0);
    EXPECT_GT(service.Holdings(userId).Deposited(), deposited);
    EXPECT_EQ(PaychecksAtService(), PaychecksInFile());
}

TEST_F(FirstUpload, DepositsArePaidBetweenActivationAndStartWithoutTaxes) {
    ASSERT_TRUE(Send().sent);
    SetDay({12, 15, 2025});
    SetFeatureStatus(FeatureTFP, ESG_FS_APPLIED_FOR);
    service.SetServices(userId, std::nullopt, Status::Applied);
    ASSERT_EQ(IsQTStartCorrect(0), StartsNextYear);
    ASSERT_EQ(SendInitialPSData(true, false, GetSystemDate()), InitialDataSent);
    const std::int64_t deposited = service.Holdings(userId).Deposited(), withdrawn = Withdrawn();
    PayAgain(Deposit(), {12, 24, 2025});
    ASSERT_TRUE(Send().sent) << testing::PrintToString(desk.Texts());
    EXPECT_GT(service.Holdings(userId).Deposited(), deposited);
    EXPECT_EQ(Withdrawn() - withdrawn, service.Holdings(userId).Deposited() - deposited);
}

enum class AfterFailure : std::uint8_t { ASend, ARepetitionThatFails, AStartByTheProvider };

class CheckAfterFailedUpload : public FirstUpload, public testing::WithParamInterface<AfterFailure> {};

TEST_P(CheckAfterFailedUpload, IsUploadedAsUsualByACompanyThatUploadsItsChecks) {
    SetFeatureStatus(FeatureCLOUD2);
    ApplyWithDirectDeposit();
    const auto failToUpload = [this] {
        WithFault(
            "gateway-down", [] { EXPECT_EQ(Upload(), InitialDataNotActivated); }, Pass::Update);
    };
    failToUpload();
    const auto check = host::CopyPaycheck(NewestCheck());
    check->SetDate({3, 25, 2025});
    ASSERT_TRUE(host::SaveTransaction(*check));
    if (GetParam() == AfterFailure::ARepetitionThatFails) failToUpload();
    const bool taxServiceStarts = GetParam() == AfterFailure::AStartByTheProvider;
    if (taxServiceStarts) staff.StartTaxService("2025-03-04");
    const std::int64_t withdrawn = Withdrawn();
    ASSERT_TRUE(Send().sent || Send().sent) << testing::PrintToString(desk.Texts());
    const auto id = Number("SELECT payrollServiceID FROM trans WHERE rec = " + std::to_string(check->GetRecNum()));
    const auto held = service.Holdings(userId).paychecks;
    EXPECT_EQ(std::ranges::count(held, id, &host::ServiceHoldings::Entry::id), 1);
    EXPECT_EQ(Withdrawn() > withdrawn, taxServiceStarts) << "the taxes of that check";
}

INSTANTIATE_TEST_SUITE_P(Companies, CheckAfterFailedUpload,
                         testing::Values(AfterFailure::ASend, AfterFailure::ARepetitionThatFails,
                                         AfterFailure::AStartByTheProvider));

enum class Applicant : std::uint8_t { IsNew, HasDeposits, HasDepositsAndWithdraws };

// The fault of the first upload, and whose it is.
class SendAfterFailedUpload : public FirstUpload,
                              public testing::WithParamInterface<std::tuple<std::string, Applicant>> {
public:
    void WithdrawApplication() {
        using namespace form::SignUp;
        ASSERT_TRUE(LoadTaxTable());
        desk.Answer(text::WithdrawQuestion, "Yes");
        desk.OnWizard(Id, [](WizardDriver& wizard) {
            if (wizard.Pane() == StepsPane) {
                wizard.Back();
            } else {
                EXPECT_TRUE(wizard.Press(Withdraw));
                wizard.Cancel();
            }
        });
        DoWendraApply(ApplySignUp, false, nullptr);
        EXPECT_TRUE(DirectDepositIsActive() && TaxServiceIsOff());
    }
};

// The upload is the wizard's, which leaves the year marked. A check and, if possible, a deposit are written after it.
TEST_P(SendAfterFailedUpload, PaysOnlyTheNewDepositAndLosesNothing) {
    const auto& [fault, applicant] = GetParam();
    const bool hasDeposits = applicant != Applicant::IsNew, withdraws = applicant == Applicant::HasDepositsAndWithdraws;
    if (hasDeposits) ApplyWithDirectDeposit();
    else EnrolNewCompany({5, 20, 2025}, {5, 16, 2025});
    const std::size_t held = service.Holdings(userId).paychecks.size();
    const std::int64_t deposit = hasDeposits ? Deposit() : 0;
    WithFault(fault, [] { EXPECT_EQ(UploadInitialData(false, true, GetSystemDate()), InitialDataNotSent); });
    EXPECT_THAT(host::ReadWaitingDeposits().toPay, IsEmpty());
    if (withdraws) WithdrawApplication();
    const DateType32 payDay = hasDeposits ? DateType32(3, 25, 2025) : DateType32(5, 30, 2025);
    PayAgain(Number("SELECT max(payrollServiceID) FROM trans WHERE view = 20 AND rec NOT IN "
                    "(SELECT trans FROM line WHERE ddAccountNumber <> '')"),
             payDay);
    if (hasDeposits) PayAgain(deposit, payDay);
    const std::int64_t withdrawn = Withdrawn();

    // The history is too old to be paid, but was paid long ago.
    const bool arrived = fault == "cut";
    EXPECT_EQ(Send().sent, !arrived) << testing::PrintToString(desk.Texts());
    EXPECT_EQ(std::ranges::count(desk.forms, form::LatePayroll::Id), 0);
    EXPECT_EQ(WasShown(text::TaxServiceBeganDuringSend), arrived);
    ASSERT_TRUE(!arrived || Send().sent) << testing::PrintToString(desk.Texts());
    const std::string due = arrived ? "(ddAccountNumber <> '' OR i.type BETWEEN 6 AND 10)" : "ddAccountNumber <> ''";
    const std::int64_t paid = Number(
        "SELECT coalesce(sum(abs(amount)), 0) FROM line JOIN pay_item i ON i.rec = payItem WHERE NOT minor AND " + due +
        " AND trans IN (SELECT rec FROM trans WHERE view = 20 AND onService AND date = " +
        std::to_string(payDay.Raw()) + ")");
    EXPECT_EQ(paid > 0, hasDeposits || arrived); // with the taxes of the check once the tax service has begun
    EXPECT_EQ(Withdrawn(), withdrawn + paid);
    if (!arrived) {
        EXPECT_EQ(service.Holdings(userId).paychecks.size(), held + (hasDeposits ? 1 : 0));
        EXPECT_FALSE(host::PayrollWaits());
        EXPECT_EQ(MarkedItems() > 0, !withdraws);
        if (withdraws) SetFeatureStatus(FeatureTFP, ESG_FS_APPLIED_FOR);
        ASSERT_EQ(Upload(), InitialDataSent) << testing::PrintToString(desk.Texts());
    }
    ExpectTheYearOnceOnBothSides();
}

// The company has been told that the taxes of that upload are its own.
struct StartByProvider {
    const char* fault;
    bool beforeUpload = false; // whose update then brings it
    bool onlyDeposits = false; // the company pays nobody by check
};

class FailedUploadAndStartByProvider : public FirstUpload, public testing::WithParamInterface<StartByProvider> {};

TEST_P(FailedUploadAndStartByProvider, WithdrawsNoTaxesOfPaidDepositsAndTakesTheirVoids) {
    const auto& [fault, beforeUpload, onlyDeposits] = GetParam();
    if (onlyDeposits)
        RunSql("UPDATE trans SET date = date - ? WHERE view = 20 AND onlineState = 0 AND date >> 16 = 2025", 1 << 16);
    ApplyWithDirectDeposit();
    const host::ServiceHoldings before = service.Holdings(userId);
    if (beforeUpload) staff.StartTaxService("2025-03-04");
    WithFault(fault, [] { EXPECT_EQ(UploadInitialData(false, true, GetSystemDate()), InitialDataNotSent); });
    if (!beforeUpload) staff.StartTaxService("2025-03-04");
    ASSERT_TRUE(host::VoidTransaction(*Read(Paycheck(Deposit()))));
    ASSERT_TRUE(Send().sent || Send().sent) << testing::PrintToString(desk.Texts());
    EXPECT_THAT(desk.forms, testing::Not(testing::Contains(form::LatePayroll::Id)));

    const host::ServiceHoldings after = service.Holdings(userId);
    std::int64_t credited = 0;
    for (const auto& one : after.transactions) {
        const bool isOwnPayment = !one.uniqueId.empty();
        if (one.id >= before.next.transaction && !isOwnPayment) credited += one.cents;
    }
    EXPECT_GT(credited, 0);
    EXPECT_EQ(credited, before.Deposited() - after.Deposited());
}

INSTANTIATE_TEST_SUITE_P(
    Faults, FailedUploadAndStartByProvider,
    testing::Values(StartByProvider{.fault = "refused"}, StartByProvider{.fault = "gateway-down"},
                    StartByProvider{.fault = "gateway-down", .onlyDeposits = true},
                    StartByProvider{.fault = "refused", .beforeUpload = true},
                    StartByProvider{.fault = "gateway-down", .beforeUpload = true},
                    StartByProvider{.fault = "gateway-down", .beforeUpload = true, .onlyDeposits = true}));

INSTANTIATE_TEST_SUITE_P(
    Faults, SendAfterFailedUpload,
    testing::Combine(testing::Values("refused", "cut", "gateway-down"),
                     testing::Values(Applicant::IsNew, Applicant::HasDeposits, Applicant::HasDepositsAndWithdraws)));

} // namespace
