// Companies whose services were cancelled with the support keys, and that come back to the same account. The service
// still has their payroll, under the IDs that the company file has cleared.
#include "foundation/supportmodes.h"
#include "host/commandhub/arguments.h"
#include "host/ledgerentries/calcpayitem.h"
#include "host/wagecalc/taxtablefile.h"
#include "resources/texts/service.h"
#include "service/featurestatuschange.h"
#include "service/psidqueries.h"
#include "service/psmark.h"
#include "service/servicestates.h"
#include "tests/sync/withlocalservice.h"
#include "wizards/initialsend.h"
#include "wizards/psapply.h"

#include <gmock/gmock.h>

namespace {

using namespace withservice;
using testing::IsEmpty;

struct Cancellation {
    Plan plan;
    PayrollClearLevel level;
};

class Cancelled : public WithLocalService, public testing::WithParamInterface<Cancellation> {
public:
    Cancelled() : WithLocalService(GetParam().plan) {}

    void Cancel() {
        GetSupportModes().restrictionsSuspended = true;
        desk.Answer(text::EmergencyCancelQuestion, "Yes");
        desk.AnswerText("Do you really want to cancel", "Yes");
        EmergencyCancelPSApply(GetParam().level);
        GetSupportModes().restrictionsSuspended = false;
        ASSERT_TRUE(NoServiceIsInUse());
        SetDay({3, 5, 2025});
    }
    // The service's page knows only direct deposit. An update brings the tax service.
    static void TakePageOf(const std::string& account, const char* status = "ACTIVE") {
        CArguments page;
        page.PutString("PSID", account);
        page.PutString("ServiceKey", example::bakerySubscription.key);
        page.PutString("Subtype", "3");
        page.PutString("FeatureStatusDD", status);
        ASSERT_EQ(ProcessSignupRespArgumentsV2(page), 0);
    }
    void GetFirstUpdate() {
        const host::SendReport report = Update();
        ASSERT_TRUE(report.updated) << report.message;
        ASSERT_EQ(TaxServiceIsActive(), plan == Plan::TaxService);
    }
    void Return() {
        TakePageOf(userId);
        GetFirstUpdate();
    }
    static std::uint32_t NewestDeposit() {
        return static_cast<std::uint32_t>(Number("SELECT max(trans) FROM line JOIN trans ON trans.rec = trans WHERE "
                                                 "ddAccountNumber <> '' AND NOT isDraft AND NOT isVoid"));
    }
    static std::uint32_t NewestCheck() {
        return static_cast<std::uint32_t>(Number(
            "SELECT max(rec) FROM trans WHERE view = 20 AND NOT isVoid AND NOT isDraft AND rec NOT IN (SELECT "
            "trans FROM line WHERE ddAccountNumber <> '')"));
    }
    // The transactions of each kind and day: their number, voids and sum.
    static Texts Books() {
        return Rows("SELECT view || ' ' || date || ': ' || count(*) || ' ' || sum(isVoid) || ' ' || sum(amount) "
                    "FROM line JOIN trans ON trans.rec = trans WHERE position = 0 GROUP BY view, date");
    }
    void PayAndSend() {
        const std::unique_ptr<CPaycheck> paycheck = host::CopyPaycheck(NewestDeposit());
        paycheck->SetDate({3, 25, 2025});
        ASSERT_TRUE(host::SaveTransaction(*paycheck));
        const std::int64_t withdrawn = Withdrawn();
        const host::SendReport report = Send();
        EXPECT_TRUE(report.sent) << report.message;
        EXPECT_GT(Withdrawn(), withdrawn);
        EXPECT_THAT(WaitingMarks(), IsEmpty());
        if (plan == Plan::TaxService) {
            EXPECT_EQ(AllInFile(), AllAtService());
        }
    }
};

TEST_P(Cancelled, TheReturnBooksNothingTwice) {
    using enum host::LocalService::Status;
    ASSERT_TRUE(Send().sent);
    const Texts books = Books();
    MakeSecondCopy(); // a backup, which keeps the IDs
    Cancel();
    service.SetServices(userId, Terminated, plan == Plan::TaxService ? Terminated : No);
    TakePageOf(userId, "APPLIED");
    EXPECT_TRUE(Update().updated); // turns the application down
    EXPECT_TRUE(NoServiceIsInUse());
    EXPECT_EQ(Books(), books);
    service.SetServices(userId, Active, plan == Plan::TaxService ? Active : No);
    Return();
    EXPECT_EQ(Books(), books);
    PayAndSend();
    const std::int64_t transactions = Number("SELECT count(*) FROM trans");
    Open("second");
    const host::SendReport report = Update();
    EXPECT_TRUE(report.updated) << report.message;
    const std::int64_t lacking = plan == Plan::TaxService ? 0 : 1; // without it, the service has no whole paychecks
    EXPECT_EQ(Number("SELECT count(*) FROM trans"), transactions - lacking);
    Cancel(); // the service does not know the list ID of the paycheck that the update has added
    Return();
    EXPECT_EQ(Number("SELECT count(*) FROM trans"), transactions - lacking);
}

TEST_P(Cancelled, PayrollWhoseResponseWasLostIsPaidOnce) {
    SendInVain("cut");
    const std::int64_t withdrawn = Withdrawn(), paychecks = Number("SELECT count(*) FROM trans WHERE view = 20");
    Cancel();
    Return();
    EXPECT_TRUE(Send().sent);
    EXPECT_EQ(Withdrawn(), withdrawn);
    EXPECT_EQ(Number("SELECT count(*) FROM trans WHERE view = 20"), paychecks);
    PayAndSend();
}

TEST_P(Cancelled, VoidsThatWereMadeMeanwhileStayVoid) {
    ASSERT_TRUE(Send().sent);
    const auto voidNewest = [] {
        const std::unique_ptr<CPaycheck> paycheck = Read(NewestDeposit());
        EXPECT_TRUE(host::VoidTransaction(*paycheck));
    };
    voidNewest(); // its taxes are logged now, and again when the update brings the paycheck
    Cancel();
    voidNewest();
    TakePageOf(userId);
    voidNewest();
    const Texts books = Books();
    GetFirstUpdate();
    EXPECT_EQ(Books(), books);
    const host::SendReport report = Send();
    EXPECT_TRUE(report.sent) << report.message;
    if (plan == Plan::TaxService) {
        EXPECT_EQ(
            std::ranges::count(service.Holdings(userId).paychecks, true, &host::ServiceHoldings::Entry::voided), 3);
    }
    PayAndSend();
}

TEST_P(Cancelled, AnEditOfAnEarlierDepositDoesNotPayItFromANewAccount) {
    using enum host::LocalService::Status;
    ASSERT_TRUE(Send().sent);
    Cancel();
    if (GetParam().level == ClearEverSent) SetDay({3, 14, 2025}); // then only its date shows that it was paid
    const std::string account = "100200399";
    service.SetServices(account, Active, plan == Plan::TaxService ? Active : No);
    TakePageOf(account);
    GetFirstUpdate();
    const std::unique_ptr<CPaycheck> paycheck = Read(NewestDeposit());
    paycheck->SetMemo("Paid");
    ASSERT_TRUE(host::SaveTransaction(*paycheck));
    const host::SendReport report = Send();
    EXPECT_TRUE(report.sent) << report.message;
    EXPECT_THAT(service.Holdings(account).transactions, IsEmpty());
}

INSTANTIATE_TEST_SUITE_P(
    All, Cancelled,
    testing::Values(Cancellation{Plan::TaxService, KeepEverSent}, Cancellation{Plan::TaxService, ClearEverSent},
                    Cancellation{Plan::DirectDeposit, KeepEverSent}, Cancellation{Plan::DirectDeposit, ClearEverSent}),
    [](const testing::TestParamInfo<Cancellation>& info) {
        return std::string(info.param.plan == Plan::TaxService ? "TaxService" : "DirectDeposit") +
               (info.param.level == KeepEverSent ? "KeepingMarks" : "");
    });

class CancelledWithTaxes : public Cancelled {};

// Another copy has sent all this, so the service knows it under other list IDs.
TEST_P(CancelledWithTaxes, WhatAnUpdateHadAddedIsThereOnce) {
    ASSERT_TRUE(Send().sent);
    MakeSecondCopy();
    Hire("First");
    AddItem("Night shift");
    PayAgain(Deposit(), {3, 25, 2025});
    PayAgain(Deposit(), {3, 25, 2025}); // an equal one
    ASSERT_TRUE(Send().sent);
    Open("second");
    ASSERT_TRUE(Update().updated);
    const std::int64_t transactions = Number("SELECT count(*) FROM trans"), withdrawn = Withdrawn();
    Cancel();
    const std::unique_ptr<CPaycheck> corrected = Read(NewestDeposit());
    corrected->SetDate({3, 26, 2025});
    ASSERT_TRUE(host::SaveTransaction(*corrected));
    Return();
    EXPECT_TRUE(Send().sent);
    EXPECT_EQ(Number("SELECT count(*) FROM trans"), transactions);
    EXPECT_EQ(AllInFile(), AllAtService());
    EXPECT_EQ(Withdrawn(), withdrawn);
}

TEST_P(CancelledWithTaxes, APaycheckThatHasReplacedAVoidOneStaysValid) {
    ASSERT_TRUE(Send().sent);
    const std::uint32_t lost = NewestDeposit();
    const std::unique_ptr<CPaycheck> replacement = host::CopyPaycheck(lost), voided = Read(lost);
    replacement->SetDate(voided->GetDate());
    ASSERT_TRUE(host::VoidTransaction(*voided));
    ASSERT_TRUE(host::SaveTransaction(*replacement));
    ASSERT_TRUE(Send().sent);
    const Texts books = Books(), held = AllAtService();
    for (std::int32_t returns = 0; returns < 2; ++returns) {
        Cancel();
        Return();
        EXPECT_TRUE(Send().sent);
        EXPECT_EQ(Books(), books);
        EXPECT_EQ(AllAtService(), held);
    }
}

// The lost paycheck does not wait after the return, but still has the ID that another copy has used meanwhile.
TEST_P(CancelledWithTaxes, APaycheckOfAnotherCopyDoesNotOverwriteALostOne) {
    ASSERT_TRUE(Send().sent);
    MakeSecondCopy();
    const std::int64_t first = Deposit();
    const Texts others = Rows("SELECT payrollServiceID FROM trans JOIN line ON line.trans = trans.rec WHERE view = 20 "
                              "AND ddAccountNumber <> '' AND payrollServiceID > " +
                              std::to_string(first));
    PayAgain(first, {3, 25, 2025});
    SendInVain("gateway-down");
    Open("second");
    PayAgain(std::stoll(*others.begin()), {3, 25, 2025});
    ASSERT_TRUE(Send().sent);
    Open("first");
    const std::int64_t paychecks = Number("SELECT count(*) FROM trans WHERE view = 20");
    Cancel();
    Return();
    EXPECT_THAT(WaitingMarks(), IsEmpty());
    EXPECT_EQ(Number("SELECT count(*) FROM trans WHERE view = 20"), paychecks + 1);
    EXPECT_TRUE(std::ranges::includes(PaychecksInFile(), PaychecksAtService()));
}

// The first update after the activation brings what the service has, and must not undo it.
TEST_P(CancelledWithTaxes, WhatChangesBetweenApplicationAndActivationReachesTheService) {
    ASSERT_TRUE(Send().sent);
    Cancel();
    TakePageOf(userId, "APPLIED");
    ASSERT_TRUE(host::VoidTransaction(*Read(NewestCheck())));
    CPayrollEmployee employee(static_cast<std::int32_t>(Number("SELECT min(rec) FROM employee")));
    DirDepAcctTag account = employee.GetDirDepAcct(1);
    std::ranges::copy("998877", account.accountNumber);
    employee.SetDirDepAcct(1, account);
    ASSERT_TRUE(host::SaveEmployee(employee));
    EXPECT_FALSE(host::DeleteTransaction(*Read(NewestCheck()))) << "the service has it";
    Return();
    EXPECT_TRUE(Send().sent);
    EXPECT_STREQ(CPayrollEmployee(employee.GetRecNum()).GetDirDepAcct(1).accountNumber, "998877");
    EXPECT_EQ(AllInFile(), AllAtService());
}

TEST_P(CancelledWithTaxes, AVoidAfterTheEndOfTheTaxServiceGetsTheTaxesOfACheckBack) {
    using enum host::LocalService::Status;
    ASSERT_TRUE(Send().sent);
    Cancel();
    service.SetServices(userId, {}, Terminated);
    TakePageOf(userId);
    for (const bool depositsHaveEnded : {false, true}) {
        SCOPED_TRACE(depositsHaveEnded);
        if (depositsHaveEnded) {
            service.SetServices(userId, Terminated, {});
            ASSERT_TRUE(Update().updated);
        }
        const std::int64_t withdrawn = Withdrawn();
        const std::uint32_t check = NewestCheck();
        const std::unique_ptr<CPaycheck> printed = Read(check);
        printed->SetDocument("2001");
        ASSERT_TRUE(host::SaveTransaction(*printed));
        EXPECT_FALSE(host::DeleteTransaction(*Read(check))) << "its taxes would stay withdrawn";
        ASSERT_TRUE(host::VoidTransaction(*Read(check)));
        service.SetServices(userId, Active, {});
        TakePageOf(userId);
        EXPECT_TRUE(Send().sent);
        EXPECT_LT(Withdrawn(), withdrawn);
    }
}

// A restored backup has written an equal payroll while it had no service, and goes on with direct deposit alone.
TEST_P(CancelledWithTaxes, APayrollThatTheFileLacksIsReportedBesideAnEqualOne) {
    ASSERT_TRUE(Send().sent);
    MakeSecondCopy();
    const auto payAgain = [] {
        const std::unique_ptr<CPaycheck> paycheck = host::CopyPaycheck(NewestDeposit());
        paycheck->SetDate({3, 25, 2025});
        ASSERT_TRUE(host::SaveTransaction(*paycheck));
    };
    payAgain();
    ASSERT_TRUE(Send().sent);
    Open("second");
    Cancel();
    payAgain();
    service.SetServices(userId, {}, host::LocalService::Status::Terminated);
    TakePageOf(userId);
    EXPECT_TRUE(Send().lacksPayroll);
}

INSTANTIATE_TEST_SUITE_P(All, CancelledWithTaxes,
                         testing::Values(Cancellation{Plan::TaxService, KeepEverSent},
                                         Cancellation{Plan::TaxService, ClearEverSent}));

class CancelledWithDepositsAlone : public Cancelled {
public:
    InitialPSDataResultType UploadYear() {
        SetFeatureStatus(FeatureTFP, ESG_FS_APPLIED_FOR);
        service.SetServices(userId, std::nullopt, host::LocalService::Status::Applied);
        return SendInitialPSData(false, true, GetSystemDate());
    }
};

TEST_P(CancelledWithDepositsAlone, OpeningBalancesOfAnUpdateAreThereOnce) {
    ASSERT_TRUE(LoadTaxTable());
    ASSERT_TRUE(Send().sent);
    MakeSecondCopy();
    const CPayrollEmployee employee(static_cast<std::int32_t>(Number("SELECT min(rec) FROM employee")));
    const auto salary =
        static_cast<std::int32_t>(Number("SELECT min(rec) FROM pay_item WHERE type = " + std::to_string(SalaryItem)));
    ASSERT_TRUE(host::SaveOpeningBalance(employee, {1, 3, 2025}, {{salary, 100'00}}));
    ASSERT_EQ(UploadYear(), InitialDataSent);
    Open("second");
    for (std::int32_t updates = 0; updates < 2; ++updates) ASSERT_TRUE(Update().updated); // the first brings the status
    const Texts books = Books();
    Cancel();
    TakePageOf(userId);
    EXPECT_TRUE(Update().updated);
    EXPECT_EQ(Books(), books);
}

TEST_P(CancelledWithDepositsAlone, AnEditOfAPaycheckThatTheCompanyHasPaidIsNotWithdrawn) {
    ASSERT_TRUE(LoadTaxTable());
    ASSERT_TRUE(Send().sent);
    ASSERT_EQ(UploadYear(), InitialDataSent);
    const std::int64_t withdrawn = Withdrawn();
    Cancel();
    const std::unique_ptr<CPaycheck> paycheck = Read(static_cast<std::uint32_t>(Number(
        "SELECT max(rec) FROM trans WHERE view = 20 AND rec NOT IN (SELECT trans FROM line WHERE "
        "ddAccountNumber <> '')")));
    paycheck->SetMemo("Paid");
    ASSERT_TRUE(host::SaveTransaction(*paycheck));
    TakePageOf(userId);
    EXPECT_TRUE(Update().updated);
    EXPECT_TRUE(Send().sent);
    EXPECT_EQ(Withdrawn(), withdrawn);
}

// In a first upload, a paycheck that an update has added is known only by its ID.
TEST_P(CancelledWithDepositsAlone, AFirstUploadMovesAPaycheckThatAnUpdateHasAdded) {
    ASSERT_TRUE(LoadTaxTable());
    ASSERT_TRUE(Send().sent);
    MakeSecondCopy();
    ASSERT_EQ(UploadYear(), InitialDataSent);
    const std::unique_ptr<CPaycheck> added = host::CopyPaycheck(NewestCheck());
    added->SetDate({3, 25, 2025});
    ASSERT_TRUE(host::SaveTransaction(*added));
    ASSERT_TRUE(Send().sent);
    Open("second");
    for (std::int32_t updates = 0; updates < 2; ++updates) ASSERT_TRUE(Update().updated); // the first brings the status
    Cancel();
    const std::unique_ptr<CPaycheck> paycheck = Read(NewestCheck());
    paycheck->SetDate({3, 26, 2025});
    ASSERT_TRUE(host::SaveTransaction(*paycheck));
    service.SetServices(userId, std::nullopt, host::LocalService::Status::Terminated);
    TakePageOf(userId);
    EXPECT_EQ(UploadYear(), InitialDataSent) << testing::PrintToString(desk.Texts());
}

// Otherwise a first upload would give it another ID, and the next update would add it again.
TEST_P(CancelledWithDepositsAlone, AWithdrawalThatCameWithTheEndOfTheServiceIsKnownAfterTheReturn) {
    ASSERT_TRUE(LoadTaxTable());
    ASSERT_TRUE(Send().sent);
    ASSERT_EQ(UploadYear(), InitialDataSent);
    MakeSecondCopy();
    PayAgain(Deposit(), {3, 25, 2025});
    ASSERT_TRUE(Send().sent);
    Open("second");
    service.SetServices(userId, std::nullopt, host::LocalService::Status::Terminated);
    EXPECT_TRUE(Update().updated);
    ASSERT_TRUE(NoServiceIsInUse());
    TakePageOf(userId);
    const std::int64_t newest = Number("SELECT max(payrollServiceID) FROM trans WHERE view = 21");
    EXPECT_TRUE(WendraIDEverAcked(TVIEW_LIABCHECK, static_cast<std::uint32_t>(newest)));
}

INSTANTIATE_TEST_SUITE_P(All, CancelledWithDepositsAlone,
                         testing::Values(Cancellation{Plan::DirectDeposit, ClearEverSent}));

} // namespace
