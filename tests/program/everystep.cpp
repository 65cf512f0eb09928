// Every step that "help" lists does its job once. A new step fails this test until it has a row in the table.
#include "tests/program/program.h"

#include <gmock/gmock.h>

#include <set>
#include <sstream>

namespace {

using testing::ContainsRegex, testing::Not;
using StepNames = std::set<std::string>;

struct Use {
    ProgramTest::Arguments arguments;
    const char* prints;
    const char* input = "";
};

// In an order in which each one succeeds. Paychecks 46 and 47 belong to the payroll that waits at the start.
const Use uses[] = {
    {{"help"}, "Companies:"},
    {{"show"}, "Morning Mill Bakery"},
    {{"paychecks"}, "waits to be sent"},
    {{"delete", "46"}, "The paycheck was deleted."},
    {{"send"}, "All is sent."},
    {{"void", "47"}, "The paycheck was voided.", "form 32510\ntick 29747\npress OK\nform 30807\npress OK\n"},
    {{"pay"}, "Payroll of 03/25/2025"},
    {{"pay-vendors"}, "All is sent."},
    {{"employees"}, "Rosa Albers              active", "dialog employees\nclose\n"},
    {{"employees", "earlier-pay", "garage"}, "Vera Eklund              left ", "dialog ytd_setup\nclose\n"},
    {{"workers-comp"}, "Default codes", "box 10175/439\nyes\npane 200\ncancel\n"},
    {{"get-updates"}, "is installed."},
    {{"checkup"}, "No differences"},
    {{"correct", "garage"}, "Nothing is left to correct."},
    {{"totals"}, "Gross pay"},
    {{"pay-taxes"}, "Submitted: the payment.", "dialog agency_sign_in\nlantern-clerk\nheron-4711\nyes\n"},
    {{"file-form", "941"}, "Submitted: form 941."},
    {{"efile-sync", "acknowledge"}, "Acknowledged"},
    {{"efile-token"},
     "The token was set back",
     "form 8365\ntype 102 0\npress OK\nbox 10072/3\nyes\nbox 10072/5\nyes\nbox 10072/6\n"},
    {{"update"}, "The exchange with the payroll service is complete."},
    {{"status"}, "Marked to send"},
    {{"messages"}, "Messages from the payroll service"},
    {{"sign-up"}, "goes on with it.", "pane 19906\ncancel\n"},
    {{"enrol", "direct-deposit", "florist"}, "Direct deposit is now APPLIED.", "page\n1\n"},
    {{"page", "payroll"}, "Tax service: ACTIVE", "page\nclose\n"},
    {{"account"}, "Paystubs online are switched on."},
    {{"verify"}, "The payroll service data is in order."},
    {{"dump"}, "LocalNextPayCheckID"},
    {{"feature", "DD", "TERMINATED"}, "DD is now TERMINATED."},
    {{"command", "backuponly_wizard"}, "The company file is backed up"},
    {{"workflow", "product"}, "<ProductInfo>"},
    {{"reset"}, "The examples were reset."},
};

// The list has two columns, and a step is indented in its column.
StepNames StepsIn(const std::string& help) {
    constexpr std::size_t columnWidth = 40;
    StepNames steps;
    std::istringstream lines(help);
    for (std::string line; std::getline(lines, line);) {
        for (std::size_t at = 0; line.starts_with("  ") && at < line.size(); at += columnWidth) {
            if (std::string step; std::istringstream(line.substr(at, columnWidth)) >> step) steps.insert(step);
        }
    }
    return steps;
}

using EveryStep = ProgramTest;

TEST_F(EveryStep, ThatHelpListsIsRun) {
    StepNames run;
    for (const Use& use : uses) {
        const Outcome outcome = Pipe(use.arguments, use.input);
        EXPECT_TRUE(outcome.code == 0 && outcome.Has(use.prints)) << use.arguments.front() << "\n" << outcome.text;
        EXPECT_THAT(outcome.text, Not(ContainsRegex("\n [^;\n]{80}"))) << "A table is wider than a terminal.";
        run.insert(use.arguments.front());
    }
    EXPECT_EQ(run, StepsIn(Run({"help"}).text));
}

TEST_F(EveryStep, FitsOnOneScreenOfHelp) {
    constexpr std::size_t columns = 80;
    constexpr std::int32_t rows = 24;
    const Outcome help = Run({"help"});
    EXPECT_LE(help.Count("\n"), rows);
    std::istringstream lines(help.text);
    for (std::string line; std::getline(lines, line);) EXPECT_LE(line.size(), columns) << line;
}

} // namespace
