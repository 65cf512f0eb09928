// The workers compensation steps, from the outside.
#include "app/example/services.h"
#include "app/host/host.h"
#include "app/host/localservice.h"
#include "rules/workerscompmanager.h"
#include "tests/fixture/fixture.h"
#include "tests/program/program.h"

#include <gmock/gmock.h>

namespace {

using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Not;

class WorkersCompSteps : public TerminalTest {
public:
    // Returns the output of a step that must succeed.
    std::string Do(const Arguments& args, const std::string& lines = "") const {
        const Outcome outcome = Pipe(args, lines);
        EXPECT_EQ(outcome.code, 0) << outcome.text;
        return outcome.text;
    }
    void SetUpAndLeave() const {
        EXPECT_THAT(
            Do({"workers-comp"}, "box 10175/439\nyes\npane 200\ncancel\n"), HasSubstr("Workers compensation is on"));
    }
};

TEST_F(WorkersCompSteps, TheWizardsItemReachesTheService) {
    Do({"send"});
    const std::string text = Do({"workers-comp"}, R"(
        box 10175/439
        yes
        pane 200
        pick 201 Old Oak Insurance
        next
        pane 300
        cell 301 2 2 2003 Baking
        next
        pane 400
        type 403 95
        type 404 01/01/2025
        next
        pane 500
        next
        pane 600
        next
        pane 800
        type 801 Premium
        next
        pane 900
        finish)");
    EXPECT_THAT(text, ContainsRegex("premium is paid to +Old Oak Insurance"));
    EXPECT_THAT(text, ContainsRegex("\n  Tomas Berg +2003 Baking"));
    EXPECT_THAT(text, ContainsRegex("from 01/01/2025 +95[.0]*%  in force today"));
    Do({"send"});
    host::LocalService service(state + "/service");
    EXPECT_THAT(service.Holdings(example::bakerySubscription.userId).items,
                testing::Contains(testing::Field(&host::ServiceHoldings::Item::name, "Premium")));
}

TEST_F(WorkersCompSteps, APlannedRateIsReplacedCancelledOrComesIntoForce) {
    const auto enter = [this](const std::string& form, const std::string& rate, const std::string& date) {
        return Do(
            {"workers-comp", "rate"}, "form " + form + "\ntype 220 " + rate + "\ntype 230 " + date + "\npress OK\n");
    };
    const Outcome off = Run({"workers-comp", "rate"});
    EXPECT_TRUE(off.code == 1 && off.Has("Workers compensation is off.")) << off.text;
    SetUpAndLeave();
    EXPECT_THAT(enter("5000", "80", "07/01/2025"), ContainsRegex("from 07/01/2025 +80[.0]*%  planned"));
    EXPECT_THAT(enter("5001", "90", "10/01/2025"), Not(HasSubstr("from 07/01/2025")));
    EXPECT_THAT(enter("5001", "", "10/01/2025"), Not(HasSubstr("planned")));
    enter("5000", "85", "04/01/2025");
    today = "2025-04-01";
    EXPECT_THAT(Do({"workers-comp", "rate", "bakery"}), ContainsRegex("from 04/01/2025 +85[.0]*%  in force today"));
}

TEST_F(WorkersCompSteps, ASecondUserIsToldThatNothingOpened) {
    Start({"workers-comp"});
    ASSERT_TRUE(Shows("Do you want to turn it on?"));
    const Outcome wizard = Run({"workers-comp"});
    EXPECT_TRUE(wizard.code == 1 && wizard.Has("The wizard did not open.")) << wizard.text;
    Type("no\n");
    EXPECT_EQ(End(), 0);
    EXPECT_THAT(shown, HasSubstr("Workers compensation stays off."));

    SetUpAndLeave();
    Start({"workers-comp", "rate"});
    ASSERT_TRUE(Shows("Effective date"));
    const Outcome rate = Run({"workers-comp", "rate"});
    EXPECT_TRUE(rate.code == 1 && rate.Has("The rate window did not open.")) << rate.text;
    Type("press Cancel\n");
    EXPECT_EQ(End(), 0);
}

TEST_F(WorkersCompSteps, APayrollOffersTheSetupAndTrackingCanBeTurnedOnAgain) {
    Do({"send"});
    {
        ScriptedDesk desk;
        host::Start({.folder = state + "/application"});
        host::OpenCompany(state + "/bakery.company", "Rosa");
        EXPECT_EQ(WorkersCompManager::GetInstance()->SetTracking(true), 0);
        host::Stop();
    }
    Start({"pay"});
    ASSERT_TRUE(Shows("form 5002> ")) << shown;
    Type("\x03");
    EXPECT_EQ(End(), 1) << shown;
    EXPECT_THAT(shown, HasSubstr("No new payroll was written."));
    Start({"pay"});
    ASSERT_TRUE(Shows("Do not ask again")) << shown;
    Type("press Turn Off\n");
    EXPECT_TRUE(Shows("Workers compensation tracking is off.") && Shows("Payroll of")) << shown;
    EXPECT_EQ(End(), 0) << shown;
    EXPECT_THAT(Do({"workers-comp"}), HasSubstr("stays off"));
    SetUpAndLeave();
}

TEST_F(WorkersCompSteps, TheGaragesServiceDoesNotIncludeIt) {
    const Outcome outcome = Run({"workers-comp", "garage"});
    EXPECT_TRUE(outcome.code == 1 && outcome.Has("does not include workers compensation")) << outcome.text;
}

} // namespace
