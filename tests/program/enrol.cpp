// The steps "enrol" and "page", from the terminal through the library to the local service.
#include "app/host/host.h"
#include "app/host/localservice.h"
#include "app/host/staff.h"
#include "host/hostbase/clocktime.h"
#include "service/derozurirav.h"
#include "tests/program/program.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <memory>
#include <sstream>

namespace {

using host::LocalService;
using testing::AllOf;
using testing::ContainsRegex;
using testing::HasSubstr;

class Enrol : public ProgramTest {
public:
    static constexpr char confirm[] = "page\n1\n";
    const Arguments firstUpload{
        "command", "send_payroll_balance_file", "earlySignup=false", "fileThisQtr=true", "initialDate=03/04/2025"};
    const Arguments floristUpload = UploadOf("florist");

    Arguments UploadOf(const std::string& company) const {
        Arguments upload = firstUpload;
        upload.push_back(company);
        return upload;
    }
    std::string Step(const Arguments& args, const std::string& lines = confirm, std::int32_t code = 0,
                     const std::string& service = "") const {
        const Outcome outcome = Pipe(args, lines, service);
        EXPECT_EQ(outcome.code, code) << outcome.text;
        return outcome.text;
    }
    std::string Status() const { return Step({"status", "florist"}, ""); }
    std::string ServicesView() const { return Step({"page", "payroll", "florist"}, ""); }

    // The accounts that pages have opened.
    std::vector<std::string> NewAccounts() const {
        std::vector<std::string> accounts = LocalService(state + "/service").Companies();
        std::erase_if(accounts, [](const std::string& userId) { return userId.starts_with("10020030"); });
        return accounts;
    }
    std::string Text(const std::string& file) const {
        std::string text;
        std::getline(std::ifstream(state + "/" + file), text, '\0');
        return text;
    }

    void SignIn(LocalService& service) const {
        const std::string header = Text("authorization");
        service.SignIn(header.substr(0, header.find('\n')));
    }

    // The florist pays by direct deposit, and then the provider starts the tax service on that day. "backup" is a copy
    // of the company file from before that payroll.
    void PayThenStartTaxService(const std::string& start) {
        today = "2026-12-07";
        for (std::int32_t i = 0; i < 2; ++i) Step(directDeposit);
        std::filesystem::copy_file(state + "/florist.company", state + "/backup");
        Step({"pay", "florist"}, "");
        const std::string account = NewAccounts().at(0);
        {
            LocalService service(state + "/service");
            host::Staff(service, account).StartTaxService(start);
        }
        Step({"update", "florist"}, "");
    }
    std::string VoidAndSend(const std::string& paycheck) const {
        Step({"void", paycheck, "florist"}, "form 32510\ntick 29747\npress OK\nform 30807\npress OK\n");
        return Step({"send", "florist"}, "");
    }
    std::string VoidFirstDepositAndSend() const {
        return VoidAndSend(
            Sql("SELECT min(rec) FROM trans WHERE onlineState = 2 AND view = 20 AND isVoid = 0", "florist").at(0));
    }

    // Runs a step in which the service simulates that fault for the payroll data.
    void SendInVain(const Arguments& step, const std::string& misbehaviour) const {
        LocalService service(state + "/service");
        service.SetClock(DateToDateAndTime(StringToDate(today), 9, 0, 0));
        service.Misbehave(misbehaviour, 1, LocalService::Pass::Data);
        Step(step, "", 1, service.Address());
    }

    // Direct deposit is active afterwards.
    void ApplyForBothServices(const std::string& company) const {
        for (const char* const service : {"direct-deposit", "direct-deposit", "tax-service"})
            Step({"enrol", service, company});
    }

    // The other copy has paid by direct deposit before the provider started the tax service. It is left as "other".
    void HoldBackTheFirstUploadOfABackup() {
        for (const char* const service : {"direct-deposit", "direct-deposit", "tax-service"})
            Step({"enrol", service, "florist"});
        std::filesystem::copy_file(state + "/florist.company", state + "/backup");
        Step({"pay", "florist"}, "");
        {
            LocalService service(state + "/service");
            host::Staff(service, NewAccounts().at(0)).StartTaxService(today);
        }
        std::filesystem::rename(state + "/florist.company", state + "/other");
        std::filesystem::rename(state + "/backup", state + "/florist.company");
        today = "2025-03-05"; // records of two copies that are made in the same second have the same unique ID
        EXPECT_THAT(Step(floristUpload, "", 1), HasSubstr("that your company file lacks"));
    }

    const Arguments directDeposit{"enrol", "direct-deposit", "florist"};
};

TEST_F(Enrol, ATaxServiceThatTheProviderStartsPaysNoEarlierDepositAgain) {
    PayThenStartTaxService("2026-12-07");
    EXPECT_THAT(Step({"pay", "florist"}, ""), HasSubstr("All is sent."));
    EXPECT_THAT(VoidFirstDepositAndSend(), ContainsRegex("Direct Deposit +-2125.50"));
}

// The service has only the deposits of that payroll, so the company file does not get it back.
TEST_F(Enrol, ABackupFromBeforeTheTaxServicePaysNoPeriodAgain) {
    PayThenStartTaxService("2026-12-07");
    std::filesystem::rename(state + "/backup", state + "/florist.company");
    EXPECT_THAT(Step({"pay", "florist"}, "", 1), HasSubstr("had payroll that this company file lacked"));
    EXPECT_THAT(Step({"pay", "florist"}, ""),
                AllOf(HasSubstr("has paid the period that ends on 12/09/2026"), HasSubstr("All is sent.")));
}

TEST_F(Enrol, ADepositThatIsSentAgainWithItsTaxesOwesOnlyThose) {
    PayThenStartTaxService("2026-12-07");
    Step({"verify", "florist"}, "");
    EXPECT_THAT(Step({"send", "florist"}, ""), ContainsRegex("Direct Deposit +0.00\nTaxes +[1-9]"));
    EXPECT_THAT(VoidFirstDepositAndSend(), ContainsRegex("Direct Deposit +-2125.50\nTaxes +-[1-9]"));
}

TEST_F(Enrol, AVoidStopsADepositBeforeTheTaxServiceStarts) {
    PayThenStartTaxService("2027-01-01");
    EXPECT_THAT(VoidFirstDepositAndSend(), ContainsRegex("Direct Deposit +-2125.50\nTaxes +0.00"));
    Step({"verify", "florist"}, "");
    Step({"send", "florist"}, ""); // again, now with the taxes
    EXPECT_THAT(VoidFirstDepositAndSend(), ContainsRegex("Direct Deposit +-1383.40\nTaxes +0.00"));
}

TEST_F(Enrol, ATaxServiceThatStartsAfterTheEndOfDirectDepositGetsTheEmployees) {
    for (std::int32_t i = 0; i < 2; ++i) Step(directDeposit);
    {
        LocalService service(state + "/service");
        service.SetServices(NewAccounts().at(0), LocalService::Status::Terminated, std::nullopt);
        host::Staff(service, NewAccounts()[0]).StartTaxService(today);
    }
    Step({"update", "florist"}, "");
    EXPECT_THAT(Step({"pay", "florist"}, ""), HasSubstr("All is sent."));
}

TEST_F(Enrol, WhatWaitsIsSentThoughOnlyAnApplicationIsLeftOfTheServices) {
    for (std::int32_t i = 0; i < 2; ++i) Step(directDeposit);
    Step({"enrol", "tax-service", "florist"});
    const std::string deposit = Sql("SELECT min(trans) FROM line WHERE ddAccountNumber <> ''", "florist").at(0);
    Step({"void", deposit, "florist"}, "form 30807\npress OK\n"); // now it waits to be sent
    LocalService(state + "/service").SetServices(NewAccounts().at(0), LocalService::Status::Terminated, std::nullopt);
    EXPECT_THAT(Step({"pay", "florist"}, ""), HasSubstr("What waited is sent."));
}

TEST_F(Enrol, AVoidFromBeforeTheEndOfDirectDepositIsSentWithTheNextApplication) {
    today = "2025-11-04";
    for (std::int32_t i = 0; i < 2; ++i) Step(directDeposit);
    Step({"void", "15", "florist"}, "form 30807\npress OK\n");
    Step({"feature", "DD", "NO", "florist"}, "");
    Step(directDeposit);
    EXPECT_THAT(Step({"send", "florist"}, ""), HasSubstr("All is sent."));
}

TEST_F(Enrol, AVoidAfterTheEndOfDirectDepositStopsTheDepositOnceTheCompanyIsBack) {
    for (std::int32_t i = 0; i < 2; ++i) Step(directDeposit);
    Step({"pay", "florist"}, "");
    const std::string sent = Sql("SELECT max(rec) FROM trans WHERE onlineState = 2 AND view = 20", "florist").at(0);
    Step({"feature", "DD", "TERMINATED", "florist"}, "");
    Step({"void", sent, "florist"}, "form 32510\ntick 29747\npress OK\n");
    for (std::int32_t i = 0; i < 2; ++i) Step(directDeposit);
    EXPECT_THAT(Step({"send", "florist"}, ""), ContainsRegex("Direct Deposit +-[1-9]"));
}

TEST_F(Enrol, AVoidGoesBeforeANewFirstUploadAndGetsItsTaxesBack) {
    Step({"send"}, "");
    Step({"feature", "TFP", "TERMINATED"}, "");
    Step({"enrol", "direct-deposit"});
    today = "2025-03-18";
    const Arguments upload{
        "command", "send_payroll_balance_file", "earlySignup=false", "fileThisQtr=true", "initialDate=03/18/2025"};
    const char* const newestCheck =
        "SELECT max(t.rec) FROM trans t JOIN line l ON l.trans = t.rec AND l.position = 0 WHERE view = 20 AND amount";
    Step({"void", Sql(newestCheck, "bakery").at(0)}, "form 32510\ntick 29747\npress OK\n");
    for (std::int32_t i = 0; i < 2; ++i) Step({"enrol", "tax-service"});
    EXPECT_THAT(Step(upload, "", 1), HasSubstr("Send your waiting paychecks first."));
    Step({"feature", "DD", "VERIFIED"}, ""); // it can be sent all the same
    EXPECT_THAT(Step({"send"}, ""), ContainsRegex("Total payment +-[1-9]"));
    Step(upload, "");
}

// A send would end the chance to repeat the first upload, and the service would never get the year's payroll.
TEST_F(Enrol, AVoidDoesNotBarTheFirstUploadOnceTheProviderHasStartedTheTaxService) {
    ApplyForBothServices("florist");
    Step({"pay", "florist"}, "");
    today = "2025-03-18";
    Arguments upload = floristUpload;
    upload.at(4) = "initialDate=03/18/2025";
    SendInVain(upload, "gateway-down");
    {
        LocalService service(state + "/service");
        host::Staff(service, NewAccounts().at(0)).StartTaxService(today);
    }
    Step({"update", "florist"}, "");
    const std::string sent = Sql("SELECT max(rec) FROM trans WHERE onlineState = 2 AND view = 20", "florist").at(0);
    Step({"void", sent, "florist"}, "form 32510\ntick 29747\npress OK\nform 30807\npress OK\n");
    Step(upload, "");
}

TEST_F(Enrol, AVoidThatMustGoBeforeTheFirstUploadCanBeSentWithAVerifiedBankAccount) {
    ApplyForBothServices("florist");
    Step({"feature", "DD", "VERIFIED", "florist"}, "");
    Step({"void", "4", "florist"}, "form 30807\npress OK\n");
    EXPECT_THAT(Step(floristUpload, "", 1), HasSubstr("Send your waiting paychecks first."));
    EXPECT_THAT(Step({"send", "florist"}, ""), HasSubstr("The exchange with the payroll service is complete."));
    Step(floristUpload, "");
}

TEST_F(Enrol, DepositsThatWaitWhenDirectDepositEndsArePaidBeforeTheFirstUpload) {
    for (const char* const service : {"direct-deposit", "direct-deposit", "tax-service", "tax-service"})
        Step({"enrol", service, "florist"});
    {
        LocalService service(state + "/service");
        service.SetClock(DateToDateAndTime(StringToDate(today), 9, 0, 0));
        service.Misbehave("gateway-down", 1, LocalService::Pass::Data);
        Step({"pay", "florist"}, "", 1, service.Address());
    }
    Step({"feature", "DD", "TERMINATED", "florist"}, "");
    EXPECT_THAT(Step(floristUpload, "", 1), HasSubstr("Make direct deposit active and send them first"));
    Step({"feature", "DD", "APPLIED", "florist"}, "");
    EXPECT_THAT(Step({"send", "florist"}, "", 1), HasSubstr("before it: ./run enrol direct-deposit florist"));
    Step(directDeposit);
    Step({"send", "florist"}, "");
    EXPECT_EQ(LocalService(state + "/service").Holdings(NewAccounts().at(0)).Deposited(), 350890);
    Step(floristUpload, "");
}

// The third employee has been paid by check, so the period is not paid again as a whole.
TEST_F(Enrol, DepositsThatWaitWhenTheOnlyServiceEndsBecomeChecksUnlessTheServiceHasThem) {
    for (std::int32_t i = 0; i < 2; ++i) Step(directDeposit);
    std::filesystem::copy_file(state + "/florist.company", state + "/enrolled");
    const char* const checks =
        "SELECT printf('%d/%d until %d/%d: %d', date / 256 % 256, date % 256, payPeriodEnd / 256 % 256, "
        "payPeriodEnd % 256, -sum(amount)) FROM trans t JOIN line ON trans = t.rec AND position = 0 WHERE view = 20 "
        "GROUP BY date, payPeriodEnd ORDER BY date DESC LIMIT 2";
    constexpr std::int64_t netPay = 451442; // of all three, for one period
    struct {
        const char* fault;
        std::int64_t deposited;
    } const cases[] = {{"gateway-down", 0}, {"cut", 350890}};
    for (const auto& [fault, deposited] : cases) {
        SCOPED_TRACE(fault);
        today = "2025-03-04";
        std::filesystem::copy_file(
            state + "/enrolled", state + "/florist.company", std::filesystem::copy_options::overwrite_existing);
        SendInVain({"pay", "florist"}, fault);
        EXPECT_THAT(
            Step({"feature", "DD", "TERMINATED", "florist"}, ""), HasSubstr("./run pay florist pays them by check"));
        today = "2025-04-15"; // too late for the deposits
        const std::string paid = Step({"pay", "florist"}, "");
        EXPECT_EQ(paid.find("Checks in place of the direct deposits") != paid.npos, deposited == 0) << paid;
        Step({"feature", "DD", "ACTIVE", "florist"}, "");
        Step({"send", "florist"}, "");
        EXPECT_THAT(Sql(checks, "florist"),
                    testing::ElementsAre("4/22 until 3/20: " + std::to_string(netPay),
                                         "3/11 until 3/6: " + std::to_string(netPay - deposited)));
        EXPECT_EQ(LocalService(state + "/service").Holdings(NewAccounts().at(0)).Deposited(), deposited);
    }
}

// Here the next payroll is not due yet, and is only written along with the checks.
TEST_F(Enrol, AFailedPayThatIsRepeatedAfterTheEndOfDirectDepositPaysOnlyWhatDidNotArrive) {
    for (std::int32_t i = 0; i < 2; ++i) Step(directDeposit);
    std::filesystem::copy_file(state + "/florist.company", state + "/enrolled");
    const std::pair<const char*, const char*> cases[] = {
        {"gateway-down", "Checks in place of the direct deposits"}, {"cut", "is already written"}};
    for (const auto& [fault, outcome] : cases) {
        std::filesystem::copy_file(
            state + "/enrolled", state + "/florist.company", std::filesystem::copy_options::overwrite_existing);
        SendInVain({"pay", "florist"}, fault);
        Step({"feature", "DD", "TERMINATED", "florist"}, "");
        EXPECT_THAT(Step({"pay", "florist"}, ""), HasSubstr(outcome));
        Step({"feature", "DD", "ACTIVE", "florist"}, "");
    }
}

TEST_F(Enrol, DepositsThatWaitWhenOnlyUploadsAreLeftBecomeChecksAlongWithTheNextPayroll) {
    for (std::int32_t i = 0; i < 2; ++i) Step(directDeposit);
    for (const char* const step : {"pay", "account", "send"}) Step({step, "florist"}, "");
    SendInVain({"pay", "florist"}, "gateway-down");
    Step({"feature", "DD", "TERMINATED", "florist"}, "");
    EXPECT_THAT(
        Step({"pay", "florist"}, ""),
        AllOf(HasSubstr("Checks in place of the direct deposits that were not paid"), HasSubstr("All is sent.")));
}

TEST_F(Enrol, DepositsThatAreAlreadyPaidBecomeNoChecksWhenOnlyUploadsAreLeft) {
    for (std::int32_t i = 0; i < 2; ++i) Step(directDeposit);
    for (const char* const step : {"pay", "account", "send"}) Step({step, "florist"}, "");
    SendInVain({"pay", "florist"}, "cut");
    Step({"feature", "DD", "TERMINATED", "florist"}, "");
    EXPECT_THAT(Step({"pay", "florist"}, ""), HasSubstr("is already written"));
    today = "2025-03-12";
    EXPECT_THAT(Step({"delete", "25", "florist"}, ""), HasSubstr("service.\nThe employee keeps the deposit"));
}

// The first upload reports a void, but stops no deposit.
TEST_F(Enrol, AVoidThatMustWaitForTheSignUpIsNamed) {
    Step({"pay", "bakery"}, "");
    Step({"void", "47", "bakery"}, "form 32510\ntick 29747\npress OK\nform 30807\npress OK\n");
    LocalService(state + "/service").SetServices("100200301", {}, LocalService::Status::Terminated);
    for (const char* const service : {"direct-deposit", "tax-service"}) Step({"enrol", service, "bakery"});
    Step({"update", "bakery"}, ""); // replaces the status from before that application
    EXPECT_THAT(Step({"feature", "DD", "APPLIED", "bakery"}, ""),
                AllOf(ContainsRegex("The voids of these direct deposits wait until[^\n]*\n  Tomas Berg"),
                      HasSubstr("pays and stops no deposits. Make direct deposit active")));
    Step({"feature", "DD", "TERMINATED", "bakery"}, "");
    for (const char* const status : {"now APPLIED.\nRun this step again", "now ACTIVE"})
        EXPECT_THAT(Step({"enrol", "direct-deposit", "bakery"}), HasSubstr(status));
    EXPECT_THAT(Step({"send", "bakery"}, ""), HasSubstr("1 voided paycheck"));
}

TEST_F(Enrol, ADepositThatIsStillToBePaidIsNotDeletedAfterTheEndOfDirectDeposit) {
    for (std::int32_t i = 0; i < 2; ++i) Step(directDeposit);
    Step({"pay", "florist"}, "");
    const std::string sent = Sql("SELECT min(rec) FROM trans WHERE onlineState = 2 AND view = 20", "florist").at(0);
    const std::string stopped = Sql("SELECT max(rec) FROM trans WHERE onlineState = 2 AND view = 20", "florist").at(0);
    Step({"void", stopped, "florist"}, "form 32510\ntick 29747\npress OK\nform 30807\npress OK\n");
    Step({"send", "florist"}, "");
    Step({"feature", "DD", "TERMINATED", "florist"}, "");
    EXPECT_THAT(Step({"delete", sent, "florist"}, "", 1), HasSubstr("it can only be voided: ./run void"));
    Step({"send"}, "");
    const std::string ofBakery = Sql("SELECT min(rec) FROM trans WHERE onlineState = 2 AND view = 20").at(0);
    Step({"feature", "TFP", "TERMINATED"}, ""); // clears the marks
    Step({"delete", ofBakery}, "", 1);
    today = "2025-03-12"; // it has been paid
    EXPECT_THAT(Step({"delete", sent, "florist"}, ""), HasSubstr("uploaded.\nThe employee keeps the deposit"));
    EXPECT_THAT(Step({"delete", stopped, "florist"}, ""), Not(HasSubstr("keeps the deposit")));
}

TEST_F(Enrol, APeriodWhoseVoidedDepositsTheServiceStillPaysIsNotPaidAgainWithoutAWord) {
    for (std::int32_t i = 0; i < 2; ++i) Step(directDeposit);
    Step({"pay", "florist"}, "");
    Step({"feature", "DD", "TERMINATED", "florist"}, "");
    const Arguments paychecks =
        Sql("SELECT rec FROM trans WHERE view = 20 ORDER BY date DESC, rec DESC LIMIT 3", "florist");
    Step({"void", paychecks.at(0), "florist"}, ""); // a check
    Step({"void", paychecks.at(1), "florist"}, "form 32510\ntick 29747\npress OK\n");
    const std::string last = Step({"void", paychecks.at(2), "florist"}, "form 32510\ntick 29747\npress OK\n");
    EXPECT_THAT(last, HasSubstr("./run pay florist now pays that period again."));
    EXPECT_THAT(Step({"pay", "florist"}, ""), HasSubstr("Tell the service yourself: the employee may still get"));
    EXPECT_THAT(Step({"pay", "florist"}, ""), testing::Not(HasSubstr("Tell the service yourself")));
}

TEST_F(Enrol, TheFloristAppliesIsActivatedAndPaysByDirectDeposit) {
    const Arguments tooEarly[] = {{"pay", "florist"}, {"send", "florist"}, {"page", "reset-pin", "florist"}};
    for (const Arguments& early : tooEarly)
        EXPECT_THAT(Step(early, "", 1), HasSubstr("./run enrol direct-deposit florist"));
    EXPECT_THAT(Step(directDeposit), HasSubstr("Direct deposit is now APPLIED."));
    EXPECT_THAT(Status(), ContainsRegex("level +4, subtype 1.* DD +APPLIED"));
    EXPECT_THAT(ServicesView(), HasSubstr("Direct deposit: APPLIED"));
    EXPECT_THAT(Step({"pay", "florist"}, "", 1), // or its deposits would never be sent
                AllOf(HasSubstr("not active, so"), HasSubstr("Confirm the bank account: ./run enrol direct-deposit")));
    EXPECT_THAT(Step(directDeposit), HasSubstr("Direct deposit is now ACTIVE."));
    EXPECT_THAT(Status(), ContainsRegex(" DD +ACTIVE"));
    EXPECT_THAT(ServicesView(), HasSubstr("Direct deposit: ACTIVE"));

    EXPECT_THAT(Step({"pay", "florist"}, ""), HasSubstr("All is sent."));
    ASSERT_EQ(NewAccounts().size(), 1u);
    const host::ServiceHoldings held = LocalService(state + "/service").Holdings(NewAccounts()[0]);
    EXPECT_EQ(held.paychecks.size(), 2u); // the third person gets a check
    EXPECT_EQ(held.Deposited(), 350890);
    for (const host::ServiceHoldings::Entry& paycheck : held.paychecks) {
        for (const host::ServiceHoldings::Line& line : paycheck.lines) EXPECT_EQ(line.kind, "DIRDEPLINE");
    }
    EXPECT_THAT(Step({"page", "deposits", "florist"}, "page\nDone\n"),
                HasSubstr("Payroll of 03/11/2025: 2 paychecks, with direct deposits of 3508.90"));

    const std::string header = Text("authorization");
    const std::string token = header.substr(header.rfind(' ') + 1, 20);
    const std::string logs = Text("payroll.log") + Text("tracking.log") + Text("service/service.log");
    EXPECT_THAT(logs, HasSubstr("Event="));
    for (const std::string& secret : {token, std::string("/pages/"), std::string("13-3456712")})
        EXPECT_EQ(logs.find(secret), std::string::npos);
}

TEST_F(Enrol, DirectDepositCanSendWholePaychecks) {
    for (std::int32_t i = 0; i < 2; ++i) Step(directDeposit);
    std::ofstream(state + "/application/VXData.ini", std::ios::app) << "[DDSend]\nTVQDisabled=1\n";
    EXPECT_THAT(Step({"pay", "florist"}, ""), HasSubstr("All is sent."));
    const host::ServiceHoldings held = LocalService(state + "/service").Holdings(NewAccounts().at(0));
    ASSERT_FALSE(held.paychecks.empty());
    EXPECT_GT(std::ranges::count(held.paychecks[0].lines, "TAXLINE", &host::ServiceHoldings::Line::kind), 0);
}

TEST_F(Enrol, ACancelledPageChangesNothing) {
    for (const char* lines : {"", "page\nclose\n"})
        EXPECT_THAT(Step(directDeposit, lines, 1), HasSubstr("nothing has changed"));
    EXPECT_THAT(Step(directDeposit, "page\n2\n", 1), HasSubstr("Refused"));
    EXPECT_THAT(Status(), HasSubstr("Payroll service\n  none"));
    EXPECT_TRUE(NewAccounts().empty());
}

TEST_F(Enrol, ALostAnswerIsMadeGoodWithoutASecondAccount) {
    Step(directDeposit, "", 1); // makes the sign-in
    for (const std::string status : {"APPLIED", "ACTIVE"}) {
        {
            LocalService service(state + "/service");
            SignIn(service);
            service.Misbehave("cut", 1, LocalService::Pass::Page);
            EXPECT_THAT(Step(directDeposit, confirm, 1, service.Address()), HasSubstr("Direct deposit is still"));
        }
        const std::vector<std::string> opened = NewAccounts();
        EXPECT_EQ(opened.size(), 1u);
        EXPECT_THAT(Step(directDeposit), HasSubstr("Direct deposit is now " + status));
        EXPECT_EQ(NewAccounts(), opened);
    }
}

TEST_F(Enrol, ALockedServiceRecordIsMadeGoodWithoutASecondAccount) {
    Status();
    {
        host::Start({.folder = state + "/other"});
        const host::OpenedCompany company(state + "/florist.company", "Rosa");
        const std::unique_ptr<ClassicPayrollService> record(ClassicServiceRecordFactory());
        LockReturnInfoType holder;
        ASSERT_EQ(record->AcquireLock(&holder), 0);
        EXPECT_THAT(Step(directDeposit, confirm, 1), HasSubstr("could not be stored"));
    }
    EXPECT_THAT(Status(), HasSubstr("Payroll service\n  none"));
    EXPECT_THAT(Step(directDeposit), HasSubstr("is now APPLIED"));
    EXPECT_EQ(NewAccounts().size(), 1u);
}

TEST_F(Enrol, AFailedWriteIsNotBlamedOnAnotherUser) {
    Status();
    Sql("CREATE TRIGGER full BEFORE INSERT ON raw BEGIN SELECT raise(ABORT, 'no room'); END", "florist");
    EXPECT_THAT(Step(directDeposit, confirm, 1), ContainsRegex("could not be stored.*no room"));
}

TEST_F(Enrol, VendorsAndTheTaxServiceFollowDirectDeposit) {
    const Arguments vendors{"enrol", "vendors", "florist"}, taxes{"enrol", "tax-service", "florist"};
    const Arguments ofGarage{"enrol", "tax-service", "garage"}; // which has a plan already
    for (const Arguments& step : {vendors, taxes, ofGarage})
        EXPECT_THAT(Step(step, "", 1), HasSubstr("comes first: ./run enrol direct-deposit " + step.back()));
    Step(directDeposit);
    EXPECT_THAT(
        Step(taxes, confirm, 1), HasSubstr("Direct deposit comes first: ./run enrol")); // it is only applied for
    Step(directDeposit);
    EXPECT_THAT(Step(vendors), HasSubstr("vendors is now ACTIVE"));
    EXPECT_THAT(Step(taxes), HasSubstr("is now APPLIED"));
    Step({"feature", "DD", "TERMINATED", "florist"}, "");
    for (const char* const status : {"APPLIED", "ACTIVE"})
        EXPECT_THAT(Step(directDeposit), HasSubstr(std::string("Direct deposit is now ") + status));
    EXPECT_THAT(Step(taxes), HasSubstr("is now VERIFIED"));
    EXPECT_THAT(Step(taxes, ""), HasSubstr("Your bank account is verified"));
    EXPECT_THAT(ServicesView(), HasSubstr("vendors: ACTIVE\nTax service: VERIFIED"));
    Step({"feature", "DD", "TERMINATED", "florist"}, "");
    EXPECT_THAT(Step(directDeposit), HasSubstr("Direct deposit is now ACTIVE")); // the bank account is confirmed
    Step({"enrol", "florist"}, "", 2);

    const Arguments garage{"enrol", "direct-deposit", "garage"}; // pays by check
    Step(garage);
    EXPECT_THAT(Step(garage), HasSubstr("./run pay garage still writes checks."));
}

TEST_F(Enrol, AnOutdatedApplicationLeadsToAnUpdateAndThenBeginsAnew) {
    Step(directDeposit);
    LocalService(state + "/service").SetServices(NewAccounts().at(0), LocalService::Status::Terminated, std::nullopt);
    EXPECT_THAT(Step(directDeposit, confirm, 1),
                AllOf(HasSubstr("update the file. Then apply for it again."), HasSubstr("./run update florist gets")));
    Step({"update", "florist"}, "");
    EXPECT_THAT(Step(directDeposit), HasSubstr("is now APPLIED"));
}

TEST_F(Enrol, EachStepPrintsTheNextOneUpToAPayrollWithTaxes) {
    // Returns the arguments of the printed command that begins so.
    const auto printed = [](const std::string& text, const std::string& start) {
        const std::size_t at = text.find("./run " + start);
        if (at == text.npos) ADD_FAILURE() << start << " is not in " << text;
        std::istringstream words(at == text.npos ? "" : text.substr(at + 6));
        Arguments step;
        for (std::string word; words >> word && step.emplace_back(word) != "florist";) {
        }
        return step;
    };
    const Arguments deposits = printed(Step({"pay", "florist"}, "", 1), "enrol");
    EXPECT_EQ(printed(Step({"sign-up", "florist"}, "", 1), "enrol"), deposits);
    EXPECT_THAT(Step(deposits), HasSubstr("Run this step again"));
    const Arguments taxes = printed(Step(deposits), "enrol tax-service");
    EXPECT_THAT(Step(taxes), HasSubstr("Run this step again"));
    EXPECT_EQ(printed(Status(), "enrol"), taxes);
    const std::string verified = Step(taxes);
    EXPECT_THAT(verified, HasSubstr("The taxes of the paychecks in that upload are yours to pay"));
    const std::string active = Step(printed(verified, "command"), "");
    EXPECT_THAT(
        ServicesView(), AllOf(HasSubstr("deposits of 0.00"), Not(ContainsRegex("deposits of [1-9]")))); // none is paid
    EXPECT_THAT(Step(printed(active, "pay"), ""), ContainsRegex("Taxes +[1-9].*All is sent"));
    EXPECT_THAT(Status(), Not(HasSubstr("not in this service level")));
}

TEST_F(Enrol, AnUnreadableServiceRecordIsNotTakenForNoService) {
    Step({"status"}, "");
    Sql("UPDATE raw SET bytes = 'x' WHERE tab = 48");
    const Arguments steps[] = {{"enrol", "vendors"}, {"messages"},          {"status"},  {"feature", "DD", "ACTIVE"},
                               {"get-updates"},      {"sign-up", "bakery"}, {"correct"}, {"checkup"},
                               {"workers-comp"}};
    for (const Arguments& step : steps)
        EXPECT_THAT(Step(step, "", 1), HasSubstr("The company's payroll service could not be read"));
}

TEST_F(Enrol, ACompanyThatHasLeftTheServiceGetsANewKeyAndPaysAgain) {
    Step({"send"}, "");
    Step({"feature", "TFP", "TERMINATED"}, "");
    Step({"enrol", "direct-deposit"});
    EXPECT_THAT(Step({"status"}, ""),
                ContainsRegex("level +4, subtype 1.*The company itself must pay and file the payroll taxes"));
    EXPECT_TRUE(NewAccounts().empty());
    EXPECT_THAT(Step({"send"}, ""), Not(HasSubstr("left out")));
    EXPECT_THAT(
        Step({"delete", Sql("SELECT max(rec) FROM trans WHERE view = 20").at(0)}, "", 1), HasSubstr("Once sent"));
    EXPECT_THAT(Step({"pay"}, ""), HasSubstr("All is sent"));
}

// One copy is from before the first enrolment, the other from the time without the service.
TEST_F(Enrol, BackupsThatReturnAfterTheEndOfTheServicesPayNoPeriodAgain) {
    const std::string file = state + "/florist.company", unenrolled = state + "/unenrolled", left = state + "/left";
    const auto lacksPayroll = HasSubstr("had payroll that this company file lacked");
    Status();
    std::filesystem::copy_file(file, unenrolled);
    for (const char* const service : {"direct-deposit", "direct-deposit", "tax-service", "tax-service"})
        Step({"enrol", service, "florist"});
    Step(floristUpload, "");
    Step({"pay", "florist"}, "");
    for (const char* const feature : {"DD", "TFP"}) Step({"feature", feature, "TERMINATED", "florist"}, "");
    std::filesystem::rename(file, left);
    std::filesystem::rename(unenrolled, file);
    today = "2025-03-05"; // records of two copies that are made in the same second have the same unique ID
    for (std::int32_t steps = 0; steps < 2; ++steps) Step(directDeposit);
    EXPECT_THAT(Step({"pay", "florist"}, "", 1), lacksPayroll);
    Step({"pay", "florist"}, "");
    std::filesystem::rename(left, file);
    Step(directDeposit);
    EXPECT_THAT(Step({"pay", "florist"}, "", 1), lacksPayroll);
}

// The update gives the paychecks unique IDs that the service does not know. After the second return it also has the tax
// payments already, so the first upload leaves them out.
TEST_F(Enrol, PayrollThatABackupGotFromAnUpdateReturnsToTheServiceOnce) {
    const std::string file = state + "/florist.company", backup = state + "/backup";
    const auto enrol = [&] {
        for (const char* const service : {"direct-deposit", "direct-deposit", "tax-service", "tax-service"})
            Step({"enrol", service, "florist"});
    };
    const auto atService = [&] {
        const host::ServiceHoldings held = LocalService(state + "/service").Holdings(NewAccounts().at(0));
        return std::pair(held.paychecks.size(), held.transactions.size());
    };
    const auto inFile = [this] { return Sql("SELECT view || ': ' || count(*) FROM trans GROUP BY view", "florist"); };
    enrol();
    std::filesystem::copy_file(file, backup);
    Step(floristUpload, "");
    Step({"pay", "florist"}, "");
    const auto before = atService();
    const Arguments books = inFile();
    for (std::int32_t returns = 0; returns < 2; ++returns) {
        std::filesystem::copy_file(backup, file, std::filesystem::copy_options::overwrite_existing);
        Sql("DELETE FROM trans WHERE view IN (21, 23)", "florist"); // as if it were from before the tax payments
        Step({"update", "florist"}, "");
        for (const char* const feature : {"DD", "TFP"}) Step({"feature", feature, "TERMINATED", "florist"}, "");
        enrol();
        Step(floristUpload, "");
        EXPECT_EQ(atService(), before);
        EXPECT_EQ(inFile(), books);
    }
}

// Otherwise the program would say that the service does not pay their taxes.
TEST_F(Enrol, PaychecksCountAsSentAgainAfterTheProviderHasRenewedTheServices) {
    using Status = LocalService::Status;
    const auto sent = [this] { return Sql("SELECT rec FROM trans WHERE view = 20 AND onlineState = 2"); };
    Step({"pay"}, "");
    const Arguments before = sent();
    LocalService(state + "/service").SetServices("100200301", Status::Terminated, Status::Terminated);
    Step({"update"}, "");
    LocalService(state + "/service").SetServices("100200301", Status::Active, Status::Active);
    Step({"enrol", "direct-deposit"});
    Step({"update"}, "");
    EXPECT_EQ(sent(), before);
}

// The service still has the withdrawals of the first time, with taxes.
TEST_F(Enrol, ACompanyThatHasLeftTheServiceCanReturnToTheTaxServiceInTheSameYear) {
    Step({"send"}, "");
    Step({"feature", "TFP", "TERMINATED"}, "");
    Step({"enrol", "direct-deposit"});
    for (std::int32_t steps = 0; steps < 2; ++steps) Step({"enrol", "tax-service"});
    Step(firstUpload, "");
    EXPECT_THAT(Step({"pay"}, ""), ContainsRegex("Taxes +[1-9].*All is sent"));
}

// In the first case the provider starts the tax service, and the first upload fails.
TEST_F(Enrol, AfterAReturnTheServiceCreditsTheTaxesOfAVoidAndNoOthers) {
    const auto enrol = [&] {
        for (const char* const service : {"direct-deposit", "direct-deposit", "tax-service", "tax-service"})
            Step({"enrol", service, "florist"});
    };
    enrol();
    Step(floristUpload, "");
    Step({"pay", "florist"}, "");
    const Arguments paid = Sql("SELECT rec FROM trans WHERE view = 20 AND onService ORDER BY rec", "florist");
    for (const bool fails : {true, false}) {
        for (const char* const feature : {"DD", "TFP"}) Step({"feature", feature, "TERMINATED", "florist"}, "");
        enrol();
        if (fails) {
            {
                LocalService service(state + "/service");
                host::Staff(service, NewAccounts().at(0)).StartTaxService(today);
            }
            SendInVain(floristUpload, "gateway-down");
            EXPECT_THAT(Step({"pay", "florist"}, ""), Not(ContainsRegex("\nTaxes +-")));
        } else {
            Step(floristUpload, "");
        }
        EXPECT_THAT(VoidAndSend(paid.at(fails)), ContainsRegex("Direct Deposit +-[1-9].*\nTaxes +-[1-9]"));
    }
}

TEST_F(Enrol, PaidDepositsCannotBeDeletedAfterAReturnWithDirectDepositAlone) {
    Step({"pay"}, "");
    Step({"feature", "TFP", "TERMINATED"}, "");
    Step({"enrol", "direct-deposit"});
    EXPECT_THAT(Step({"send"}, ""), Not(HasSubstr("left out")));
    Step({"delete", Sql("SELECT max(trans) FROM line WHERE ddAccountNumber <> ''").at(0)}, "", 1);
}

// It uploads its checks too, and in January the oldest paycheck of the year waits.
TEST_F(Enrol, TheFirstPayrollOfAYearIsNotTakenForAFirstUploadThatHasFailed) {
    today = "2025-12-08";
    for (std::int32_t steps = 0; steps < 2; ++steps) Step({"enrol", "direct-deposit", "florist"});
    Step({"pay", "florist"}, "");
    Step({"account", "florist"}, "");
    Step({"enrol", "tax-service", "florist"});
    for (const char* const day : {"2025-12-22", "2026-01-05"}) {
        today = day;
        EXPECT_THAT(Step({"pay", "florist"}, ""), HasSubstr("All is sent"));
    }
    EXPECT_THAT(Step({"paychecks", "florist"}, ""), Not(HasSubstr("not confirmed")));
}

// Its copy of a paycheck that the provider has entered has a unique ID of its own.
TEST_F(Enrol, ACompanyCanReturnToTheTaxServiceWithAPaycheckOfTheProvider) {
    Step({"send"}, "");
    {
        LocalService service(state + "/service");
        host::Staff(service, "100200301").AddPaycheck(today, 1);
    }
    Step({"update"}, "");
    LocalService(state + "/service").SetServices("100200301", {}, LocalService::Status::Terminated);
    Step({"enrol", "tax-service"});
    Step({"update"}, ""); // replaces the status from before that application
    Step({"enrol", "tax-service"});
    {
        LocalService service(state + "/service");
        service.SetClock(DateToDateAndTime(StringToDate(today), 9, 0, 0));
        service.Misbehave("gateway-down", 1, LocalService::Pass::Data);
        EXPECT_THAT(Step(firstUpload, "", 1, service.Address()), HasSubstr("could not connect"));
    }
    Step({"pay"}, "");
    EXPECT_THAT(Step({"status"}, ""), ContainsRegex("other transactions +0\n"));
    Step(firstUpload, "");
    EXPECT_THAT(Step({"pay"}, ""), ContainsRegex("Taxes +[1-9].*All is sent"));
}

// After the end of direct deposit, the first upload leaves out the deposits.
TEST_F(Enrol, ABackupTakesOverPaychecksThatWereUploadedWithoutTheirDeposits) {
    for (std::int32_t steps = 0; steps < 2; ++steps) Step({"enrol", "direct-deposit", "florist"});
    Step({"enrol", "tax-service", "florist"});
    std::filesystem::copy_file(state + "/florist.company", state + "/backup");
    LocalService(state + "/service").SetServices(NewAccounts().at(0), LocalService::Status::Terminated, {});
    Step({"enrol", "tax-service", "florist"});
    Step(floristUpload, "");

    const char* const paychecks =
        "SELECT date || ' x' || count(DISTINCT trans) || ', ' || sum(amount * (ddAccountNumber <> '')) FROM trans t "
        "JOIN line ON trans = t.rec WHERE view = 20 AND NOT isDraft GROUP BY date";
    std::filesystem::rename(state + "/backup", state + "/florist.company");
    const Arguments before = Sql(paychecks, "florist");
    Step({"update", "florist"}, "");
    EXPECT_EQ(Sql(paychecks, "florist"), before);
    EXPECT_THAT(Step({"pay", "florist"}, ""), HasSubstr("All is sent"));
}

TEST_F(Enrol, ATaxServiceThatTheHostSwitchesOnStartsOnThatDay) {
    for (const char* const service : {"direct-deposit", "direct-deposit", "tax-service", "tax-service"})
        Step({"enrol", service, "florist"});
    Step({"feature", "TFP", "ACTIVE", "florist"}, "");
    EXPECT_THAT(Step({"pay", "florist"}, ""), HasSubstr("3 Paychecks for")); // also the check
    EXPECT_THAT(VoidFirstDepositAndSend(), ContainsRegex("Direct Deposit +-2125.50\nTaxes +-[1-9]"));
}

// An update without direct deposit marks them for the first upload.
TEST_F(Enrol, NoPayrollItemWaitsOnceTheApplicationForTheTaxServiceHasEnded) {
    for (const char* const service : {"direct-deposit", "direct-deposit", "tax-service", "tax-service"})
        Step({"enrol", service, "florist"});
    Step({"feature", "DD", "TERMINATED", "florist"}, "");
    Step({"update", "florist"}, "");
    EXPECT_THAT(Status(), ContainsRegex("Marked to send\n.*\n  payroll items +26\n"));
    Step({"feature", "DD", "ACTIVE", "florist"}, "");
    LocalService(state + "/service").SetServices(NewAccounts().at(0), {}, LocalService::Status::Terminated);
    Step({"pay", "florist"}, "");
    EXPECT_THAT(Status(), ContainsRegex("Marked to send\n.*\n  payroll items +0\n"));
}

// The service has only the deposits of that payroll. Their taxes would never be paid.
TEST_F(Enrol, TheFirstUploadOfABackupWaitsUntilItsMissingPayrollIsKnown) {
    for (std::int32_t steps = 0; steps < 2; ++steps) Step({"enrol", "direct-deposit", "florist"});
    for (std::int32_t steps = 0; steps < 2; ++steps) Step({"enrol", "tax-service", "florist"});
    std::filesystem::copy_file(state + "/florist.company", state + "/backup");
    Step({"pay", "florist"}, "");
    std::filesystem::rename(state + "/backup", state + "/florist.company");
    today = "2025-03-05"; // records of two copies that are made in the same second have the same unique ID
    for (std::int32_t i = 0; i < 2; ++i) // a repetition must not pass
        EXPECT_THAT(Step(floristUpload, "", 1), HasSubstr("that your company file lacks"));
    EXPECT_THAT(Step({"update", "florist"}, ""), HasSubstr("Unrecorded paychecks"));
    Step(floristUpload, "");
    EXPECT_THAT(
        Step({"pay", "florist"}, ""), AllOf(HasSubstr("has paid the period that ends on"), HasSubstr("All is sent.")));
}

TEST_F(Enrol, ABackupRemembersAPaidPeriodThoughItsServiceEndsWithDirectDepositOff) {
    Step({"account"}, "");
    std::filesystem::copy_file(state + "/bakery.company", state + "/backup");
    Step({"feature", "TFP", "TERMINATED"}, "");
    Step({"enrol", "direct-deposit"});
    Step({"pay"}, "");
    std::filesystem::rename(state + "/backup", state + "/bakery.company");
    today = "2025-03-05"; // records of two copies that are made in the same second have the same unique ID
    Step({"feature", "DD", "NO"}, "");
    Step({"update"}, "");
    for (std::int32_t steps = 0; steps < 2; ++steps) Step({"enrol", "direct-deposit"});
    Step({"pay"}, "", 1); // lists it again
    EXPECT_THAT(Step({"pay"}, ""), HasSubstr("has paid the period that ends on"));
}

// The company has paid it by check, as the program told it to, and the service has it from the first upload.
TEST_F(Enrol, ABackupLeavesAloneAPayrollThatTheCompanyHasPaidOutsideTheService) {
    Step({"account"}, "");
    std::filesystem::copy_file(state + "/bakery.company", state + "/backup");
    Step({"feature", "TFP", "TERMINATED"}, "");
    Step({"enrol", "direct-deposit"});
    for (std::int32_t steps = 0; steps < 2; ++steps) Step({"enrol", "tax-service"});
    Step(firstUpload, "");
    std::filesystem::rename(state + "/backup", state + "/bakery.company");
    today = "2025-03-05"; // records of two copies that are made in the same second have the same unique ID
    Step({"update"}, "");
    EXPECT_THAT(Step({"send"}, ""), testing::Not(ContainsRegex("(Direct Deposit|Taxes) +[1-9]")));
}

TEST_F(Enrol, ABackupLearnsWhenATaxServiceThatWasSwitchedOnHasStarted) {
    for (std::int32_t steps = 0; steps < 2; ++steps) Step(directDeposit);
    std::filesystem::copy_file(state + "/florist.company", state + "/backup");
    for (std::int32_t steps = 0; steps < 2; ++steps) Step({"enrol", "tax-service", "florist"});
    Step({"feature", "TFP", "ACTIVE", "florist"}, "");
    std::filesystem::rename(state + "/backup", state + "/florist.company");
    Step({"update", "florist"}, "");
    EXPECT_THAT(Step({"pay", "florist"}, ""), HasSubstr("3 Paychecks for")); // also the check
}

// Its update brings the start of the tax service and what another copy has paid since, so it stops for good. The marks
// of that upload would ask for old deposits to be paid again.
TEST_F(Enrol, ABackupPaysOnAfterAFirstUploadThatCameTooLate) {
    ApplyForBothServices("florist");
    std::filesystem::copy_file(state + "/florist.company", state + "/backup");
    {
        LocalService service(state + "/service");
        host::Staff(service, NewAccounts().at(0)).StartTaxService(today);
    }
    Step({"pay", "florist"}, "");
    std::filesystem::rename(state + "/backup", state + "/florist.company");
    today = "2025-03-05"; // records of two copies that are made in the same second have the same unique ID
    EXPECT_THAT(Step(floristUpload, "", 1), HasSubstr("The tax service is now active."));
    EXPECT_THAT(Step({"pay", "florist"}, ""), HasSubstr("All is sent."));
}

TEST_F(Enrol, ABackupPaysOnAfterAFirstUploadThatWasHeldBack) {
    HoldBackTheFirstUploadOfABackup();
    Step({"update", "florist"}, "");
    EXPECT_THAT(Step({"pay", "florist"}, ""), HasSubstr("All is sent."));
}

TEST_F(Enrol, ABackupPaysOnAfterARepeatedFirstUploadThatCameTooLate) {
    HoldBackTheFirstUploadOfABackup();
    Step({"update", "florist"}, "");
    std::filesystem::rename(state + "/florist.company", state + "/backup");
    std::filesystem::rename(state + "/other", state + "/florist.company");
    today = "2025-03-06";
    Step({"pay", "florist"}, "");
    std::filesystem::rename(state + "/backup", state + "/florist.company");
    today = "2025-03-07";
    EXPECT_THAT(Step(floristUpload, "", 1), HasSubstr("The tax service is now active."));
    EXPECT_THAT(Step({"pay", "florist"}, ""), HasSubstr("All is sent."));
}

TEST_F(Enrol, AFailedFirstUploadDoesNotBlockPayrollOnceTheProviderHasStartedTheTaxService) {
    ApplyForBothServices("florist");
    const std::string file = state + "/florist.company", backup = state + "/backup";
    std::filesystem::copy_file(file, backup);
    {
        LocalService service(state + "/service");
        EXPECT_THAT(Step(floristUpload, "", 1, service.Address()), HasSubstr("clock of this computer is wrong"));
        service.SetClock(DateToDateAndTime(StringToDate(today), 9, 0, 0));
        service.Misbehave("gateway-down", 1, LocalService::Pass::Data);
        std::filesystem::rename(file, state + "/unposted");
        std::filesystem::copy_file(backup, file);
        EXPECT_THAT(Step(floristUpload, "", 1, service.Address()), HasSubstr("could not connect"));
        host::Staff(service, NewAccounts().at(0)).StartTaxService(today);
    }
    EXPECT_THAT(Step({"pay", "florist"}, ""), HasSubstr("All is sent."));
    std::filesystem::rename(state + "/unposted", file);
    today = "2025-03-05"; // records of two copies that are made in the same second have the same unique ID
    EXPECT_THAT(Step({"pay", "florist"}, "", 1), HasSubstr("payroll that this company file lacked"));
    EXPECT_THAT(Step({"pay", "florist"}, ""), HasSubstr("All is sent."));
}

// The upload's own update activates the tax service in the company file.
TEST_F(Enrol, ARefusedFirstUploadDoesNotBlockPayrollIfTheProviderHasStartedTheTaxServiceBefore) {
    ApplyForBothServices("florist");
    {
        LocalService service(state + "/service");
        service.SetClock(DateToDateAndTime(StringToDate(today), 9, 0, 0));
        host::Staff(service, NewAccounts().at(0)).StartTaxService(today);
        service.Misbehave("gateway", 1, LocalService::Pass::Data);
        Step(floristUpload, "", 1, service.Address());
    }
    EXPECT_THAT(Step({"pay", "florist"}, ""),
                AllOf(HasSubstr("does not have the paychecks dated 01/01/2025 or later"), HasSubstr("All is sent.")));
}

// The service has only that void, and no update names a paycheck that the company has never sent.
TEST_F(Enrol, TheFirstUploadOfABackupNeedsTheVoidThatAnotherCopyHasSent) {
    today = "2025-04-21";
    for (std::int32_t steps = 0; steps < 2; ++steps) Step(directDeposit);
    std::filesystem::copy_file(state + "/florist.company", state + "/backup");
    Step({"pay", "florist"}, "");
    const std::string oldDeposit =
        Sql("SELECT max(trans) FROM line JOIN trans ON trans.rec = trans WHERE ddAccountNumber <> '' AND NOT isDraft "
            "AND onlineState = 0",
            "florist")
            .at(0);
    const auto sendVoid = [&] {
        Step({"void", oldDeposit, "florist"}, "form 30807\npress OK\n");
        Step({"send", "florist"}, "");
    };
    sendVoid();
    std::filesystem::rename(state + "/backup", state + "/florist.company");
    Step({"update", "florist"}, "");
    for (std::int32_t steps = 0; steps < 2; ++steps) Step({"enrol", "tax-service", "florist"});
    Arguments upload = firstUpload;
    upload.back() = "initialDate=04/21/2025";
    upload.emplace_back("florist");
    EXPECT_THAT(Step(upload, "", 1), HasSubstr("is void at the payroll service, but not in your company file"));
    sendVoid();
    Step(upload, "");
    EXPECT_THAT(Step({"pay", "florist"}, ""), HasSubstr("All is sent."));
}

// It takes the service ID that another copy has given it. So a tax payment also keeps its e-file data.
TEST_F(Enrol, ABackupFromBeforeTheFirstUploadKeepsOneYearToDateAdjustment) {
    for (const char* const service : {"direct-deposit", "direct-deposit", "tax-service", "tax-service"})
        Step({"enrol", service, "florist"});
    std::filesystem::copy_file(state + "/florist.company", state + "/backup");
    const Arguments totals{"totals", "2025", "1", "florist"};
    const auto adjustments = [this] { return Sql("SELECT rec FROM trans WHERE view NOT IN (20, 22)", "florist"); };
    const std::string before = Step(totals, "");
    const Arguments adjustmentsBefore = adjustments();
    Step(floristUpload, "");
    std::filesystem::rename(state + "/backup", state + "/florist.company");
    Step({"update", "florist"}, "");
    EXPECT_EQ(Step(totals, ""), before);
    EXPECT_EQ(adjustments(), adjustmentsBefore);
}

TEST_F(Enrol, ANewEnrolmentLearnsOfATaxServiceThatTheProviderHasStarted) {
    Step({"send"}, "");
    Step({"feature", "TFP", "TERMINATED"}, "");
    {
        LocalService service(state + "/service");
        host::Staff(service, "100200301").StartTaxService(today);
    }
    Step({"enrol", "direct-deposit"});
    Step({"pay"}, "");
    Step({"account"}, ""); // from now on the taxes of earlier paychecks go along
    EXPECT_THAT(Step({"pay"}, ""), HasSubstr("All is sent."));
}

// With direct deposit alone, the first deposits are uploaded before their payroll item has an ID.
TEST_F(Enrol, ABackupFromBeforeTheFirstExchangeGetsThePayrollOfANewEnrolment) {
    Step({"status"}, "");
    std::filesystem::copy_file(state + "/bakery.company", state + "/backup");
    Step({"feature", "TFP", "NO"}, "");
    Step({"enrol", "direct-deposit"});
    Step({"pay"}, "");
    Step({"account"}, "");
    Step({"pay"}, "");
    const char* const paychecks = "SELECT date || ' x' || count(*) FROM trans WHERE view = 20 GROUP BY date";
    const Arguments paid = Sql(paychecks);

    std::filesystem::rename(state + "/backup", state + "/bakery.company");
    today = "2025-03-05"; // records of two copies that are made in the same second have the same unique ID
    EXPECT_THAT(Step({"pay"}, "", 1), HasSubstr("The company has left its payroll service."));
    EXPECT_EQ(Sql(paychecks), paid);
}

TEST_F(Enrol, SuchABackupCanPayAfterTheProviderHasStartedTheTaxService) {
    Step({"status"}, "");
    std::filesystem::copy_file(state + "/bakery.company", state + "/backup");
    Step({"pay"}, "");
    Step({"feature", "TFP", "NO"}, "");
    Step({"enrol", "direct-deposit"});
    Step({"pay"}, "");
    {
        LocalService service(state + "/service");
        host::Staff(service, "100200301").StartTaxService(today);
    }
    std::filesystem::rename(state + "/backup", state + "/bakery.company");
    today = "2025-03-05"; // records of two copies that are made in the same second have the same unique ID
    EXPECT_THAT(Step({"pay"}, "", 1), HasSubstr("payroll that this company file lacked"));
    EXPECT_THAT(Step({"pay"}, ""), HasSubstr("All is sent."));
}

// The bookshop uploads its payroll in the background and without a PIN, and learns of its tax service on the way.
TEST_F(Enrol, EachCopyOfACompanyTakesOverATaxServiceThatTheProviderStarts) {
    Step({"status", "bookshop"}, "");
    const std::string file = state + "/bookshop.company", backup = state + "/backup", newer = state + "/newer";
    std::filesystem::copy_file(file, backup);
    {
        LocalService service(state + "/service");
        host::Staff(service, "100200303").StartTaxService(today);
    }
    Step({"pay", "bookshop"}, "");
    std::filesystem::rename(file, newer);
    std::filesystem::rename(backup, file);
    EXPECT_THAT(Step({"send", "bookshop"}, "", 1), HasSubstr("The upload failed. Run ./run update bookshop"));
    const auto paysTaxes = AllOf(ContainsRegex("\nTaxes +[1-9]"), HasSubstr("All is sent."));
    EXPECT_THAT(Step({"send", "bookshop"}, ""), paysTaxes);
    std::filesystem::rename(newer, file); // it has the payroll that the other copy has sent
    EXPECT_THAT(Step({"pay", "bookshop"}, ""), paysTaxes);
}

TEST_F(Enrol, ABackupThatUploadsInTheBackgroundLearnsOfPaidPayrollBeforeItWritesAnotherOne) {
    Step({"send", "bookshop"}, "");
    const std::string file = state + "/bookshop.company", backup = state + "/backup";
    std::filesystem::copy_file(file, backup);
    {
        LocalService service(state + "/service");
        host::Staff(service, "100200303").StartTaxService(today);
    }
    Step({"update", "bookshop"}, "");
    Step({"pay", "bookshop"}, "");
    std::filesystem::rename(backup, file);
    today = "2025-03-05"; // records of two copies that are made in the same second have the same unique ID
    EXPECT_THAT(
        Step({"pay", "bookshop"}, "", 1),
        AllOf(HasSubstr("nobody would be paid twice, then run this step"), HasSubstr("No new payroll was written.")));
}

// The withdrawal names payroll items that the backup has not numbered.
TEST_F(Enrol, ABackupCanSendAfterATaxServiceThatItHasMissed) {
    Step({"status", "bookshop"}, "");
    const std::string file = state + "/bookshop.company", backup = state + "/backup";
    std::filesystem::copy_file(file, backup);
    {
        LocalService service(state + "/service");
        host::Staff(service, "100200303").StartTaxService("2025-03-24");
    }
    for (const char* const step : {"send", "send", "pay"}) Step({step, "bookshop"}, "");
    std::filesystem::rename(backup, file);
    today = "2025-03-05"; // records of two copies that are made in the same second have the same unique ID
    {
        LocalService service(state + "/service");
        service.SetClock(DateToDateAndTime(StringToDate(today), 9, 0, 0));
        SignIn(service);
        service.Misbehave("cut", 1, LocalService::Pass::Data);
        Step({"send", "bookshop"}, "", 1, service.Address());
        service.SetServices("100200303", {}, LocalService::Status::Terminated);
    }
    Step({"send", "bookshop"}, "");
}

// Without the PIN, a copy gets no changes that another one has made, and its uploads are refused until it has them.
TEST_F(Enrol, AnUpdateThatBeginsDirectDepositAlsoGetsTheChangesOfAnotherCopy) {
    Step({"status", "bookshop"}, "");
    const std::string file = state + "/bookshop.company", backup = state + "/backup";
    std::filesystem::copy_file(file, backup);
    LocalService(state + "/service").SetServices("100200303", LocalService::Status::Active, {});
    Step({"send", "bookshop"}, "");
    const std::string sent = Sql("SELECT max(rec) FROM trans WHERE onlineState = 2 AND view = 20", "bookshop").at(0);
    Step({"delete", sent, "bookshop"}, "");
    Step({"send", "bookshop"}, "");
    std::filesystem::rename(backup, file);
    EXPECT_THAT(Step({"get-updates", "bookshop"}, "", 1), HasSubstr("To send the payroll data: ./run update bookshop"));
    EXPECT_THAT(Step({"send", "bookshop"}, "", 1), HasSubstr("Run ./run update bookshop, then ./run send bookshop"));
    Step({"update", "bookshop"}, "");
    EXPECT_THAT(Step({"send", "bookshop"}, ""), HasSubstr("reported to the payroll service as usage data"));
}

// The checks that the next upload was to carry without a PIN are from before the service, so their taxes are not its
// own.
TEST_F(Enrol, ATaxServiceThatBeginsWithAnUpdatePaysNoTaxesOfEarlierChecks) {
    Step({"status", "bookshop"}, "");
    ApplyForBothServices("bookshop");
    {
        LocalService service(state + "/service");
        host::Staff(service, "100200303").StartTaxService(today);
    }
    Step({"update", "bookshop"}, "");
    EXPECT_THAT(Step({"status", "bookshop"}, ""), ContainsRegex("Marked to send\n.*\n.*\n +paychecks +4\n"));
    EXPECT_THAT(Step({"pay", "bookshop"}, ""), HasSubstr("All is sent."));
}

// The service has its checks from uploads without a PIN, and the company has been told to pay their taxes.
TEST_F(Enrol, ATaxServiceThatBeginsAfterAFailedFirstUploadPaysNoTaxesOfItsChecks) {
    Step({"send", "bookshop"}, "");
    ApplyForBothServices("bookshop");
    Step({"enrol", "tax-service", "bookshop"});
    const Arguments upload = UploadOf("bookshop");
    {
        LocalService service(state + "/service");
        service.SetClock(DateToDateAndTime(StringToDate(today), 9, 0, 0));
        service.Misbehave("gateway-down", 1, LocalService::Pass::Data);
        Step(upload, "", 1, service.Address());
        host::Staff(service, "100200303").StartTaxService("2025-01-01");
    }
    Step({"update", "bookshop"}, "");
    EXPECT_THAT(Step({"send", "bookshop"}, ""), ContainsRegex("\nTaxes +0.00\n.*All is sent"));
}

// Such a void takes the check off the service, as long as no upload has been accepted.
TEST_F(Enrol, AVoidBetweenTwoFailedFirstUploadsReachesTheTaxService) {
    Step({"send", "bookshop"}, "");
    ApplyForBothServices("bookshop");
    Step({"enrol", "tax-service", "bookshop"});
    const Arguments upload = UploadOf("bookshop");
    SendInVain(upload, "cut");
    const std::string check =
        Sql("SELECT max(rec) FROM trans WHERE view = 20 AND payrollEverSent = 1 AND NOT isVoid", "bookshop").at(0);
    Step({"void", check, "bookshop"}, "");
    SendInVain(upload, "gateway-down");
    Step({"pay", "bookshop"}, "");
    const host::ServiceHoldings held = LocalService(state + "/service").Holdings("100200303");
    EXPECT_EQ(std::ranges::count_if(held.paychecks, &host::ServiceHoldings::Entry::voided), 1);
}

// Without direct deposit, the type of the upload was chosen for a mere application.
TEST_F(Enrol, ATaxServiceThatBeginsDuringASendWaitsForTheNextOne) {
    Step({"status", "bookshop"}, "");
    ApplyForBothServices("bookshop");
    {
        LocalService service(state + "/service");
        host::Staff(service, "100200303").StartTaxService(today);
    }
    Step({"feature", "DD", "NO", "bookshop"}, "");
    EXPECT_THAT(Step({"send", "bookshop"}, "", 1), HasSubstr("Start a new send, which will include its taxes."));
    EXPECT_THAT(Step({"send", "bookshop"}, ""), ContainsRegex("\nTaxes +[1-9].*All is sent"));
}

TEST_F(Enrol, ATaxServiceThatBeginsAfterALostResponseKeepsTheChecksThatHaveArrived) {
    Step({"status", "bookshop"}, "");
    ApplyForBothServices("bookshop");
    {
        LocalService service(state + "/service");
        service.SetClock(DateToDateAndTime(StringToDate(today), 9, 0, 0));
        service.Misbehave("cut", 1, LocalService::Pass::Data);
        Step({"send", "bookshop"}, "", 1, service.Address());
        host::Staff(service, "100200303").StartTaxService(today);
    }
    EXPECT_THAT(Step({"update", "bookshop"}, ""), Not(HasSubstr("payroll that this company file lacked")));
    EXPECT_THAT(Step({"send", "bookshop"}, ""), ContainsRegex("\nTaxes +[1-9].*All is sent"));
}

// Without the tax service, an upload has no lines of a check.
TEST_F(Enrol, ABackupDoesNotTakeOverChecksOfWhichTheServiceHasOnlyTheAmounts) {
    Step({"status", "bookshop"}, "");
    ApplyForBothServices("bookshop");
    std::filesystem::copy_file(state + "/bookshop.company", state + "/backup");
    Step({"send", "bookshop"}, "");
    Step({"pay", "bookshop"}, "");
    {
        LocalService service(state + "/service");
        host::Staff(service, "100200303").StartTaxService(today);
    }
    std::filesystem::rename(state + "/backup", state + "/bookshop.company");
    today = "2025-03-05"; // records of two copies that are made in the same second have the same unique ID
    EXPECT_THAT(Step({"pay", "bookshop"}, "", 1), HasSubstr("had payroll that this company file lacked"));
    EXPECT_THAT(Step({"pay", "bookshop"}, ""), ContainsRegex("\nTaxes +[1-9].*All is sent"));
}

// Both copies have uploaded payroll items without a PIN, each under its own IDs and with the amounts of checks.
TEST_F(Enrol, ACopyPaysTaxesAlthoughAnotherOneHasRenumberedThePayrollItems) {
    Step({"status", "bookshop"}, "");
    const std::string file = state + "/bookshop.company", older = state + "/older", enrolled = state + "/enrolled";
    std::filesystem::copy_file(file, older);
    Step({"pay", "bookshop"}, "");
    ApplyForBothServices("bookshop");
    std::filesystem::rename(file, enrolled);
    std::filesystem::rename(older, file);
    today = "2025-03-05"; // records of two copies that are made in the same second have the same unique ID
    Step({"pay", "bookshop"}, "");
    {
        LocalService service(state + "/service");
        host::Staff(service, "100200303").StartTaxService(today);
    }
    std::filesystem::rename(enrolled, file);
    EXPECT_THAT(Step({"pay", "bookshop"}, "", 1), HasSubstr("had payroll that this company file lacked"));
    EXPECT_THAT(Step({"pay", "bookshop"}, ""), ContainsRegex("\nTaxes +[1-9].*All is sent"));
}

TEST_F(Enrol, ACompanyKeepsThePlanThatItHas) {
    EXPECT_THAT(Step({"enrol", "direct-deposit", "cafe"}), HasSubstr("is now APPLIED"));
    EXPECT_THAT(Step({"status", "cafe"}, ""), ContainsRegex("level +4, subtype 3"));
}

TEST_F(Enrol, ABackupTakesOverThePlanWithTheTaxService) {
    const Arguments taxService{"enrol", "tax-service", "florist"};
    const std::string file = state + "/florist.company", backup = state + "/backup", unenrolled = state + "/unenrolled";
    Status();
    std::filesystem::copy_file(file, unenrolled);
    for (std::int32_t steps = 0; steps < 2; ++steps) Step(directDeposit);
    std::filesystem::copy_file(file, backup);
    const auto restore = [&](const std::string& copy) {
        std::filesystem::copy_file(copy, file, std::filesystem::copy_options::overwrite_existing);
    };
    const auto planIsTaken = ContainsRegex("level +4, subtype 3");

    for (std::int32_t steps = 0; steps < 2; ++steps) Step(taxService);
    restore(backup);
    EXPECT_THAT(Step(taxService), HasSubstr("is now VERIFIED"));
    EXPECT_THAT(Status(), planIsTaken);

    Step(floristUpload, "");
    LocalService(state + "/service").SetServices(NewAccounts().at(0), LocalService::Status::Terminated, {});
    restore(backup);
    Step({"update", "florist"}, "");
    EXPECT_THAT(Step(taxService), HasSubstr("is still ACTIVE.\n./run update florist gets"));
    EXPECT_THAT(Status(), planIsTaken);

    restore(unenrolled);
    Step(directDeposit);
    EXPECT_THAT(Status(), planIsTaken);
}

// The bookshop's plan does not include the tax service.
TEST_F(Enrol, AServiceOutsideThePlanCanOnlyBeSwitchedOff) {
    Step({"status", "bookshop"}, "");
    {
        LocalService service(state + "/service");
        host::Staff(service, "100200303").StartTaxService(today);
    }
    Step({"update", "bookshop"}, "");
    EXPECT_THAT(Step({"feature", "TFP", "VERIFIED", "bookshop"}, "", 1), HasSubstr("does not include it"));
    Step({"feature", "TFP", "NO", "bookshop"}, "");
    EXPECT_THAT(Step({"page", "payroll", "bookshop"}, ""), HasSubstr("Tax service: NO"));
}

TEST_F(Enrol, AfterAResetTheNextSignOnSetsThePin) {
    Step({"update"}, "");
    LocalService(state + "/service").SetPin("100200301", "forgotten");
    Step({"page", "reset-pin"}, "page\nclose\n", 1);
    EXPECT_THAT(Step({"update"}, "", 1), ContainsRegex("The PIN is wrong.*run page reset-pin"));
    EXPECT_THAT(Step({"page", "reset-pin"}), HasSubstr("The PIN is reset"));
    Step({"update"}, "");
}

} // namespace
