// The step "sign-up", with piped answers. The earlier quarters are entered as the step "totals" prints them.
#include "app/host/localservice.h"
#include "host/hostbase/clocktime.h"
#include "host/hostbase/dates.h"
#include "tests/program/program.h"
#include "tests/program/signupscript.h"

namespace {

class SignUpStep : public ProgramTest, public SignUpScript {
public:
    std::string Quarter(std::int32_t quarter) const {
        return QuarterFrom(Run({"totals", "2025", std::to_string(quarter), "cafe"}).text);
    }

    Outcome SignUp(const std::string& entries, const std::string& results, const std::string& listAnswer = "") const {
        return Pipe({"sign-up", "cafe"}, Whole(entries, results, listAnswer));
    }

    Outcome SignUpForNextYear() const {
        return Pipe({"sign-up", "cafe"}, Application() + On(19921, "choose 185\n") + Next({20023, 19946}) +
                                             Employees() + Next({19922}) + Upload());
    }

    void ExpectActiveAndPaying(const Outcome& signedUp) const {
        ASSERT_EQ(signedUp.code, 0) << signedUp.text;
        EXPECT_TRUE(signedUp.Has("The tax service is active."));
        EXPECT_TRUE(signedUp.Has("The company file is backed up as " + state));
        const std::string withdrawals = "SELECT count(*) FROM trans WHERE view = 21 AND onService";
        EXPECT_EQ(Sql(withdrawals, "cafe"), Arguments{"0"});
        const Outcome paid = Run({"pay", "cafe"});
        EXPECT_EQ(paid.code, 0) << paid.text;
        EXPECT_EQ(Sql(withdrawals, "cafe"), Arguments{"1"}) << paid.text;
        EXPECT_EQ(Sql("SELECT count(*) FROM trans WHERE onlineState = 1", "cafe"), Arguments{"0"});
    }
};

TEST_F(SignUpStep, BeforeTheFirstPaycheckOfTheYear) {
    today = "2025-01-02";
    ExpectActiveAndPaying(SignUp("", "", "box 10175/0\nno\n"));
}

TEST_F(SignUpStep, InTheSecondQuarter) {
    today = "2025-05-20";
    ExpectActiveAndPaying(SignUp(Quarter(1), TaxesDue(5)));
    const Outcome again = Run({"sign-up", "cafe"});
    EXPECT_EQ(again.code, 1);
    EXPECT_TRUE(again.Has("already has the tax service")) << again.text;
}

TEST_F(SignUpStep, InLateDecember) {
    today = "2025-12-29";
    ExpectActiveAndPaying(SignUp(Quarter(1) + Quarter(2) + Quarter(3), TaxesDue(4)));
}

TEST_F(SignUpStep, InLateDecemberForNextYear) {
    today = "2025-12-29";
    ExpectActiveAndPaying(SignUpForNextYear());
}

TEST_F(SignUpStep, WithAStartNextYearTheCompanyPaysTheTaxesUntilThen) {
    const std::string whoPays =
        "pays the taxes of paychecks from 01/01/2027 on, and the company itself those of earlier ones and of "
        "all in the upload that made the tax service active";
    const std::string advice = "./run pay cafe";
    today = "2026-10-05";
    const Outcome signedUp = SignUpForNextYear();
    EXPECT_TRUE(signedUp.Has("The tax service is active. The payroll service " + whoPays)) << signedUp.text;
    EXPECT_FALSE(signedUp.Has(advice)) << signedUp.text;
    for (const char* const step : {"pay", "send", "status"}) {
        const Outcome before = Run({step, "cafe"});
        EXPECT_EQ(before.code, 0) << before.text;
        EXPECT_TRUE(before.Has(whoPays)) << before.text;
        EXPECT_FALSE(before.Has(advice)) << before.text;
    }
    today = "2027-01-04";
    for (const char* const step : {"pay", "status"}) {
        const Outcome after = Run({step, "cafe"});
        EXPECT_EQ(after.code, 0) << after.text;
        EXPECT_EQ(after.Has("All is sent."), step == std::string("pay")) << after.text;
        EXPECT_EQ(after.Has(whoPays), step == std::string("status")) << after.text;
    }
    today = "2028-01-04"; // when the last forms of 2027 are due
    const Outcome nextYear = Run({"status", "cafe"});
    EXPECT_TRUE(nextYear.Has(whoPays)) << nextYear.text;
}

TEST_F(SignUpStep, APayrollThatIsStillToBePaidFollowsTheUpload) {
    today = "2025-12-29";
    const Outcome stopped = Pipe(
        {"sign-up", "cafe"},
        Application() + On(19921, "choose 185\n") + Next({20023, 19946}) + Employees() + Next({19922, 19905, 19956}) +
            On(19991, "choose 183\n") + "pane 19993\ncancel\n" + "box 10175/238\nbox 10175/236\nno\n");
    EXPECT_TRUE(stopped.Has("answer Yes all the same: ./run pay cafe")) << stopped.text;
}

TEST_F(SignUpStep, WithAStartNextQuarterEachPayrollUntilThenNamesWhoPaysItsTaxes) {
    today = "2025-05-20";
    std::string script = Whole(Quarter(1), TaxesDue(5));
    const std::string startNow = Next({19921, 19926});
    script.replace(script.find(startNow), startNow.size(), On(19921, "choose 185\n") + Next({19933}));
    const Outcome signedUp = Pipe({"sign-up", "cafe"}, script);
    ASSERT_EQ(signedUp.code, 0) << signedUp.text;
    const Outcome paid = Run({"pay", "cafe"});
    EXPECT_TRUE(paid.Has("the taxes of paychecks from 07/01/2025 on, and the company itself those")) << paid.text;
    EXPECT_TRUE(paid.Has("All is sent.")) << paid.text;
}

TEST_F(SignUpStep, RepeatsACutUploadAfterAnUpdateHasBroughtTheActivation) {
    today = "2025-12-29";
    const std::string check = On(19921, "choose 185\n") + Next({20023, 19946}) + Employees() + Next({19922});
    {
        host::LocalService service(state + "/service");
        service.SetClock(DateToDateAndTime(StringToDate(today), 9, 0, 0));
        service.Misbehave("cut", 1, host::LocalService::Pass::Data);
        const Outcome cut = Pipe({"sign-up", "cafe"}, Application() + check + Upload(), service.Address());
        ASSERT_TRUE(cut.Has("Not Sent")) << cut.text; // the script does not expect that pane, so it is cancelled
    }
    ASSERT_EQ(Run({"update", "cafe"}).code, 0);
    ExpectActiveAndPaying(Pipe({"sign-up", "cafe"}, Next({19906, 19905, 19945, 19973}) + check + Upload()));
}

// Its sign-up is not taken for one under way, which would confirm the bank account itself.
TEST_F(SignUpStep, ACompanyThatLeavesAndComesBackConfirmsItsBankAccountByPage) {
    today = "2025-05-20";
    ExpectActiveAndPaying(SignUp(Quarter(1), TaxesDue(5)));
    const auto enrol = [&](const char* service) { return Pipe({"enrol", service, "cafe"}, "page\n1\n"); };
    EXPECT_EQ(Run({"feature", "TFP", "TERMINATED", "cafe"}).code, 0);
    for (std::int32_t i = 0; i < 2; ++i) enrol("direct-deposit");
    {
        host::LocalService service(state + "/service");
        std::vector<std::string> accounts = service.Companies();
        std::erase_if(accounts, [](const std::string& userId) { return userId.starts_with("10020030"); });
        service.SetServices(accounts.at(0), host::LocalService::Status::Terminated, {});
    }
    for (std::int32_t i = 0; i < 2; ++i) {
        enrol("direct-deposit");
        Run({"update", "cafe"});
    }
    const Outcome taxes = enrol("tax-service");
    EXPECT_EQ(taxes.code, 0) << taxes.text;
    Run({"feature", "DD", "TERMINATED", "cafe"});
    enrol("direct-deposit");
    const Outcome deposits = enrol("direct-deposit");
    EXPECT_TRUE(deposits.Has("Direct deposit is now ACTIVE")) << deposits.text;
}

// Direct deposit has ended before a payroll was sent. The company returns with the sign-up, which pays no deposits.
class ReturnWithDeposits : public SignUpStep {
public:
    Outcome Enrol(const char* service) const { return Pipe({"enrol", service, "florist"}, "page\n1\n"); }

private:
    void SetUp() override {
        for (const char* const service : {"direct-deposit", "direct-deposit", "tax-service", "tax-service"})
            Enrol(service);
        Run({"feature", "TFP", "NO", "florist"}); // which leaves the plan that includes it
        {
            host::LocalService service(state + "/service");
            service.SetClock(DateToDateAndTime(StringToDate(today), 9, 0, 0));
            service.Misbehave("gateway-down", 1, host::LocalService::Pass::Data);
            Run({"pay", "florist"}, service.Address());
        }
        Run({"feature", "DD", "TERMINATED", "florist"});
        const Outcome enrolled =
            Pipe({"sign-up", "florist"}, Enrolment() + "pane 19917\ncancel\nbox 10175/238\nbox 10175/236\nno\n");
        ASSERT_EQ(enrolled.code, 0) << enrolled.text;
    }
};

TEST_F(ReturnWithDeposits, TheAdvisedStepsPayThem) {
    const std::string toDeposits = "before it: ./run enrol direct-deposit florist";
    const Outcome refused = Run({"send", "florist"});
    EXPECT_TRUE(refused.Has("before it: ./run enrol tax-service florist and then ./run enrol direct")) << refused.text;
    const Outcome verified = Enrol("tax-service");
    EXPECT_TRUE(verified.Has(toDeposits) && !verified.Has("send_payroll_balance_file")) << verified.text;
    Enrol("direct-deposit");
    const Outcome sent = Run({"send", "florist"});
    EXPECT_TRUE(sent.Has("All is sent.")) << sent.text;
}

TEST_F(ReturnWithDeposits, AWithdrawalNamesThem) {
    const Outcome withdrawn =
        Pipe({"sign-up", "florist"}, "pane 19905\nback\npane 19906\npress 18407\nbox 10175/257\nyes\n"
                                     "box 10175/256\npane 19906\ncancel\n");
    EXPECT_TRUE(withdrawn.Has("were waiting and will not be sent\n  Rosa Albers")) << withdrawn.text;
}

class UnfinishedSignUp : public SignUpStep {
    void SetUp() override {
        const Outcome enrolled =
            Pipe({"sign-up", "cafe"}, Enrolment() + "pane 19917\ncancel\nbox 10175/238\nbox 10175/236\nno\n");
        ASSERT_EQ(enrolled.code, 0) << enrolled.text;
        EXPECT_TRUE(enrolled.Has("No backup was made."));
    }
};

TEST_F(UnfinishedSignUp, BarsPayAndSend) {
    const Arguments before = Sql("SELECT count(*) FROM trans", "cafe");
    for (const char* const step : {"pay", "send"}) {
        const Outcome refused = Run({step, "cafe"});
        EXPECT_EQ(refused.code, 1) << refused.text;
        EXPECT_TRUE(refused.Has("./run sign-up cafe")) << refused.text;
    }
    EXPECT_EQ(Sql("SELECT count(*) FROM trans", "cafe"), before);
    const Outcome status = Run({"status", "cafe"});
    EXPECT_TRUE(status.Has("./run sign-up cafe") && !status.Has("./run enrol")) << status.text;
    const Outcome stillApplied = Pipe({"enrol", "direct-deposit", "cafe"}, "page\n1\n");
    EXPECT_TRUE(stillApplied.Has("./run sign-up cafe")) << stillApplied.text;
}

TEST_F(UnfinishedSignUp, StartsAnewAfterAWithdrawal) {
    const Outcome withdrawn =
        Pipe({"sign-up", "cafe"}, "pane 19905\nback\npane 19906\npress 18407\nbox 10175/257\nyes\n"
                                  "box 10175/256\npane 19906\ncancel\n");
    EXPECT_EQ(withdrawn.code, 0) << withdrawn.text;
    EXPECT_TRUE(withdrawn.Has("./run sign-up cafe")) << withdrawn.text;
    const Outcome again =
        Pipe({"sign-up", "cafe"}, Enrolment() + "pane 19917\ncancel\nbox 10175/238\nbox 10175/236\nno\n");
    EXPECT_EQ(again.code, 0) << again.text;
}

TEST_F(UnfinishedSignUp, DoesNotCallAnswersSavedThatAreNot) {
    SecondTerminal user(state);
    user.Start({"sign-up", "cafe"});
    ASSERT_TRUE(user.Shows("pane 19905>")) << user.shown;
    Sql("CREATE TRIGGER full BEFORE INSERT ON raw BEGIN SELECT raise(ABORT, 'no room'); END", "cafe");
    user.Type("cancel\n");
    user.End();
    const Outcome cancelled{.text = user.shown};
    EXPECT_TRUE(cancelled.Has("could not be saved")) << cancelled.text;
    EXPECT_FALSE(cancelled.Has("answers are saved")) << cancelled.text;
}

TEST_F(UnfinishedSignUp, KeepsItsAnswersWhenTheTerminalIsClosed) {
    const std::string answers = "SELECT hex(bytes) FROM raw WHERE file = 6 AND rec = 65";
    const Arguments before = Sql(answers, "cafe");
    SecondTerminal user(state);
    user.Start({"sign-up", "cafe"});
    ASSERT_TRUE(user.Shows("pane 19905>")) << user.shown;
    user.Type("next\nnext\npress 18422\nnext\nyes\n"); // accepts the agreement
    ASSERT_TRUE(user.Shows("pane 19937>")) << user.shown;
    user.CloseTerminal();
    EXPECT_FALSE(Sql(answers, "cafe") == before);
}

TEST_F(UnfinishedSignUp, ASecondOneWaitsAndSeesWhatTheFirstDid) {
    SecondTerminal first(state), second(state);
    first.Start({"sign-up", "cafe"});
    ASSERT_TRUE(first.Shows("pane 19905>")) << first.shown;
    second.Start({"sign-up", "cafe"});
    EXPECT_TRUE(second.Shows("waits for its end")) << second.shown;
    first.Type("back\npress 18407\nyes\ncancel\n"); // withdraws the application
    EXPECT_EQ(first.End(), 0) << first.shown;
    ASSERT_TRUE(second.Shows("pane 19906>")) << second.shown; // an application leads to pane 19905
    second.Type("cancel\n");
    EXPECT_EQ(second.End(), 0) << second.shown;
}

} // namespace
