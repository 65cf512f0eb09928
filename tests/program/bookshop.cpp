// The bookshop uploads its payroll in the background, as the signed-in user.
#include "app/host/localservice.h"
#include "app/host/wholefile.h"
#include "tests/program/program.h"

#include <gmock/gmock.h>

namespace {

namespace fs = std::filesystem;
using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

class Bookshop : public ProgramTest {
public:
    std::string Step(const Arguments& arguments) {
        const Outcome outcome = Run(arguments);
        EXPECT_EQ(outcome.code, 0) << outcome.text;
        return outcome.text;
    }
    std::size_t PaychecksAtTheService() {
        return host::LocalService(state + "/service").Holdings("100200303").paychecks.size();
    }
    void EnrolInDirectDeposit() {
        for (std::int32_t page = 0; page < 2; ++page)
            ASSERT_EQ(Pipe({"enrol", "direct-deposit", "bookshop"}, "page\n1\n").code, 0);
    }
    // Makes the two newest paychecks deposits that wait to be sent.
    void LetDepositsWait() {
        const std::string newest = "trans IN (SELECT rec FROM trans WHERE view = 20 ORDER BY date DESC, rec LIMIT 2)";
        Sql("UPDATE line SET payItem = (SELECT rec FROM pay_item WHERE name = 'Direct Deposit'), ddAccountNumber = "
            "'401', ddRoutingNumber = '021000021' WHERE position = 3 AND " +
                newest,
            "bookshop");
        Sql("UPDATE trans SET onlineState = 1, onService = 1, payrollServiceID = 30000 + rec WHERE " + deposits,
            "bookshop");
    }
    static inline const std::string deposits = "rec IN (SELECT trans FROM line WHERE ddAccountNumber = '401')";
    std::string Tracking() { return host::ReadFile(state + "/tracking.log"); }
};

} // namespace

TEST_F(Bookshop, TheCommandUploadsTheHistoryAndANewPayrollFollows) {
    EXPECT_THAT(Step({"send", "bookshop"}), HasSubstr("./run send bookshop uploads the next batch."));
    for (std::int32_t runsLeft = 12; Tracking().find("NonDDState=HISTORICAL") == std::string::npos; --runsLeft) {
        ASSERT_GT(runsLeft, 0);
        Step({"command", "vxw:process_payroll_nondd_data", "bookshop"});
    }
    const std::size_t history = PaychecksAtTheService();
    EXPECT_GT(history, 100u);
    EXPECT_THAT(Step({"pay", "bookshop"}), HasSubstr("All is sent."));
    EXPECT_EQ(PaychecksAtTheService(), history + 4);
    EXPECT_THAT(Tracking(), HasSubstr("POST_PAYCHECK_CREATION"));
    EXPECT_THAT(Step({"update", "bookshop"}), HasSubstr("is up to date"));

    // The service also learns of the void of a paycheck from before the usage reporting began.
    const std::string list = Step({"paychecks", "bookshop"});
    const std::size_t oldestSent = list.rfind('\n', list.find("  sent\n"));
    const std::string number = std::to_string(std::stoi(list.substr(oldestSent)));
    EXPECT_THAT(Step({"void", number, "bookshop"}), HasSubstr("./run send bookshop tells the payroll service"));
    EXPECT_THAT(Step({"send", "bookshop"}), HasSubstr("All is sent."));
    Sql("UPDATE trans SET onlineState = 1 WHERE rec = " + number, "bookshop"); // as if that void still waited
    today = "2026-01-05";
    EXPECT_THAT(Step({"send", "bookshop"}),
                AllOf(HasSubstr("too old for the payroll service"), HasSubstr("Everything else is sent.")));

    const fs::path secret = state + "/authorization";
    EXPECT_EQ(fs::status(secret).permissions(), fs::perms::owner_read | fs::perms::owner_write);
    const std::string header = host::ReadFile(secret);
    const std::string token = header.substr(header.rfind(' ') + 1, 20);
    EXPECT_THAT(Tracking() + host::ReadFile(state + "/payroll.log") + host::ReadFile(state + "/service/service.log"),
                Not(HasSubstr(token)));
}

// Paystubs online end the background upload.
TEST_F(Bookshop, ReportsItsUsageWhenItUploadsNothingElse) {
    Step({"feature", "SRK2", "ACTIVE", "bookshop"});
    EXPECT_THAT(Step({"pay", "bookshop"}), HasSubstr("reported to the payroll service as usage data"));
    EXPECT_GE(PaychecksAtTheService(), 4u);
}

TEST_F(Bookshop, IsToldThatAnOpenCheckupHoldsUpTheUpload) {
    SecondTerminal other(state);
    other.Start({"checkup", "bookshop"});
    ASSERT_TRUE(other.Shows("pane 20002> ")) << other.shown;
    const Outcome outcome = Run({"send", "bookshop"});
    EXPECT_EQ(outcome.code, 1);
    EXPECT_THAT(outcome.text, HasSubstr("Another user is sending or changing"));
    EXPECT_FALSE(Run({"update", "bookshop"}, "https://localhost:1/payrollwebexchange.dll").Has("Another user"));
    other.Type("cancel\n");
    EXPECT_EQ(other.End(), 0);
}

TEST_F(Bookshop, AFailedExchangeIsReportedAndLeadsToNoSecondPayroll) {
    const std::string nobody = "https://localhost:1/payrollwebexchange.dll";
    for (const char* const written : {"Payroll of 03/25/2025\n", "The payroll until 03/20/2025 is already written"}) {
        const Outcome paid = Run({"pay", "bookshop"}, nobody);
        EXPECT_EQ(paid.code, 1);
        EXPECT_THAT(paid.text, HasSubstr(written));
    }
    const Outcome updated = Run({"update", "bookshop"}, nobody);
    EXPECT_EQ(updated.code, 1);
    EXPECT_THAT(updated.text, HasSubstr("The update failed."));

    std::ofstream(state + "/authorization") << "damaged\n";
    EXPECT_THAT(Run({"send", "bookshop"}).text, HasSubstr("Delete that file"));
    fs::remove(state + "/authorization");
    Step({"send", "bookshop"});
}

TEST_F(Bookshop, ABatchThatCannotBeMarkedIsAFailure) {
    for (std::int32_t batch = 0; batch < 3; ++batch) Step({"send", "bookshop"});
    const std::size_t before = PaychecksAtTheService();
    for (const std::string write : {"INSERT", "UPDATE"}) {
        Sql("CREATE TRIGGER no_" + write + " BEFORE " + write + " ON preference BEGIN SELECT raise(ABORT, 'full'); END",
            "bookshop");
    }
    EXPECT_EQ(Run({"send", "bookshop"}).code, 1);
    EXPECT_EQ(Run({"command", "process_payroll_nondd_data", "bookshop"}).code, 1);
    EXPECT_EQ(PaychecksAtTheService(), before);
}

TEST_F(Bookshop, AfterEnrollingItsChecksAreStillReported) {
    Step({"send", "bookshop"});
    const std::size_t before = PaychecksAtTheService();
    EnrolInDirectDeposit();
    EXPECT_THAT(Step({"pay", "bookshop"}), HasSubstr("All is sent."));
    EXPECT_EQ(PaychecksAtTheService(), before + 4);
    EXPECT_THAT(Step({"paychecks", "bookshop"}), Not(HasSubstr("waits")));
}

TEST_F(Bookshop, AnUpdateTellsItThatDirectDepositHasBegun) {
    Step({"show", "bookshop"});
    host::LocalService(state + "/service").SetServices("100200303", host::LocalService::Status::Active, {});
    Step({"update", "bookshop"});
    EXPECT_THAT(Step({"status", "bookshop"}), testing::ContainsRegex("DD +ACTIVE"));
}

TEST_F(Bookshop, ASendDoesNotClaimThatAllIsSentWhileHistoryIsLeft) {
    Step({"send", "bookshop"});
    EnrolInDirectDeposit();
    Step({"account", "bookshop"});
    EXPECT_THAT(Step({"send", "bookshop"}), HasSubstr("Earlier paychecks are uploaded in batches"));
    const std::size_t first = PaychecksAtTheService();
    Step({"send", "bookshop"});
    EXPECT_GT(PaychecksAtTheService(), first);
    EXPECT_THAT(Step({"send", "bookshop"}), HasSubstr("There is nothing left to send."));
    EXPECT_THAT(Step({"pay", "bookshop"}), HasSubstr("All is sent."));
}

TEST_F(Bookshop, HistoryThatWaitsAtTheEnrolmentIsNoLatePayroll) {
    for (std::int32_t batch = 0; batch < 3; ++batch) Step({"send", "bookshop"});
    EXPECT_EQ(Run({"send", "bookshop"}, "https://localhost:1/payrollwebexchange.dll").code, 1);
    ASSERT_THAT(Step({"paychecks", "bookshop"}), HasSubstr("waits to be sent"));
    const std::string dates = "SELECT rec || ' ' || date FROM trans WHERE view = 20 ORDER BY rec";
    const Arguments before = Sql(dates, "bookshop");

    EnrolInDirectDeposit();
    EXPECT_THAT(Step({"send", "bookshop"}), Not(HasSubstr("recreated")));
    EXPECT_EQ(Sql(dates, "bookshop"), before);
}

// Usage data and the background upload take no deposits.
TEST_F(Bookshop, DepositsThatWaitForDirectDepositAreNamed) {
    EnrolInDirectDeposit();
    LetDepositsWait();
    const auto namesThem = HasSubstr("These direct deposits wait until direct deposit is active again");
    EXPECT_THAT(Step({"feature", "DD", "TERMINATED", "bookshop"}), namesThem);
    for (const char* const paystubsOnline : {"NO", "ACTIVE"}) { // they end the background upload
        Step({"feature", "SRK2", paystubsOnline, "bookshop"});
        std::string sent = "uploads the next batch";
        for (std::int32_t runsLeft = 12; runsLeft > 0 && sent.find("uploads the next batch") != sent.npos; --runsLeft)
            sent = Step({"send", "bookshop"});
        EXPECT_THAT(sent, AllOf(namesThem, Not(HasSubstr("nothing left")), Not(HasSubstr("All is sent"))));
    }
}

TEST_F(Bookshop, ADepositThatNobodyCanAskAboutLeadsToNoFurtherPayrollEither) {
    EnrolInDirectDeposit();
    LetDepositsWait();
    Sql("UPDATE trans SET payrollEverSent = 2 WHERE " + deposits, "bookshop"); // the response was lost
    Step({"feature", "DD", "TERMINATED", "bookshop"});
    const char* const payDates = "SELECT DISTINCT date FROM trans WHERE view = 20";
    const std::size_t before = Sql(payDates, "bookshop").size();
    for (std::int32_t i = 0; i < 2; ++i)
        EXPECT_EQ(Run({"pay", "bookshop"}, "https://localhost:1/payrollwebexchange.dll").code, 1);
    EXPECT_EQ(Sql(payDates, "bookshop").size(), before + 1);
}
