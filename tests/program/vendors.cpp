// The step "pay-vendors".
#include "tests/program/program.h"

#include "app/host/localservice.h"
#include "host/hostbase/clocktime.h"
#include "host/hostbase/dates.h"

#include <gmock/gmock.h>

namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

class Vendors : public TerminalTest {
public:
    std::string Step(const Arguments& step, std::int32_t code = 0, const std::string& lines = "") const {
        const Outcome outcome = Pipe(step, lines);
        EXPECT_EQ(outcome.code, code) << outcome.text;
        EXPECT_EQ(outcome.Has("All is sent."), code == 0 && step.front() != "void") << outcome.text;
        return outcome.text;
    }
    std::int64_t PaidCents() const { return host::LocalService(state + "/service").VendorPayments("100200301").Paid(); }
    Arguments Waiting() const {
        return Sql("SELECT rec FROM trans WHERE vendorDirectDeposit AND directDepositStatus = 0 ORDER BY rec");
    }
};

TEST_F(Vendors, ArePaidWithOrWithoutPayrollAndAVoidLowersTheFee) {
    EXPECT_THAT(Step({"pay-vendors", "garage"}, 1), HasSubstr("Try the bakery"));
    const std::string first = Step({"pay-vendors"});
    for (const char* const part : {"Payroll Confirmation Report", "Vendor Payment Confirmation Report",
                                   "Flour & Grain Supply", "1156.28", "1,152.50 in all, for fees of 3.78"})
        EXPECT_THAT(first, HasSubstr(part));
    const std::string alone = Step({"pay-vendors"});
    EXPECT_THAT(alone, testing::ContainsRegex("2 Direct Deposit vendor payments for 1,152.50.*fees of 7.56"));
    EXPECT_THAT(alone, Not(HasSubstr("Payroll Confirmation Report")));
    for (const std::string& text : {first, alone}) {
        constexpr std::string_view summary = "Vendor Payment Run Summary";
        EXPECT_EQ(text.find(summary), text.rfind(summary)) << "it is printed once";
    }

    const std::string number = Sql("SELECT rec FROM trans WHERE vendorDirectDeposit ORDER BY rec").at(0);
    EXPECT_THAT(Run({"paychecks"}).text, HasSubstr(" " + number + "  03/11/2025  Flour & Grain Supply"));
    EXPECT_THAT(Step({"delete", number}, 1), HasSubstr("cannot be deleted"));
    Step({"void", number});
    const std::string last = Step({"send"});
    EXPECT_THAT(last, HasSubstr("1,462.50 in all, for fees of 5.67"));
    EXPECT_THAT(last, testing::ContainsRegex("Halvern Payroll Service +1.89 +fee"));
    for (const char* const log : {"/payroll.log", "/tracking.log", "/service/service.log"}) {
        std::string text;
        std::getline(std::ifstream(state + log), text, '\0');
        for (const std::string& secret : {Pin(), std::string("7700112233"), std::string("011000015")})
            EXPECT_EQ(text.find(secret), text.npos) << log;
    }
}

TEST_F(Vendors, LatePaymentsNeedATypedYesAndAreNotWrittenTwice) {
    EXPECT_THAT(Step({"pay-vendors", today}, 1), HasSubstr("These vendor payments still wait"));
    EXPECT_THAT(Step({"pay-vendors"}, 1, "form 32511\ntype 32502 no\npress OK\nbox 0\n"),
                testing::ContainsRegex("no new ones.*vendors 0.00 in all"));
    EXPECT_THAT(
        Step({"send"}, 0, "form 32511\ntype 32502 yes\npress OK\nbox 0\nbox 0\n"), HasSubstr("1,152.50 in all"));
}

TEST_F(Vendors, AreNotSentWhenTheUserLeavesTheQuestionAboutALatePayroll) {
    Run({"show"});
    today = "2025-03-10";                            // the payroll of the next day waits
    for (const char* const key : {"\x03", "\x04"}) { // Ctrl-C, and the end of the input
        Start({"pay-vendors", "2025-03-20"});
        ASSERT_TRUE(Shows("To send nothing, press Ctrl-C"));
        EXPECT_THAT(shown, Not(HasSubstr("%The payroll"))) << "a progress line is left";
        ASSERT_TRUE(Shows("form 11471> "));
        Type(key);
        EXPECT_EQ(End(), 1) << shown;
        EXPECT_EQ(Waiting().size(), 2u) << shown;
    }
}

// The service's changes name an account that has been renamed since the backup was made.
TEST_F(Vendors, AreNotSentWhenTheUserLeavesAQuestionOfTheExchange) {
    Run({"show"});
    const std::string file = state + "/bakery.company";
    std::filesystem::copy_file(file, file + ".backup");
    Step({"send"});
    std::filesystem::rename(file + ".backup", file);
    std::filesystem::remove_all(state + "/SharedInfo");
    Sql("UPDATE account SET name = 'Taxes Owed' WHERE name = 'Payroll Liabilities'");
    Start({"pay-vendors"});
    ASSERT_TRUE(Shows("form 32100> ")) << shown;
    Type("\x03");
    EXPECT_EQ(End(), 1) << shown;
    EXPECT_EQ(Waiting().size(), 2u) << shown;
}

TEST_F(Vendors, AreNotSentWhenTheUserLeavesTheQuestionAboutTheClock) {
    Run({"update"}); // signs on for the first time
    host::LocalService service(state + "/service");
    service.SetClock(DateToDateAndTime({3, 5, 2025}, 12, 0, 0)); // a day ahead
    for (const char* const key : {"\x03", "\x04"}) {
        Start({"pay-vendors"}, service.Address());
        ASSERT_TRUE(Shows("(Enter = 2) ")) << shown;
        Type(key);
        EXPECT_EQ(End(), 1) << shown;
        EXPECT_EQ(Waiting().size(), 2u) << shown;
    }
}

TEST_F(Vendors, NoPayrollIsSentWhenTheUserLeavesTheQuestionAboutLatePayments) {
    for (const char* const key : {"\x03", "\x04"}) {
        Start({"pay-vendors", today}); // the payroll that waits is in time
        ASSERT_TRUE(Shows("form 32511> ")) << shown;
        Type(key);
        EXPECT_EQ(End(), 1) << shown;
        EXPECT_THAT(shown, HasSubstr("The send was cancelled"));
        EXPECT_THAT(shown, Not(HasSubstr("Confirmation Report")));
    }
}

TEST_F(Vendors, ArePaidOnceIfTheStepIsRepeatedAfterAnotherUserHasSentThePayments) {
    Step({"send"});
    Start({"checkup"});
    ASSERT_TRUE(Shows("pane 20002> ")) << shown;
    EXPECT_THAT(Step({"pay-vendors"}, 1), HasSubstr("Try again when they are done."));
    Type("cancel\n");
    EXPECT_EQ(End(), 0) << shown;
    Run({"send"});
    EXPECT_EQ(Run({"pay-vendors"}).code, 0);
    EXPECT_EQ(PaidCents(), 115250);
}

TEST_F(Vendors, ArePaidOnceIfTheStepIsRepeatedWhileAWindowIsOpen) {
    Start({"pay-vendors", today});
    ASSERT_TRUE(Shows("form 32511> ")) << shown;
    SecondTerminal other(state);
    other.Start({"pay-vendors"});
    ASSERT_TRUE(other.Shows("waits for its end")) << other.shown;
    Type("type 32502 yes\npress OK\n");
    EXPECT_EQ(End(), 0) << shown;
    EXPECT_EQ(other.End(), 0);
    EXPECT_THAT(other.shown, HasSubstr("Vendor payments are already written, so this step writes no new ones."));
    EXPECT_EQ(PaidCents(), 115250);
}

TEST_F(Vendors, ArePaidOnceIfTheStepIsRepeatedBecauseThePayrollWasNotSent) {
    Run({"show"});
    today = "2025-05-06"; // the payroll can only be paid in the next quarter
    Start({"pay-vendors"});
    ASSERT_TRUE(Shows("form 32512> ")) << shown;
    Type("press OK\n");
    ASSERT_TRUE(Shows("(Enter = 2) ")) << shown;
    Type("\x03");
    EXPECT_EQ(End(), 1) << shown;
    Run({"pay-vendors"});
    EXPECT_EQ(PaidCents(), 115250);
}

TEST_F(Vendors, ArePaidOnceIfTheStepIsRepeatedBecauseItsScriptFailed) {
    struct Case {
        const char* day;
        const char* lines;
    };
    constexpr Case cases[] = {{"2025-03-04", "box 0\nleft over\n"},
                              {"2025-03-10", "box 0\nform 11471\npress Cancel\n"}}; // the payroll is late
    for (const Case& one : cases) {
        Run({"reset"});
        today = cases[0].day;
        Run({"show"});
        today = one.day;
        const Outcome failed = Pipe({"pay-vendors", "2025-03-20"}, one.lines);
        EXPECT_EQ(failed.code, 1) << failed.text;
        Run({"pay-vendors"});
        EXPECT_EQ(PaidCents(), 115250);
    }
}

TEST_F(Vendors, ArePaidOnceIfEarlierPaymentsAreVoidedBeforeTheStepIsRepeated) {
    Step({"pay-vendors"});
    const Arguments earlier = Sql("SELECT rec FROM trans WHERE vendorDirectDeposit AND directDepositStatus = 1");
    ASSERT_EQ(earlier.size(), 2u);
    EXPECT_EQ(Pipe({"pay-vendors"}, "left over\n").code, 1);
    for (const std::string& number : earlier) Step({"void", number});
    Run({"pay-vendors"});
    EXPECT_EQ(PaidCents(), 115250);
}

TEST_F(Vendors, OnlyThoseThatTheServiceMayHaveAreNotToBePaidInAnotherWay) {
    const std::string mayHave = "Do not pay them in another way", mayPay = "which may pay it until then";
    EXPECT_THAT(Step({"pay-vendors", today}, 1), // the question about the late date is declined
                AllOf(HasSubstr("Before you pay one in another way, void it"), Not(HasSubstr(mayHave))));
    for (const std::string& number : Waiting()) EXPECT_THAT(Step({"void", number}), Not(HasSubstr(mayPay)));
    Step({"send"});
    {
        host::LocalService service(state + "/service");
        service.SetClock(DateToDateAndTime(StringToDate(today), 9, 0, 0));
        service.Misbehave("cut", 1, host::LocalService::Pass::Vendors);
        EXPECT_THAT(Run({"pay-vendors"}, service.Address()).text, HasSubstr(mayHave));
    }
    EXPECT_THAT(Step({"void", Waiting().at(0)}), HasSubstr(mayPay));
}

TEST_F(Vendors, OnePaymentThatIsTooOldOrHasNoBankAccountHoldsBackPayments) {
    EXPECT_THAT(Step({"pay-vendors", "2025-02-20"}, 1), HasSubstr("vendors 0.00 in all"));
    const Arguments waiting = Waiting();
    ASSERT_EQ(waiting.size(), 2u);
    Step({"void", waiting[0]});
    Sql("UPDATE trans SET bankAccountId = 0, date = (SELECT max(date) FROM trans) WHERE rec = " + waiting[1]);
    const std::string held = Step({"send"}, 1);
    EXPECT_THAT(held, HasSubstr("Check that each vendor has a bank account"));
    EXPECT_THAT(held, Not(HasSubstr("void, waits to be sent")));
    Step({"void", waiting[1]});
    EXPECT_THAT(Step({"send"}), HasSubstr("vendors 0.00 in all"));
}

TEST_F(Vendors, AVoidAfterThePayDateNeedsATypedYes) {
    Step({"pay-vendors"});
    const std::string number = Sql("SELECT rec FROM trans WHERE vendorDirectDeposit ORDER BY rec").at(0);
    Sql("UPDATE trans SET date = (SELECT min(date) FROM trans) WHERE rec = " + number);
    EXPECT_THAT(Step({"void", number}, 1), HasSubstr("the vendor may keep the money"));
    EXPECT_THAT(Step({"void", number}, 0, "box 0\nyes\n"), HasSubstr("was voided"));
}

TEST_F(Vendors, VoidsThatCannotBeSentNeedNoVoidingAgain) {
    Step({"pay-vendors", today}, 1);
    EXPECT_THAT(Run({"status"}).text, testing::ContainsRegex("vendor payments +2"));
    Run({"feature", "DD4V", "TERMINATED"});
    EXPECT_THAT(Step({"send"}, 1), HasSubstr("void those that it has not"));
    for (const std::string& number : Waiting())
        EXPECT_THAT(Step({"void", number}), HasSubstr("is not told while direct deposit for vendors is not active"));
    const std::string paid = Run({"pay"}).text;
    EXPECT_THAT(paid, HasSubstr("whether it has paid them.\n"));
    EXPECT_THAT(paid, testing::EndsWith("\nEverything else is sent.\n"));
}

TEST_F(Vendors, OnlyAVoidHelpsThoseThatTheServiceNoLongerPays) {
    Step({"send"});
    host::LocalService(state + "/service").SetVendorDeposits("100200301", host::LocalService::Status::Terminated);
    EXPECT_THAT(Step({"pay-vendors"}, 1), HasSubstr("void those that it has not: ./run void NUMBER"));
    for (const std::string& number : Waiting()) Step({"void", number});
    Step({"send"});
}

TEST_F(Vendors, ArePaidAgainAfterTheAdviceIfDirectDepositHasEnded) {
    Step({"pay-vendors", today}, 1);
    Run({"feature", "DD", "TERMINATED"});
    for (const char* const step : {"pay-vendors", "send"})
        EXPECT_THAT(Run({step}).text, HasSubstr("./run enrol direct-deposit bakery"));
    Pipe({"enrol", "direct-deposit"}, "page\n1\n");
    Step({"send"}, 0, "form 32511\ntype 32502 yes\npress OK\nbox 0\nbox 0\n");
}

TEST_F(Vendors, ArePaidAfterTheAdviceIfOnlyTheBankAccountForDepositsIsVerified) {
    Step({"pay-vendors", today}, 1);
    Run({"feature", "DD", "VERIFIED"});
    EXPECT_THAT(Run({"send"}).text, HasSubstr("./run enrol direct-deposit bakery"));
    Run({"feature", "DD4V", "TERMINATED"});
    EXPECT_THAT(Pipe({"enrol", "vendors"}, "page\n1\n").text, HasSubstr("./run enrol direct-deposit bakery"));
    for (const char* const service : {"direct-deposit", "vendors"})
        EXPECT_THAT(Pipe({"enrol", service}, "page\n1\n").text, HasSubstr("is now ACTIVE"));
    Step({"send"}, 0, "form 32511\ntype 32502 yes\npress OK\nbox 0\nbox 0\n");
}

TEST_F(Vendors, AreSentAlongWithTheNextPayroll) {
    Step({"pay-vendors", "2025-04-15"});
    Sql("UPDATE trans SET directDepositStatus = 0 WHERE directDepositStatus = 1"); // as after a lost response
    EXPECT_THAT(Step({"pay"}), HasSubstr("1,152.50 in all, for fees of 3.78"));
    EXPECT_TRUE(Waiting().empty());
}

TEST_F(Vendors, ARestoredBackupIsToldWhatItLacksBeforeAnythingIsPaid) {
    Step({"pay-vendors"});
    const std::string file = state + "/bakery.company", backup = state + "/backup";
    std::filesystem::copy_file(file, backup);
    const std::string number = Sql("SELECT rec FROM trans WHERE vendorDirectDeposit ORDER BY rec").at(0);
    Step({"void", number});
    Step({"pay-vendors"});
    std::filesystem::copy_file(backup, file, std::filesystem::copy_options::overwrite_existing);

    EXPECT_EQ(RunWithLostOutput("pay-vendors"), 1); // whoever has not seen the warning gets it again
    EXPECT_THAT(Step({"pay-vendors"}, 1),
                testing::ContainsRegex("No payments were written.*03/11/2025.* 310.00.*not paid.* " + number +
                                       " .*do not run this step again"));
    Step({"void", number});
    const std::string next = Step({"pay-vendors"});
    EXPECT_THAT(next, HasSubstr("2,615.00 in all"));
    EXPECT_THAT(next, Not(HasSubstr("not paid")));
}

} // namespace
