// The output and exit code of each step of the program.
#include "tests/program/program.h"

#include <gmock/gmock.h>

#include <sstream>

namespace {

using testing::ContainsRegex;
using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

class Steps : public ProgramTest {};

// An amount of the line that begins so, in cents: the first one, or a later one.
std::int64_t Amount(const Outcome& outcome, const std::string& line, std::int32_t which = 0) {
    std::istringstream lines(outcome.text);
    for (std::string text; std::getline(lines, text);) {
        text.erase(0, text.find_first_not_of(' '));
        if (!text.starts_with(line + "  ")) continue;
        std::istringstream amounts(text.substr(line.size()));
        std::string amount;
        for (std::int32_t i = 0; i <= which; ++i) amounts >> amount;
        std::erase_if(amount, [](char character) { return character == ',' || character == '.'; });
        return std::stoll(amount);
    }
    return -1;
}

// Checks that the service has the reported amounts in addition to its earlier ones.
void ExpectHeld(const Outcome& now, std::int32_t paychecks, const Outcome* before = nullptr) {
    const std::int64_t check = before ? Amount(*before, "paid by check") : 0;
    const std::int64_t deposit = before ? Amount(*before, "paid by direct deposit") : 0;
    EXPECT_EQ(Amount(now, "paychecks"), paychecks) << now.text;
    EXPECT_EQ(Amount(now, "paid by check"), check + Amount(now, "Total", 1));
    EXPECT_EQ(Amount(now, "paid by direct deposit"), deposit + Amount(now, "Total", 2));
    EXPECT_EQ(Amount(now, "paid in all"), Amount(now, "paid by check") + Amount(now, "paid by direct deposit"));
}

void ExpectTidy(const Outcome& outcome) {
    EXPECT_FALSE(outcome.Has("Nothing to show")) << outcome.text;
    EXPECT_FALSE(outcome.Has("error")) << outcome.text;
    EXPECT_FALSE(outcome.Has("\n\n\n\n")) << outcome.text;
}

TEST_F(Steps, TheFirstCallSendsTheNewestPayroll) {
    const Outcome sent = Run({});
    EXPECT_EQ(sent.code, 0);
    ExpectTidy(sent);
    EXPECT_THAT(sent.text, HasSubstr("6 Paychecks for "));
    EXPECT_EQ(sent.Count("Payroll Run Summary"), 1);
    EXPECT_EQ(sent.Count("The exchange with the payroll service is complete."), 1);
    EXPECT_EQ(Amount(sent, "people"), 8);
    ExpectHeld(sent, 6);
    EXPECT_GT(Amount(sent, "paid by direct deposit"), 0);
    EXPECT_EQ(Amount(sent, "Total payment"), Amount(sent, "Total:")); // withdrawn as it was announced
    EXPECT_THAT(sent.text, EndsWith("\nAll is sent.\n"));
    EXPECT_FALSE(Pin().empty());
    EXPECT_FALSE(sent.Has(Pin()));

    const Outcome again = Run({"send"});
    EXPECT_EQ(again.code, 0);
    EXPECT_THAT(again.text, StartsWith("There is nothing left to send.\n"));
    EXPECT_EQ(Amount(again, "paid in all"), Amount(sent, "paid in all"));

    const Outcome paid = Run({"pay"}); // a new payroll goes out alone
    EXPECT_EQ(paid.code, 0);
    ExpectTidy(paid);
    EXPECT_EQ(paid.Count(" written\n"), 6);
    ExpectHeld(paid, 12, &sent);
    EXPECT_THAT(paid.text, EndsWith("\nAll is sent.\n"));
    EXPECT_THAT(
        Run({"status"}).text, ContainsRegex("Marked to send\n +employees +0\n +payroll items +0\n +paychecks +0\n"));
}

TEST_F(Steps, APayrollThatWasSentLongAgoIsFollowedByANewOne) {
    Run({"show", "garage"}); // makes it; nobody is on direct deposit there, the payroll goes to the cloud
    today = "2025-04-10";
    const Outcome sent = Run({"send", "garage"});
    EXPECT_EQ(sent.code, 0);
    ExpectTidy(sent);
    EXPECT_EQ(Amount(sent, "people"), 3);
    EXPECT_THAT(sent.text, HasSubstr("The 3 paychecks of 03/11/2025 are left out: they were written before"));
    EXPECT_FALSE(sent.Has("All is sent."));
    const Outcome nothing = Run({"send", "garage"});
    EXPECT_EQ(nothing.code, 0);
    EXPECT_THAT(nothing.text, HasSubstr("There is nothing left to send. The newest payroll was that of 03/11/2025"
                                        "; ./run pay garage writes the next one.\n"));
    const Outcome paid = Run({"pay", "garage"});
    EXPECT_EQ(paid.code, 0);
    ExpectTidy(paid);
    EXPECT_THAT(paid.text, HasSubstr("Payroll of 04/17/2025\n"));
    ExpectHeld(paid, 3);
    EXPECT_THAT(paid.text, EndsWith("\nAll is sent.\n"));
}

// The service takes no direct deposit that is too late for its date.
TEST_F(Steps, APayrollThatWasNeverSentGetsADateThatCanBeKept) {
    for (const auto& [day, renewed] : {std::pair{"2025-04-10", "04/17/2025"}, {"2025-03-11", "03/18/2025"}}) {
        SCOPED_TRACE(day);
        today = "2025-03-04";
        Run({"show"}); // makes the company, with a payroll of 03/11/2025
        today = day;
        const Outcome sent = Run({});
        EXPECT_EQ(sent.code, 0);
        EXPECT_THAT(sent.text, HasSubstr(std::string("They are recreated for ") + renewed));
        ExpectHeld(sent, 6);
        EXPECT_THAT(sent.text, EndsWith("\nAll is sent.\n"));
        EXPECT_EQ(Run({"reset"}).code, 0);
    }
}

TEST_F(Steps, AFeatureChangesAsTheServiceWouldChangeIt) {
    EXPECT_THAT(Run({"status"}).text, ContainsRegex("DD +ACTIVE"));
    const Outcome ended = Run({"feature", "dd", "terminated"});
    EXPECT_EQ(ended.code, 0);
    EXPECT_EQ(ended.text, "DD is now TERMINATED.\n");
    EXPECT_THAT(Run({"status"}).text, ContainsRegex("DD +TERMINATED"));
    const Outcome left = Run({"feature", "TFP", "NO"}); // the tax service takes the whole subscription with it
    EXPECT_EQ(left.code, 0);
    EXPECT_THAT(left.text, HasSubstr("has left its payroll service"));
    EXPECT_THAT(Run({"status"}).text, HasSubstr("The company itself must pay and file the payroll taxes"));
    EXPECT_THAT(Run({"paychecks"}).text, HasSubstr("for which it has withdrawn the money"));
    for (const Arguments& step :
         {Arguments{"send"},
          {"update"},
          {"pay"},
          {"pay-vendors"},
          {"feature", "TFP", "ACTIVE"},
          {"feature", "DD", "TERMINATED"}}) {
        const Outcome refused = Run(step);
        EXPECT_EQ(refused.code, 1);
        EXPECT_THAT(refused.text, HasSubstr("company has no payroll service. Enrol it first: ./run enrol direct"));
    }
}

TEST_F(Steps, OutputThatCannotBeWrittenIsAFailure) {
    EXPECT_EQ(Run({"help"}).code, 0);
    EXPECT_EQ(RunWithLostOutput("help"), 1);
}

TEST_F(Steps, ARepeatAfterLostOutputPaysNobodyAgain) {
    for (const char* const step : {"pay", "pay-vendors"}) {
        EXPECT_EQ(RunWithLostOutput(step), 1);
        const Outcome again = Run({step});
        EXPECT_EQ(again.code, 0);
        EXPECT_THAT(again.text, HasSubstr("already written, so this step writes no new one"));
    }
}

TEST_F(Steps, InvalidArgumentsAreExplained) {
    const struct {
        Arguments args;
        const char* why;
    } cases[] = {
        {{"sned"}, "There is no step \"sned\". ./run help lists them.\n"},
        {{"send", "bank"},
         "There is no example company \"bank\". There are: bakery, garage, bookshop, florist, cafe.\n"},
        {{"void", "florist", "46"}, "The company comes last: ./run void NUMBER [COMPANY]\n"},
        {{"pay", "bakery", "now"}, "pay takes one company at most.\n"},
        {{"feature", "DD"}, "feature takes a code and a status, such as: ./run feature DD TERMINATED bakery\n"},
        {{"feature", "XY", "NO"}, "There is no feature \"XY\". ./run status bakery lists them.\n"},
        {{"feature", "DD", "ON"}, "There is no status \"ON\". There are: NO APPLIED ACTIVE TERMINATED VERIFIED\n"},
        {{"reset", "all"}, "reset takes no arguments.\n"},
    };
    for (const auto& [args, why] : cases) {
        const Outcome outcome = Run(args);
        EXPECT_EQ(outcome.code, 2) << why;
        EXPECT_EQ(outcome.text, why);
    }
    EXPECT_TRUE(std::filesystem::is_empty(state));
}

} // namespace
