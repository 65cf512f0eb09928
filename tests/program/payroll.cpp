// Nobody is paid twice or not at all, whatever happens between the steps that write and send payrolls.
#include "tests/program/program.h"

#include "app/host/localservice.h"
#include "app/host/staff.h"
#include "host/hostbase/clocktime.h"

#include <gmock/gmock.h>

namespace {

namespace fs = std::filesystem;
using host::LocalService;
using testing::AllOf;
using testing::ContainsRegex;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;

constexpr const char* bakeryId = "100200301";
constexpr const char* garageId = "100200302";
constexpr const char* nowhere = "https://localhost:1/payroll";
constexpr char confirmVoid[] = "form 32510\ntick 29747\npress OK\n";

// The bakery, made on 03/04/2025. Its payroll of 03/11/2025 waits: six paychecks, four of them by direct deposit.
class Payroll : public ProgramTest {
public:
    Payroll() { EXPECT_EQ(Run({"update"}).code, 0); }

    void Enrol(const char* service, const char* company = "florist") {
        for (std::int32_t page = 0; page < 2; ++page) Pipe({"enrol", service, company}, "page\n1\n");
    }
    // Starts the tax service, for which the company has applied.
    void UploadYear(const char* company) {
        Expect({"command", "send_payroll_balance_file", "earlySignup=false", "fileThisQtr=true",
                "initialDate=03/04/2025", company},
               0);
    }

    // "pay date: period x paychecks" of the payrolls that the service has or is to get.
    Arguments Payrolls(const std::string& company = "bakery") const {
        const auto day = [](const std::string& column) { return column + " / 256 % 256, " + column + " % 256, "; };
        return Sql(
            "SELECT printf('%d/%d: %d/%d-%d/%d x%d', " + day("date") + day("payPeriodBegin") + day("payPeriodEnd") +
                "count(*)) FROM trans WHERE view = 20 AND payrollServiceID > 0 " + "GROUP BY date, payPeriodEnd",
            company);
    }

    // How many of these paychecks are checks over an amount.
    Arguments ChecksByPayDate() const {
        return Sql("SELECT count(*) FROM trans t JOIN line l ON l.trans = t.rec AND l.position = 0 "
                   "WHERE t.view = 20 AND t.payrollServiceID > 0 AND l.amount < 0 GROUP BY t.date");
    }

    // From now on the fourth paycheck of a date cannot be written.
    void FillDisk() const {
        Sql("CREATE TRIGGER disk BEFORE INSERT ON trans WHEN NEW.view = 20 AND (SELECT count(*) FROM trans "
            "WHERE view = 20 AND date = NEW.date) >= 3 BEGIN SELECT RAISE(ABORT, 'full'); END");
    }
    void FreeDisk() const { Sql("DROP TRIGGER disk"); }

    // Runs a send in which the service simulates that fault for the payroll data.
    void SendInVain(const std::string& misbehaviour) const {
        LocalService service(state + "/service");
        service.SetClock(DateToDateAndTime(StringToDate(today), 9, 0, 0));
        service.Misbehave(misbehaviour, 1, LocalService::Pass::Data);
        const Outcome sent = Run({"send"}, service.Address());
        EXPECT_EQ(sent.code, 1) << sent.text;
        EXPECT_THAT(Sql("SELECT count(*) FROM trans WHERE payrollEverSent = 2"), ElementsAre("6")) << sent.text;
        EXPECT_THAT(
            sent.text, ContainsRegex("\nThe payroll service may have [^\n]*Do not pay it in another way[^\n]*\n$"));
    }

    void Expect(const Arguments& step, std::int32_t code, const std::string& text = "") const {
        const Outcome outcome = Run(step);
        EXPECT_EQ(outcome.code, code) << outcome.text;
        EXPECT_THAT(outcome.text, HasSubstr(text));
    }

    void VoidADeposit() const {
        const Arguments deposits = Sql("SELECT trans FROM line WHERE ddAccountNumber <> '' ORDER BY trans DESC");
        Pipe({"void", deposits.at(0)}, "form 32510\ntick 29747\npress OK\nform 30807\npress OK\n");
        ASSERT_THAT(Sql("SELECT isVoid FROM trans WHERE rec = " + deposits.at(0)), ElementsAre("1"));
    }

    // Does so in a backup that does not know that the deposits have been sent. So the voids need no confirmation.
    void VoidThePayrollTooLate() {
        Expect({"status"}, 0);
        Copy("bakery.company", "backup");
        Expect({"send"}, 0);
        Copy("backup", "bakery.company");
        today = "2025-03-10";
        for (const std::string& paycheck : Sql("SELECT rec FROM trans WHERE view = 20 AND onlineState = 1"))
            Pipe({"void", paycheck}, "form 30807\npress OK\n");
    }

    void Copy(const std::string& from, const std::string& to) const {
        fs::copy_file(state + "/" + from, state + "/" + to, fs::copy_options::overwrite_existing);
    }

    void EndDepositsAtTheService() const {
        LocalService service(state + "/service");
        service.SetServices(bakeryId, LocalService::Status::Terminated, LocalService::Status::Active);
    }

    host::ServiceHoldings Held(const char* userId = bakeryId) const {
        return LocalService(state + "/service").Holdings(userId);
    }

    std::int64_t Withdrawn() const {
        std::int64_t cents = 0;
        for (const auto& withdrawal : Held().transactions) cents -= withdrawal.cents;
        return cents;
    }

    // The taxes on the paychecks that the service has or is to get.
    std::int64_t Taxes() const {
        const Arguments sum = Sql("SELECT sum(abs(l.amount)) FROM trans t JOIN line l ON l.trans = t.rec JOIN pay_item "
                                  "p ON p.rec = l.payItem WHERE t.view = 20 AND t.payrollServiceID > 0 AND NOT l.minor "
                                  "AND p.type BETWEEN 6 AND 10");
        return std::stoll(sum.at(0));
    }

    const std::string first = "3/11: 2/21-3/6 x6";
};

TEST_F(Payroll, ADamagedDeletionStopsTheSendAndSaysWhatToDo) {
    Expect({"send"}, 0);
    Sql("INSERT INTO raw (file, tab, rec, bytes) VALUES (1, 325, 1, 'x')"); // in the log of deleted records
    Expect({"send"}, 1, "restore a backup copy");
    Expect({"pay"}, 1, "restore a backup copy");
    EXPECT_THAT(Payrolls(), ElementsAre(first));
}

TEST_F(Payroll, IsWrittenWholeOrNotAtAll) {
    FillDisk();
    Expect({"pay"}, 1, "failed: full. Try again; if it fails again, restore a backup copy.\nNo paycheck was written.");
    EXPECT_THAT(Payrolls(), ElementsAre(first));
    FreeDisk();
    Expect({"pay"}, 0, "All is sent.");
    EXPECT_THAT(Payrolls(), ElementsAre(first, "3/25: 3/7-3/20 x6"));
    EXPECT_EQ(Held().paychecks.size(), 12u);
}

TEST_F(Payroll, PaysWhoeverWorksInThePeriodAndNamesWhoeverItCannotPay) {
    const auto leaves = [this](DateType32 day, const std::string& who) {
        Sql("UPDATE employee SET releaseDate = " + std::to_string(day.Raw()) + " WHERE " + who);
    };
    const auto is = [](const std::string& name) { return " = (SELECT rec FROM name WHERE name = '" + name + "')"; };
    leaves({3, 6, 2025}, "rec" + is("Rosa Albers")); // on the last day of the period before
    leaves({3, 7, 2025}, "rec" + is("Tomas Berg"));
    leaves({3, 20, 2025}, "rec" + is("Oskar Falk"));
    Sql("UPDATE employee SET hireDate = " + std::to_string(DateType32(3, 8, 2025).Raw()) + " WHERE rec" +
        is("Oskar Falk"));
    Sql("UPDATE name SET hidden = 1 WHERE name = 'Nadia Clemens'"); // Emil Dorn has been inactive for longer
    Expect({"show"}, 0, "Tomas Berg               leaves 03/07/2025");
    for (const char* const name : {"Lena Gruber", "Ivan Holt"})
        Sql("UPDATE trans SET isVoid = 1 WHERE view = 20 AND payee" + is(name));
    leaves({}, "rec" + is("Vera Eklund")); // she comes back after the period, and her last paycheck is void
    Sql("UPDATE trans SET isVoid = 1 WHERE rec = (SELECT max(rec) FROM trans WHERE view = 20 AND payee" +
        is("Vera Eklund") + ")");
    for (const char* const name : {"Lena Gruber", "Vera Eklund"})
        Sql("UPDATE employee SET hireDate = " + std::to_string(DateType32(4, 1, 2025).Raw()) + " WHERE rec" + is(name));
    Expect({"pay"}, 0,
           "Payroll of 03/25/2025\n"
           "  Tomas Berg               written; the pay is for the whole period, although the last day is 03/07/2025\n"
           "  Oskar Falk               written; the pay is for the whole period, although the first day is 03/08/2025\n"
           "  Nadia Clemens            not written, since the employee is inactive\n"
           "  Vera Eklund              not written, since the hire date is after this period\n"
           "  Ivan Holt                not written, since there is no earlier paycheck to copy\n"
           "It pays the period from 03/07/2025 to 03/20/2025");
    leaves({3, 20, 2025}, "TRUE");
    Expect({"pay"}, 1, "Nobody who works here in the next pay period has an earlier paycheck to copy.\nNo paycheck");
}

TEST_F(Payroll, GoesOnAfterAPauseWhenSomebodyComesBack) {
    const auto comesBack = [this](const std::string& name, DateType32 day) {
        Sql("UPDATE employee SET releaseDate = 0, hireDate = " + std::to_string(day.Raw()) +
            " WHERE rec = (SELECT rec FROM name WHERE name = '" + name + "')");
    };
    Sql("UPDATE employee SET releaseDate = " + std::to_string(DateType32(3, 6, 2025).Raw()));
    comesBack("Vera Eklund", {4, 30, 2025}); // she left before the others
    Expect({"pay"}, 1, "Vera Eklund              not written, since the hire date is after this period\n");
    comesBack("Tomas Berg", {5, 26, 2025});
    comesBack("Nadia Clemens", {1, 6, 2025});
    Sql("UPDATE name SET hidden = 1 WHERE name = 'Nadia Clemens'");
    today = "2025-04-21";
    Expect({"pay"}, 0,
           "Payroll of 05/06/2025\n" // five days after the end of the period, as always
           "  Vera Eklund              written; the pay is for the whole period, although the first day is 04/30/2025; "
           "this file has no paycheck for 01/24/2025 to 04/17/2025\n"
           "  Tomas Berg               not written, since the hire date is after this period\n"
           "  Nadia Clemens            not written, since the employee is inactive\n"
           "It pays the period from 04/18/2025 to 05/01/2025.\n");
}

TEST_F(Payroll, SaysWhetherItsPeriodIsAheadAndTheNextOneIsDue) {
    Expect({"pay"}, 0, "to 03/20/2025, which has not begun yet.");
    today = "2025-04-18";
    const Outcome late = Run({"pay"});
    EXPECT_THAT(late.text, HasSubstr("to 04/03/2025.\nThe next payroll is due too: ./run pay bakery pays it.\n"));
    EXPECT_THAT(Run({"pay"}).text, AllOf(HasSubstr("to 04/17/2025.\n"), Not(HasSubstr("./run pay"))));
    today = "2025-05-13"; // after a forgotten payroll, on the usual day for the next one
    Expect({"pay"}, 0, "to 05/01/2025.\nThe next payroll is due too: ./run pay bakery pays it.\n");
    EXPECT_THAT(Run({"pay"}).text, AllOf(HasSubstr("to 05/15/2025.\n"), Not(HasSubstr("./run pay"))));
    today = "2025-06-10";
    Sql("UPDATE employee SET releaseDate = " + std::to_string(DateType32(5, 20, 2025).Raw())); // nobody works after it
    EXPECT_THAT(Run({"pay"}).text, AllOf(HasSubstr("to 05/29/2025.\n"), Not(HasSubstr("./run pay"))));
}

TEST_F(Payroll, ASendThatCannotBeStoredSaysWhy) {
    Sql("CREATE TRIGGER disk BEFORE UPDATE ON trans BEGIN SELECT RAISE(ABORT, 'full'); END");
    Expect({"send"}, 1, "the company file failed: full.");
    FreeDisk();
    Expect({"send"}, 0, "All is sent.");
}

TEST_F(Payroll, IsNotWrittenWhileAnotherOneWaits) {
    const Outcome paid = Run({"pay"}, nowhere);
    EXPECT_EQ(paid.code, 1);
    EXPECT_THAT(paid.text, EndsWith("Nothing was sent.\nNo new payroll was written.\n"));
    EXPECT_THAT(Payrolls(), ElementsAre(first));
}

TEST_F(Payroll, TwoLateOnesAreRecreatedTogetherAndThePeriodsGoOnWithoutAGap) {
    Sql("UPDATE trans SET payrollServiceID = 100 + rec, onlineState = 1, onService = 1 WHERE view = 20 AND date = " +
        std::to_string(DateType32(2, 25, 2025).Raw()));
    const Arguments before = Payrolls();
    today = "2025-05-16";
    FillDisk();
    Expect({"send"}, 1, "No paycheck was changed.");
    EXPECT_EQ(Payrolls(), before);
    FreeDisk();
    Expect({"pay"}, 0, "All is sent.");
    EXPECT_THAT(Payrolls(), ElementsAre("5/23: 2/7-2/20 x6", "5/23: 2/21-3/6 x6", "5/27: 3/7-3/20 x6"));
    EXPECT_EQ(Held().paychecks.size(), 18u);
}

TEST_F(Payroll, ALateOneThatNeverArrivedIsRecreated) {
    SendInVain("gateway-down");
    today = "2025-03-20"; // its deposits are too old to be sent at all
    Expect({"send"}, 0, "They are recreated for 03/27/2025.");
    EXPECT_THAT(Payrolls(), ElementsAre("3/27: 2/21-3/6 x6"));
    EXPECT_EQ(Held().paychecks.size(), 6u);
}

TEST_F(Payroll, ALateOneWhoseResponseWasLostIsConfirmedAndNotPaidAgain) {
    SendInVain("cut");
    const std::int64_t withdrawn = Withdrawn();
    today = "2025-03-21";
    const std::string confirmed = Run({"send"}).text;
    EXPECT_THAT(confirmed, AllOf(HasSubstr("New or recovered liability payments"), HasSubstr("All is sent.")));
    EXPECT_THAT(confirmed, ContainsRegex("Total payment +0.00\n+The payroll service had this payroll already"));
    EXPECT_THAT(Payrolls(), ElementsAre(first));
    EXPECT_EQ(Held().paychecks.size(), 6u);
    EXPECT_EQ(Withdrawn(), withdrawn);
}

// Its employees get their checks from the company, and the service pays nobody.
TEST_F(Payroll, TheGaragePaysWithoutTheServiceAndCanAlwaysSendAgain) {
    Expect({"pay", "garage"}, 0);
    LocalService service(state + "/service");
    service.SetClock(DateToDateAndTime(StringToDate(today), 9, 0, 0));
    service.Misbehave("cut", 1, LocalService::Pass::Data);
    EXPECT_THAT(Run({"pay", "garage"}, service.Address()).text, HasSubstr("\nThe payroll still waits to be sent.\n"));
    const Outcome sent = Run({"send", "garage"}, service.Address());
    EXPECT_THAT(sent.text, AllOf(HasSubstr("All is sent."), Not(HasSubstr("had this payroll already"))));
    // A step that goes on failing writes each payroll when it is due.
    const std::pair<const char*, const char*> days[] = {
        {"2025-04-28", "Payroll of 05/05/2025\n"},
        {"2025-04-28", "is already written, so this step writes no new one"},
        {"2025-04-30", "Payroll of 05/07/2025\n"}};
    for (const auto& [day, written] : days) {
        today = day;
        EXPECT_THAT(Run({"pay", "garage"}, nowhere).text, HasSubstr(written));
    }
}

TEST_F(Payroll, ChecksReplaceTheDepositsThatWereNotPaid) {
    Expect({"feature", "DD", "TERMINATED"}, 0);
    EndDepositsAtTheService();
    const Outcome sent = Run({"send"});
    EXPECT_EQ(sent.code, 1);
    EXPECT_THAT(sent.text, ContainsRegex("direct deposit has ended\n(  [^\n]*  03/11/2025\n){4}./run pay"));
    EXPECT_FALSE(sent.Has("All is sent."));
    EXPECT_GT(Withdrawn(), 0);
    EXPECT_EQ(Withdrawn(), Taxes());
    Expect({"send"}, 1, "These direct deposits were not paid");

    Expect({"pay"}, 0, "Checks in place of the direct deposits that were not paid");
    EXPECT_THAT(ChecksByPayDate(), ElementsAre("6", "6"));
    EXPECT_EQ(Withdrawn(), Taxes());
    EXPECT_THAT(Sql("SELECT trans FROM line GROUP BY trans HAVING sum(amount) <> 0"), ElementsAre());
}

TEST_F(Payroll, DepositsThatWerePaidBeforeTheEndGetNoChecks) {
    SendInVain("cut");
    const std::int64_t withdrawn = Withdrawn();
    Expect({"feature", "DD", "TERMINATED"}, 0);
    EndDepositsAtTheService();
    Expect({"send"}, 0, "All is sent.");
    EXPECT_EQ(Withdrawn(), withdrawn);
    Expect({"pay"}, 0, "written as a check, since the company has no direct deposit");
    EXPECT_THAT(ChecksByPayDate(), ElementsAre("2", "6"));
}

TEST_F(Payroll, ChecksReplaceTheUnpaidDepositsAfterDirectDepositIsActiveAgain) {
    Expect({"feature", "DD", "TERMINATED"}, 0);
    Expect({"send"}, 1, "These direct deposits were not paid");
    Expect({"feature", "DD", "ACTIVE"}, 0);
    Expect({"pay"}, 0, "All is sent.");
    EXPECT_THAT(ChecksByPayDate(), ElementsAre("6", "2"));
}

TEST_F(Payroll, ChecksReplaceTheUnpaidDepositsAlsoAfterALostResponseAndInABackup) {
    Expect({"account"}, 0);
    Expect({"feature", "DD", "TERMINATED"}, 0);
    SendInVain("cut");
    Copy("bakery.company", "backup");
    Expect({"feature", "DD", "ACTIVE"}, 0);
    Expect({"pay"}, 0, "All is sent.");
    EXPECT_THAT(ChecksByPayDate(), ElementsAre("6", "2"));

    Copy("backup", "bakery.company");
    today = "2025-03-05"; // records of two copies that are made in the same second have the same unique ID
    Expect({"update"}, 0, "this company file lacked");
    EXPECT_THAT(ChecksByPayDate(), ElementsAre("6", "2"));
    Expect({"pay"}, 0, "All is sent.");
}

TEST_F(Payroll, ABackupGetsTheChecksInPlaceOfDepositsThatItHasAsSent) {
    Expect({"feature", "DD", "TERMINATED"}, 0);
    EndDepositsAtTheService();
    Expect({"send"}, 1, "These direct deposits were not paid");
    Copy("bakery.company", "backup");
    Expect({"pay"}, 0, "Checks in place of the direct deposits that were not paid");
    Copy("backup", "bakery.company");
    today = "2025-03-05"; // see above
    Expect({"pay"}, 1, "this company file lacked");
    EXPECT_THAT(Run({"pay"}).text, AllOf(HasSubstr("All is sent."), Not(HasSubstr("Checks in place"))));
    EXPECT_THAT(ChecksByPayDate(), ElementsAre("6", "6", "6"));
}

TEST_F(Payroll, EmployeesGetDepositsAgainOnceTheCompanyHasDirectDepositAgain) {
    Expect({"send"}, 0);
    Sql("UPDATE employee SET UseDirDep = 0 WHERE rec = (SELECT min(rec) FROM employee)"); // as after a recovery
    Expect({"feature", "DD", "TERMINATED"}, 0);
    for (std::int32_t payrolls = 0; payrolls < 2; ++payrolls) Expect({"pay"}, 0, "the company has no direct deposit");
    Expect({"feature", "DD", "ACTIVE"}, 0);
    Expect({"pay"}, 0, "All is sent.");
    EXPECT_THAT(ChecksByPayDate(), ElementsAre("2", "6", "6", "2"));
    EXPECT_THAT(Sql("SELECT trans FROM line GROUP BY trans HAVING sum(amount) <> 0"), ElementsAre());
}

// The service holds the deposit too, and withdraws nothing for it.
TEST_F(Payroll, ACheckReplacesADepositThatTheProviderEntered) {
    Expect({"account"}, 0);
    Expect({"send"}, 0);
    {
        LocalService service(state + "/service");
        host::Staff(service, bakeryId).AddPaycheck(today, 1);
    }
    Expect({"feature", "DD", "TERMINATED"}, 0);
    EXPECT_TRUE(Pipe({"update"}, "").Has("Recovered paychecks"));
    Expect({"pay"}, 0, "Checks in place of the direct deposits that were not paid");
    Expect({"pay"}, 0, "All is sent.");
}

TEST_F(Payroll, UnpaidDepositsAreNamedWhenNothingAtAllIsWithdrawn) {
    Expect({"feature", "TFP", "APPLIED"}, 0);
    Expect({"feature", "DD", "TERMINATED"}, 0);
    Expect({"send"}, 1, "These direct deposits were not paid");
    EXPECT_EQ(Withdrawn(), 0);
    Expect({"pay"}, 0, "Checks in place of the direct deposits that were not paid");
    EXPECT_THAT(ChecksByPayDate(), ElementsAre("6"));
}

TEST_F(Payroll, WaitingDepositsAreNamedWhenTheCompanyLeavesTheService) {
    Copy("bakery.company", "subscribed");
    LocalService(state + "/service").SetServices(bakeryId, {}, LocalService::Status::Terminated);
    for (const Arguments& step : {Arguments{"send"}, {"update"}, {"feature", "TFP", "TERMINATED"}}) {
        Copy("subscribed", "bakery.company");
        fs::remove_all(state + "/SharedInfo");
        EXPECT_THAT(Run(step).text, ContainsRegex("will not be sent\n(  [^\n]*  03/11/2025\n){4}Pay them by check."));
    }
    Expect({"feature", "TFP", "ACTIVE"}, 1, "the company has no payroll service");
}

// The end of the service clears their service IDs and marks, but the same update shows them.
TEST_F(Payroll, DepositsThatTheServiceHasPaidAreNotToBePaidByCheckWhenTheCompanyLeaves) {
    SendInVain("cut");
    LocalService(state + "/service").SetServices(bakeryId, {}, LocalService::Status::Terminated);
    EXPECT_THAT(Run({"send"}).text, AllOf(HasSubstr("has left its payroll service"), Not(HasSubstr("by check"))));
    EXPECT_EQ(Held().paychecks.size(), 6u);
}

TEST_F(Payroll, VoidsThatWaitAreNamedWhenTheCompanyLeavesTheService) {
    Expect({"send"}, 0);
    VoidADeposit();
    const Arguments check = Sql("SELECT max(rec) FROM trans WHERE view = 20 AND onlineState = 2");
    Pipe({"void", check.at(0)}, "form 32510\ntick 29747\npress OK\n");
    LocalService(state + "/service").SetServices(bakeryId, {}, LocalService::Status::Terminated);
    const std::string left = Run({"send"}).text;
    for (const char* const kind : {"direct deposits", "checks"}) {
        const std::string voids = std::string("voids of these ") + kind;
        EXPECT_THAT(left, ContainsRegex(voids + "[^\n]*\n  [^\n]* 03/11/2025\nTell the service yourself"));
    }
}

TEST_F(Payroll, AVoidThatWaitsIsNamedWhenTheUserEndsTheOnlyService) {
    for (std::int32_t step = 0; step < 2; ++step) Pipe({"enrol", "direct-deposit", "florist"}, "page\n1\n");
    Expect({"pay", "florist"}, 0, "All is sent.");
    const Arguments newest = Sql("SELECT max(rec) FROM trans WHERE view = 20 AND payrollServiceID > 0", "florist");
    Pipe({"void", newest.at(0), "florist"}, "form 32510\ntick 29747\npress OK\nform 30807\npress OK\n");
    Expect({"feature", "DD", "NO", "florist"}, 0, "The voids of these direct deposits wait until");
    Expect({"feature", "DD", "ACTIVE", "florist"}, 0);
    Expect({"send", "florist"}, 0, "Direct Deposit                      -1383.40");
}

// The service may have the paycheck, so the void stays marked, but nothing can be sent.
TEST_F(Payroll, AVoidSaysThatItWaitsForDirectDeposit) {
    for (std::int32_t step = 0; step < 2; ++step) Pipe({"enrol", "direct-deposit", "florist"}, "page\n1\n");
    {
        LocalService service(state + "/service");
        service.SetClock(DateToDateAndTime(StringToDate(today), 9, 0, 0));
        service.Misbehave("cut", 1, LocalService::Pass::Data);
        EXPECT_EQ(Run({"pay", "florist"}, service.Address()).code, 1);
    }
    Expect({"feature", "DD", "TERMINATED", "florist"}, 0);
    const Arguments newest = Sql("SELECT max(rec) FROM trans WHERE payrollEverSent = 2", "florist");
    EXPECT_THAT(Pipe({"void", newest.at(0), "florist"}, confirmVoid).text,
                HasSubstr("not told of this before direct deposit is active again"));
}

TEST_F(Payroll, GoesOnAfterDirectDepositHasEndedAndTheTaxServiceHasNot) {
    Expect({"send"}, 0);
    VoidADeposit();
    Expect({"feature", "DD", "TERMINATED"}, 0);
    Expect({"send"}, 0, "All is sent.");
    Expect({"pay"}, 0, "All is sent.");
}

// The provider still reports direct deposit as active.
TEST_F(Payroll, ACompanyThatHasLeftItsServiceCanEnrolAgain) {
    Expect({"send"}, 0);
    Expect({"feature", "TFP", "TERMINATED"}, 0);
    Expect({"update"}, 1, "./run enrol direct-deposit bakery");
    EXPECT_EQ(Pipe({"enrol", "direct-deposit"}, "page\n1\n").code, 0);
    Expect({"pay"}, 0, "All is sent.");
}

TEST_F(Payroll, AVoidIsAcceptedAfterAReturnToTheTaxServiceWithNewIds) {
    Expect({"send"}, 0);
    Expect({"feature", "TFP", "TERMINATED"}, 0);
    EXPECT_EQ(Pipe({"enrol", "direct-deposit"}, "page\n1\n").code, 0);
    VoidADeposit();
    {
        LocalService service(state + "/service");
        host::Staff(service, bakeryId).StartTaxService(today);
    }
    Expect({"pay"}, 0, "All is sent.");
    EXPECT_EQ(std::ranges::count(Held().paychecks, true, &host::ServiceHoldings::Entry::voided), 1);
}

// The company advises no taxes for a void from before the start.
TEST_F(Payroll, TheVoidOfACheckThatIsInTheCloudIsAcceptedAfterAReturnToTheTaxService) {
    Expect({"send"}, 0);
    Expect({"feature", "TFP", "TERMINATED"}, 0);
    EXPECT_EQ(Pipe({"enrol", "direct-deposit"}, "page\n1\n").code, 0);
    Expect({"account"}, 0);
    Expect({"send"}, 0);
    const Arguments check = Sql("SELECT max(rec) FROM trans WHERE view = 20 AND onlineState = 2 AND "
                                "rec NOT IN (SELECT trans FROM line WHERE ddAccountNumber <> '')");
    const Outcome voided = Pipe({"void", check.at(0)}, "form 32510\ntick 29747\npress OK\n");
    EXPECT_EQ(voided.code, 0) << voided.text;
    {
        LocalService service(state + "/service");
        host::Staff(service, bakeryId).StartTaxService(today);
    }
    Expect({"pay"}, 0, "All is sent.");
    EXPECT_EQ(std::ranges::count(Held().paychecks, true, &host::ServiceHoldings::Entry::voided), 1);
}

TEST_F(Payroll, UploadsGoOnWhileACompanyAppliesForTheTaxService) {
    for (const char* service : {"direct-deposit", "direct-deposit", "tax-service"})
        Pipe({"enrol", service, "garage"}, "page\n1\n");
    for (std::int32_t payrolls = 0; payrolls < 2; ++payrolls) Expect({"pay", "garage"}, 0, "All is sent.");
    EXPECT_THAT(Payrolls("garage"), ElementsAre("3/25: 3/7-3/20 x3", "4/8: 3/21-4/3 x3"));
}

TEST_F(Payroll, AVoidFromBeforeTheTaxServiceIsSentAfterItsStart) {
    Expect({"pay", "garage"}, 0);
    Expect({"void", Sql("SELECT max(rec) FROM trans WHERE view = 20", "garage").at(0), "garage"}, 0);
    {
        LocalService service(state + "/service");
        host::Staff(service, garageId).StartTaxService("2025-03-04");
    }
    const Outcome paid = Run({"pay", "garage"});
    EXPECT_EQ(paid.code, 0) << paid.text;
    EXPECT_FALSE(paid.Has("Choose a Name")) << "of the payee of the withdrawal";
    EXPECT_EQ(std::ranges::count(Held(garageId).paychecks, true, &host::ServiceHoldings::Entry::voided), 1);
}

TEST_F(Payroll, WaitsUntilTheServiceHasRestoredPayrollThatItLost) {
    const std::string account = std::string("service/") + bakeryId + ".account";
    Expect({"send"}, 0);
    Copy(account, "older");
    Expect({"pay"}, 0);
    Copy(account, "newer");
    Copy("older", account);
    const std::string refused = Run({"pay"}).text;
    EXPECT_THAT(refused, AllOf(HasSubstr("Call the payroll service"), Not(HasSubstr("Send again"))));
    Copy("newer", account);
    Expect({"pay"}, 0, "All is sent.");
}

TEST_F(Payroll, ABackupRestoredOnAnotherComputerPaysNoPeriodAgain) {
    Copy("bakery.company", "unsent");
    Expect({"send"}, 0);
    Copy("bakery.company", "sent");
    Expect({"pay"}, 0);
    for (const char* backup : {"sent", "unsent"}) {
        const auto restore = [&] {
            Copy(backup, "bakery.company");
            fs::remove_all(state + "/SharedInfo");
        };
        restore();
        Expect({"update"}, 0, "Check that nobody would be paid twice"); // no later step stops for that
        restore();
        Expect({"pay"}, 1, "company file lacked, as happens with a restored backup. Check that nobody");
        EXPECT_THAT(Payrolls(), ElementsAre(first, "3/25: 3/7-3/20 x6"));
        EXPECT_EQ(Held().paychecks.size(), 12u);
    }
    Expect({"pay"}, 0, "All is sent.");
    EXPECT_THAT(Payrolls(), ElementsAre(first, "3/25: 3/7-3/20 x6", "4/8: 3/21-4/3 x6"));
    EXPECT_EQ(Held().paychecks.size(), 18u);
}

// Its token is empty, so only the next IDs show that it is out of date.
TEST_F(Payroll, ABackupFromATimeWithoutDirectDepositPaysNoPeriodAgain) {
    const auto enrol = [this] { Enrol("direct-deposit"); };
    const Arguments pay{"pay", "florist"};
    enrol();
    Expect(pay, 0);
    Expect({"feature", "DD", "TERMINATED", "florist"}, 0);
    Copy("florist.company", "backup");
    enrol();
    Expect(pay, 0);

    Copy("backup", "florist.company");
    EXPECT_THAT(Run(pay, nowhere).text, HasSubstr("No new payroll was written."));
    Expect(pay, 1, "had payroll that this company file lacked");
    Expect(pay, 0, "has paid the period that ends on 03/20/2025");
    EXPECT_THAT(Payrolls("florist"), ElementsAre("3/11: 2/21-3/6 x2", "4/8: 3/21-4/3 x2"));
}

TEST_F(Payroll, ABackupPaysWithoutAConnectionOnceItKnowsThatAllServicesHaveEnded) {
    const Arguments pay{"pay", "florist"};
    Enrol("direct-deposit");
    Expect(pay, 0);
    Copy("florist.company", "backup");
    Expect(pay, 0);
    Expect({"feature", "DD", "TERMINATED", "florist"}, 0);
    Copy("backup", "florist.company");
    Expect(pay, 1, "had payroll that this company file lacked");
    const Outcome paid = Run(pay, nowhere);
    EXPECT_EQ(paid.code, 0) << paid.text;
}

// An update lists nothing to a company without a service.
TEST_F(Payroll, ABackupWhoseDirectDepositIsEndedAgainWarnsOfPaidPayrollThatItLacks) {
    const Arguments pay{"pay", "florist"}, endDeposits{"feature", "DD", "TERMINATED", "florist"};
    Enrol("direct-deposit");
    Expect(pay, 0);
    Copy("florist.company", "backup");
    Expect(pay, 0);
    Expect(endDeposits, 0);
    Copy("SharedInfo/SharedInfo.ini", "shared");
    for (const Arguments& step : {pay, {"update", "florist"}}) {
        Copy("backup", "florist.company");
        Copy("shared", "SharedInfo/SharedInfo.ini"); // each step takes the copy for up to date afterwards
        Expect(endDeposits, 0);
        Expect(step, 0, "has sent payroll that no update brings here");
    }
}

// The update that ends its direct deposit brings none of the paychecks, since the backup knows of no tax service.
TEST_F(Payroll, ABackupFromBeforeTheTaxServicePaysNoPeriodAgainOnceAllServicesHaveEnded) {
    const Arguments pay{"pay", "florist"};
    Enrol("direct-deposit");
    Copy("florist.company", "backup");
    Enrol("tax-service");
    UploadYear("florist");
    Expect(pay, 0);
    {
        host::LocalService service(state + "/service");
        constexpr auto ended = host::LocalService::Status::Terminated;
        for (const std::string& company : service.Companies()) service.SetServices(company, ended, ended);
    }
    Copy("backup", "florist.company");
    Expect(pay, 1, "had payroll that this company file lacked");
    Expect(pay, 0, "The payroll service has the payroll of the period that ends on 03/06/2025");
    EXPECT_THAT(Sql("SELECT printf('%x', max(payPeriodBegin)) FROM trans WHERE view = 20", "florist"),
                ElementsAre("7e90307")); // 03/07/2025
}

// The backup knows only that an application was turned down, so it would report nothing but usage data.
TEST_F(Payroll, ABackupFromBeforeAllServicesGetsThemWithTheNextSend) {
    const char* const company = "bookshop";
    const auto setDeposits = [this](host::LocalService::Status status) {
        host::LocalService(state + "/service").SetServices("100200303", status, {});
    };
    Pipe({"enrol", "direct-deposit", company}, "page\n1\n");
    setDeposits(host::LocalService::Status::Terminated);
    Expect({"update", company}, 0);
    Copy("bookshop.company", "backup");
    Enrol("direct-deposit", company);
    Enrol("tax-service", company);
    UploadYear(company);
    Copy("backup", "bookshop.company");
    Expect({"send", company}, 0, "All is sent.");
    Expect({"pay", company}, 0, "All is sent.");
}

TEST_F(Payroll, ABackupRestoredWithDirectDepositAlonePaysNoPeriodAgain) {
    Enrol("direct-deposit");
    const Arguments pay{"pay", "florist"};
    const auto restore = [this](const char* backup) {
        Copy(backup, "florist.company");
        fs::remove_all(state + "/SharedInfo");
    };
    Expect(pay, 0);
    Copy("florist.company", "backup");
    Expect(pay, 0);
    const std::string kept = "3/11: 2/21-3/6 x2";
    EXPECT_THAT(Payrolls("florist"), ElementsAre(kept, "3/25: 3/7-3/20 x2"));

    restore("backup");
    Expect(pay, 1, "restored backup. Paychecks without a direct deposit are not listed");
    Expect(pay, 0, "has paid the period that ends on 03/20/2025");
    EXPECT_THAT(Payrolls("florist"), ElementsAre(kept, "4/8: 3/21-4/3 x2"));

    restore("backup");
    Sql("CREATE TRIGGER disk BEFORE INSERT ON preference WHEN NEW.name LIKE 'UNRECORDED%' "
        "BEGIN SELECT RAISE(ABORT, 'full'); END",
        "florist");
    Expect(pay, 1, "No new payroll was written."); // the service has given the file its new token
    Sql("DROP TRIGGER disk", "florist");
    Expect(pay, 1, "had payroll that this company file lacked");
    Expect(pay, 0, "has paid the period that ends on 04/03/2025");
    EXPECT_THAT(Payrolls("florist"), ElementsAre(kept, "4/22: 4/4-4/17 x2"));

    Copy("florist.company", "backup");
    const Arguments newest = Sql("SELECT max(rec) FROM trans WHERE view = 20 AND payrollServiceID > 0", "florist");
    const auto repeatVoid = [&] {
        Pipe({"void", newest.at(0), "florist"}, "form 32510\ntick 29747\npress OK\nform 30807\npress OK\n");
        Expect({"send", "florist"}, 0, "All is sent.");
    };
    repeatVoid();
    restore("backup");
    Expect(pay, 1, "had payroll that this company file lacked");
    repeatVoid();
}

TEST_F(Payroll, ABackupOfACompanyThatOnlyUploadsRepeatsNoPeriod) {
    const Arguments pay{"pay", "garage"};
    Expect(pay, 0);
    Copy("garage.company", "backup");
    Expect(pay, 0);
    for (const bool onAnotherComputer : {false, true}) {
        Copy("backup", "garage.company");
        if (onAnotherComputer) fs::remove_all(state + "/SharedInfo");
        Expect(pay, 1, "company file lacked, as happens with a restored backup. Check that nobody");
        EXPECT_THAT(Payrolls("garage"), ElementsAre("3/25: 3/7-3/20 x3"));
    }
    Expect(pay, 0, "has the payroll of the period that ends on 04/03/2025");
    EXPECT_THAT(Payrolls("garage"), ElementsAre("3/25: 3/7-3/20 x3", "4/22: 4/4-4/17 x3"));

    Copy("backup", "garage.company");
    fs::remove_all(state + "/SharedInfo");
    Run(pay, nowhere); // writes the same paychecks again
    Expect(pay, 1, "had payroll that this company file lacked");
}

// Since the new enrolment the service knows the employees under other IDs.
TEST_F(Payroll, ABackupFromBeforeTheEndOfTheTaxServicePaysNoPeriodAgain) {
    const auto goOnWithDirectDeposit = [this] {
        Expect({"pay"}, 1, "Your tax service has ended.");
        Pipe({"enrol", "direct-deposit", "bakery"}, "page\n1\n");
    };
    Expect({"send"}, 0);
    Copy("bakery.company", "backup");
    Expect({"pay"}, 0);
    LocalService(state + "/service").SetServices(bakeryId, std::nullopt, LocalService::Status::Terminated);
    goOnWithDirectDeposit();
    Expect({"pay"}, 0, "All is sent.");

    Copy("backup", "bakery.company");
    fs::remove_all(state + "/SharedInfo");
    goOnWithDirectDeposit();
    EXPECT_THAT(Sql("SELECT count(*) FROM trans WHERE view = 20 AND date >> 8 & 255 = 3 AND date & 255 = 25"),
                ElementsAre("6")); // the payroll with taxes is back
    Expect({"pay"}, 1, "Check that nobody would be paid twice, then run this step again.");
    Expect({"pay"}, 0, "has paid the period that ends on 04/03/2025");
}

// With uploads to the cloud, a void that no send has to carry is not marked.
TEST_F(Payroll, AVoidInABackupReachesTheServiceIfThatHasThePaycheck) {
    for (const bool hasCloud : {false, true}) {
        Expect({"reset"}, 0);
        Expect({"status"}, 0);
        Copy("bakery.company", "backup");
        Expect({"send"}, 0);
        const std::int64_t withdrawn = Withdrawn();
        Copy("backup", "bakery.company");
        if (hasCloud) Expect({"account"}, 0);
        const Arguments checks = Sql("SELECT rec FROM trans WHERE view = 20 AND onlineState = 1 AND rec NOT IN "
                                     "(SELECT trans FROM line WHERE ddAccountNumber <> '')");
        Pipe({"void", checks.at(0)}, "form 30807\npress OK\n");
        Expect({"update"}, 0);
        Expect({"send"}, 0, "All is sent.");
        EXPECT_EQ(std::ranges::count(Held().paychecks, true, &host::ServiceHoldings::Entry::voided), 1);
        EXPECT_LT(Withdrawn(), withdrawn);
    }
}

// Without the tax service, an update changes no paycheck of the company.
TEST_F(Payroll, AVoidInABackupStopsADepositThatAnotherCopyHasSent) {
    for (std::int32_t page = 0; page < 2; ++page) Pipe({"enrol", "direct-deposit", "florist"}, "page\n1\n");
    for (const char* const step : {"pay", "account", "send"}) Expect({step, "florist"}, 0);
    {
        LocalService service(state + "/service");
        service.SetClock(DateToDateAndTime(StringToDate(today), 9, 0, 0));
        service.Misbehave("gateway-down", 1, LocalService::Pass::Data);
        EXPECT_EQ(Run({"pay", "florist"}, service.Address()).code, 1);
    }
    Expect({"update", "florist"}, 0); // shows that the service has not got it
    Copy("florist.company", "backup");
    Expect({"send", "florist"}, 0);
    Copy("backup", "florist.company");
    const Arguments deposits = Sql("SELECT max(trans) FROM line WHERE ddAccountNumber <> ''", "florist");
    const Outcome voided = Pipe({"void", deposits.at(0), "florist"}, "form 30807\npress OK\n");
    EXPECT_EQ(voided.code, 0) << voided.text;
    Expect({"update", "florist"}, 0);
    const Outcome sent = Run({"send", "florist"});
    EXPECT_THAT(sent.text, testing::ContainsRegex("Direct Deposit +-1383.40")) << sent.text;
}

TEST_F(Payroll, StopsOnceBeforeItPaysAPeriodAgainWhoseVoidsCameTooLate) {
    VoidThePayrollTooLate();
    Expect({"pay"}, 1, "pays the same period again");
    EXPECT_EQ(Held().paychecks.size(), 6u);
    Expect({"pay"}, 0, "All is sent.");
}

TEST_F(Payroll, ASendOfVoidsThatCameTooLateSaysThatTheNextPayrollPaysThePeriodAgain) {
    VoidThePayrollTooLate();
    Expect({"send"}, 0, "pays the same period again");
    Expect({"page", "deposits"}, 0, "0 paychecks, with direct deposits of 4986.74");
}

TEST_F(Payroll, AVoidAfterTheCompanyHasLeftSaysThatTheServiceStillPays) {
    Expect({"send"}, 0);
    const Arguments paychecks = Sql("SELECT rec FROM trans WHERE view = 20 AND onlineState = 2");
    Expect({"feature", "TFP", "TERMINATED"}, 0);
    EXPECT_THAT(Pipe({"void", paychecks.at(0)}, confirmVoid).text, HasSubstr("pays its deposit"));
}

TEST_F(Payroll, ABackupFromBeforeTheTaxServiceEndedAndBeganAgainCanVoidAPaycheck) {
    Expect({"send"}, 0);
    Copy("bakery.company", "backup");
    LocalService(state + "/service").SetServices(bakeryId, std::nullopt, LocalService::Status::Terminated);
    Expect({"pay"}, 1, "Your tax service has ended.");
    Pipe({"enrol", "direct-deposit", "bakery"}, "page\n1\n");
    Expect({"pay"}, 0, "All is sent.");
    LocalService(state + "/service").SetServices(bakeryId, std::nullopt, LocalService::Status::Active);
    Expect({"update"}, 0);
    Expect({"pay"}, 0, "All is sent.");

    Copy("backup", "bakery.company");
    VoidADeposit();
    Expect({"pay"}, 1, "had payroll that this company file lacked");
    Expect({"pay"}, 0, "All is sent.");
    EXPECT_THAT(Sql("SELECT name FROM pay_item WHERE name LIKE 'Salary 2'"), testing::IsEmpty());
}

// An update then only reports payroll, as with direct deposit alone.
TEST_F(Payroll, ABackupRestoredWhileTheTaxServiceIsNotActiveYetPaysNoPeriodAgain) {
    Expect({"send"}, 0);
    Copy("bakery.company", "backup");
    Expect({"pay"}, 0);
    Copy("backup", "bakery.company");
    Expect({"feature", "TFP", "VERIFIED"}, 0);
    Expect({"pay"}, 1, "had payroll that this company file lacked");
    Expect({"feature", "TFP", "ACTIVE"}, 0);
    today = "2025-03-05"; // records of two copies that are made in the same second have the same unique ID
    Expect({"pay"}, 0, "has paid the period that ends on 03/20/2025");
}

TEST_F(Payroll, AnUpdateBeforeTheFirstPaycheckIsNotTakenForARestoredBackup) {
    Expect({"update", "garage"}, 0);
    Expect({"pay", "garage"}, 0, "All is sent.");
}

TEST_F(Payroll, NoExampleAccountIsLeftForAStrangerToCreate) {
    EXPECT_THAT(LocalService(state + "/service").Companies(), ElementsAre(bakeryId, garageId, "100200303"));
}

TEST_F(Payroll, ALostPinIsReplacedAndADamagedAccountIsReported) {
    fs::remove(state + "/pin");
    Expect({"send", "garage"}, 0);
    Expect({"send"}, 0, "All is sent.");
    std::ofstream(state + "/service/" + bakeryId + ".account") << "no database";
    Expect({"pay"}, 1, "cannot read or write the company's account");
    EXPECT_THAT(Payrolls(), ElementsAre(first));
}

// People and jobs repeat a step until it succeeds.
TEST_F(Payroll, AFailedStepThatIsRepeatedPaysNoFurtherPeriod) {
    Expect({"send"}, 0);
    const std::string late = "box 0\nbox 0\nform 11471\npress Cancel\n"; // but this payroll is in time
    for (std::int32_t i = 0; i < 3; ++i) EXPECT_THAT(Pipe({"pay"}, late).text, HasSubstr("was left over"));
    Expect({"pay"}, 0, "The payroll until 03/20/2025 is already written, so this step writes no new one.");
    {
        LocalService service(state + "/service");
        service.SetClock(DateToDateAndTime(StringToDate(today), 9, 0, 0));
        service.Misbehave("cut", 2, LocalService::Pass::Data);
        for (std::int32_t i = 0; i < 2; ++i) EXPECT_EQ(Run({"pay"}, service.Address()).code, 1);
    }
    today = "2025-03-09";
    Expect({"pay"}, 0);
    EXPECT_THAT(Payrolls(), ElementsAre(first, "3/25: 3/7-3/20 x6", "4/8: 3/21-4/3 x6"));
    EXPECT_EQ(Held().paychecks.size(), 18u);
}

// After an error the user would think that the payroll was not sent.
TEST_F(Payroll, IsDoneEvenIfTheServicesDataCannotBeShown) {
    Expect({"send"}, 0);
    sqlite3* account = nullptr;
    sqlite3_open((state + "/service/" + bakeryId + ".account").c_str(), &account);
    EXPECT_EQ(sqlite3_exec(account, "UPDATE record SET text = 'damaged' WHERE kind = 2", nullptr, nullptr, nullptr),
              SQLITE_OK);
    sqlite3_close(account);
    const Outcome paid = Run({"pay"});
    EXPECT_EQ(paid.code, 0) << paid.text;
    EXPECT_THAT(paid.text, HasSubstr("What the payroll service holds cannot be shown."));
    EXPECT_THAT(paid.text, HasSubstr("All is sent."));
    EXPECT_EQ(Run({"pay-vendors"}).code, 0);
}

TEST_F(Payroll, TheLatePayrollOfARestoredBackupIsNotRecreatedIfTheServiceHasPaidIt) {
    Copy("bakery.company", "unsent");
    Expect({"send"}, 0);
    const std::int64_t withdrawn = Withdrawn();
    Copy("unsent", "bakery.company");
    today = "2025-03-21";
    Expect({"send"}, 0, "All is sent.");
    EXPECT_THAT(Payrolls(), ElementsAre(first));
    EXPECT_EQ(Withdrawn(), withdrawn);
}

TEST_F(Payroll, TheServiceKeepsItsOwnStatuses) {
    EndDepositsAtTheService();
    Expect({"update"}, 0);
    EXPECT_THAT(Run({"status"}).text, ContainsRegex("DD +TERMINATED"));
}

TEST_F(ProgramTest, TheFirstPayDateIsABusinessDay) {
    today = "2025-06-27"; // a week later is Independence Day, then a weekend
    EXPECT_THAT(Run({"show"}).text, HasSubstr("Payroll of 07/07/2025\n"));
    today = "2025-02-30";
    EXPECT_EQ(Run({"show"}).code, 2);
}

} // namespace
