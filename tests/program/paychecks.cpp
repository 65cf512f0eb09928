// Voids, deletions, late payrolls and the first payroll of a quarter, with somebody there and with nobody there.
#include "tests/program/program.h"

#include "app/host/localservice.h"
#include "app/host/wholefile.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <sstream>

namespace {

using testing::HasSubstr;
using testing::Not;

const std::string confirmVoid = "form 32510\ntick 29747\npress OK\nform 30807\npress OK\n";
const std::string exchanged = "box 0\n"; // the message at the end of an update or a send
const std::string lateForm = exchanged + "form 11471\n";
const std::string quarterQuestion = exchanged + "box 10250/4\n";

// Made on 03/04/2025, the bakery has six paychecks of 03/11/2025 that wait, four of them by direct deposit.
class Paychecks : public TerminalTest {
public:
    std::string Expect(const Arguments& step, const std::string& lines, std::int32_t code,
                       const std::string& text = "") const {
        const Outcome outcome = Pipe(step, lines);
        EXPECT_EQ(outcome.code, code) << outcome.text;
        EXPECT_THAT(outcome.text, HasSubstr(text));
        return outcome.text;
    }

    // Returns the lines of the list for that pay date.
    Arguments Listed(const std::string& date) const {
        std::istringstream list(Expect({"paychecks"}, "", 0));
        Arguments lines;
        for (std::string line; std::getline(list, line);) {
            if (line.find(date) != std::string::npos) lines.push_back(line);
        }
        return lines;
    }

    // Returns the number of a direct deposit of 03/11/2025 with that status.
    std::string Deposit(const std::string& status) const {
        for (const std::string& line : Listed("03/11/2025")) {
            if (line.ends_with("deposit  " + status)) return std::to_string(std::stoi(line));
        }
        return "none";
    }

    // Counts the paychecks of that date which the service holds.
    std::int64_t Held(const std::string& date, bool voided = false) const {
        return std::ranges::count_if(host::LocalService(state + "/service").Holdings("100200301").paychecks,
                                     [&](const auto& one) { return one.date == date && one.voided == voided; });
    }
};

TEST_F(Paychecks, OnlyTheTickedBoxAndOkVoidASentDeposit) {
    Expect({"send"}, "", 0);
    const Arguments step{"void", Deposit("sent")}, before = Listed("03/11/2025");
    for (const char* lines : {"", "form 32510\npress OK\n", "form 32510\ntick 29747\npress Cancel\n"})
        Expect(step, lines, 1, "The paycheck was not voided.");
    EXPECT_EQ(Listed("03/11/2025"), before);

    EXPECT_THAT(
        Expect(step, confirmVoid, 0, "The paycheck was voided.\n./run send bakery tells"),
        testing::AllOf(HasSubstr("on 03/07/2025 to stop the"), HasSubstr("only if all paychecks from 03/11/2025 on")));
    EXPECT_EQ(Held("2025-03-11", true), 0);
    const std::string sent = Expect({"send"}, "", 0, "The total is negative, so it is a credit");
    EXPECT_THAT(sent, testing::ContainsRegex("Actual funds to be withdrawn:\nDirect Deposit +-[1-9].*All is sent."));
    EXPECT_THAT(sent, Not(HasSubstr("too late")));
    EXPECT_EQ(Held("2025-03-11", true), 1);

    today = "2025-03-10";
    Expect({"void", Deposit("sent")}, confirmVoid, 0, "The cut-off was 03/07/2025.");
    EXPECT_THAT(Expect({"pay"}, "", 0, "All is sent."),
                testing::AllOf(HasSubstr("came too late to stop the direct deposit"),
                               HasSubstr("written; the pay is that of 02/25/2025, since a newer paycheck is void; "
                                         "this file has no paycheck for 02/21/2025 to 03/06/2025")));
    EXPECT_THAT(host::ReadFile(state + "/payroll.log"), HasSubstr("came too late")); // the list shows only a void
    EXPECT_EQ(Held("2025-03-11", true), 2);
    EXPECT_EQ(Held("2025-03-25"), 6); // a void takes nobody off the payroll
}

TEST_F(Paychecks, WhoeverVoidsAWholePayrollTooLateIsToldThatItIsPaidAgain) {
    Expect({"send"}, "", 0);
    today = "2025-03-10";
    const std::string again = "deposit was voided too late would be paid twice";
    std::string last;
    for (const std::string& line : Listed("03/11/2025")) {
        EXPECT_THAT(last, Not(HasSubstr(again)));
        last = Expect({"void", std::to_string(std::stoi(line))}, confirmVoid, 0, "The paycheck was voided.");
        Expect({"send"}, "", 0);
    }
    EXPECT_THAT(last, HasSubstr(again));
}

TEST_F(Paychecks, OnlyAnUnsentOneCanBeDeleted) {
    const std::string deleted = Deposit("waits to be sent");
    Expect({"delete", deleted}, "", 0, "The paycheck was deleted.\n./run pay bakery replaces no single paycheck");
    Expect({"delete", deleted}, "", 1, "There is no paycheck " + deleted);
    Expect({"void", Deposit("waits to be sent")}, "", 0, "The paycheck was voided.");
    Expect({"send"}, "", 0);
    EXPECT_THAT(Expect({"delete", Deposit("sent")}, "", 1, "You cannot delete this transaction."),
                HasSubstr("can only be voided"));
    EXPECT_EQ(Listed("03/11/2025").size(), 5u);
    EXPECT_EQ(Held("2025-03-11"), 4);
    Expect({"pay"}, "", 0, "All is sent.");
    EXPECT_EQ(Held("2025-03-25"), 6);
    for (const Arguments& step : {Arguments{"delete"}, {"void", "7x"}, {"void", "-1"}}) Expect(step, "", 2);
}

TEST_F(Paychecks, ALatePayrollThatIsConfirmedKeepsItsDate) {
    Expect({"show"}, "", 0);
    today = "2025-03-10";
    Expect({"send"}, lateForm + "press 51\n", 1, "it is dated 03/17/2025 and sent"); // a failed script has not declined
    for (const char* key : {"\x03", "\x04"}) { // nor has Ctrl-C, or the end of the input
        Start({"send"});
        ASSERT_TRUE(Shows("form 11471> "));
        Type(key);
        ASSERT_NE(End(), 0) << shown;
    }
    EXPECT_THAT(Expect({"send"}, lateForm + "tick 114\npress 51\n" + exchanged, 0, "All is sent."),
                Not(HasSubstr("recreated")));
    EXPECT_EQ(Held("2025-03-11"), 6);
}

TEST_F(Paychecks, OnePayrollIsWrittenIfTheStepIsRepeatedWhileAWindowIsOpen) {
    Expect({"show"}, "", 0);
    today = "2025-03-10";
    Start({"pay"});
    ASSERT_TRUE(Shows("form 11471> ")) << shown;
    SecondTerminal other(state);
    other.today = today;
    other.Start({"pay"});
    ASSERT_TRUE(other.Shows("waits for its end")) << other.shown;
    Type("tick 114\npress 51\n");
    EXPECT_EQ(End(), 0) << shown;
    ASSERT_TRUE(other.Shows("The payroll until 03/20/2025 is already written")) << other.shown;
    EXPECT_EQ(other.End(), 0);
    EXPECT_EQ(Held("2025-03-25"), 6);
    EXPECT_EQ(Held("2025-04-08"), 0);
}

TEST_F(Paychecks, ALatePayrollIsRecreatedOtherwise) {
    const struct {
        const char* today;
        std::string lines;
        const char* newDate;
    } cases[] = {
        {"2025-03-10", lateForm + "press 52\n" + exchanged, "2025-03-17"},
        {"2025-03-10", "", "2025-03-17"},
        {"2025-03-20", exchanged + "form 32512\npress 51\n" + exchanged, "2025-03-27"}, // the deposits are too old
        {"2025-03-28", "", "2025-04-04"},                                               // in the next quarter
    };
    for (const auto& one : cases) {
        today = "2025-03-04";
        Expect({"reset"}, "", 0);
        Expect({"show"}, "", 0);
        today = one.today;
        EXPECT_THAT(Expect({"send"}, one.lines, 0, "They are recreated for"),
                    HasSubstr("printed checks are replaced: 1016, 1017."));
        EXPECT_EQ(Held(one.newDate), 6) << one.today;
        EXPECT_TRUE(Listed("03/11/2025").empty());
    }
}

TEST_F(Paychecks, OthersCanWriteWhileARenewalAsksAboutTheNewQuarter) {
    const std::string deposit = Deposit("waits to be sent"), tooOld = exchanged + "form 32512\npress 51\nbox 10250/4\n";
    today = "2025-03-28";
    Expect({"send"}, tooOld + "no\n", 1, "the paychecks for it are of the new quarter.\nNo paycheck");

    Start({"send"});
    ASSERT_TRUE(Shows("form 32512> "));
    Type("press 51\n");
    ASSERT_TRUE(Shows("first paycheck of the quarter"));
    Expect({"void", deposit}, "", 0, "The paycheck was voided.");
    Type("yes\n");
    EXPECT_EQ(End(), 1);
    EXPECT_THAT(shown, HasSubstr("Another user has changed the payroll meanwhile."));
    EXPECT_EQ(Listed("03/11/2025").size(), 6u);

    Expect({"send"}, tooOld + "yes\n" + exchanged, 0, "All is sent.");
    EXPECT_EQ(Held("2025-04-04"), 5);
}

TEST_F(Paychecks, AnUnsentVoidDoesNotKeepALatePayrollOutOfTheNextQuarter) {
    Expect({"void", Deposit("waits to be sent")}, "", 0);
    today = "2025-03-28";
    Expect({"send"}, "", 0, "Void paychecks of 03/11/2025 that were never sent either");
    EXPECT_EQ(Held("2025-04-04"), 5);
}

TEST_F(Paychecks, AnUnsentVoidOfAnEarlierPaycheckDoesNotBarTheRenewal) {
    Expect({"void", std::to_string(std::stoi(Listed("02/25/2025").at(0)))}, "", 0, "tells the payroll service");
    today = "2025-03-20";
    Expect({"send"}, "", 0, "Void paychecks of 02/25/2025 that were never sent either");
    EXPECT_EQ(Held("2025-03-27"), 6);
}

TEST_F(Paychecks, APayrollTooOldForTheSendCenterIsRecreatedWithSomebodyThere) {
    Expect({"show"}, "", 0);
    today = "2027-02-01";
    Expect({"send"}, quarterQuestion + "yes\n" + exchanged, 0, "They are recreated for");
    EXPECT_EQ(Held("2027-02-08"), 6);
}

TEST_F(Paychecks, AVoidTooOldForTheServiceIsReportedUntilVerifyTakesItOut) {
    Expect({"send"}, "", 0);
    today = "2027-02-01";
    Expect({"void", Deposit("sent")}, confirmVoid, 1, "Tell the service yourself.");
    EXPECT_THAT(Expect({"pay"}, "", 0, "are too old for the payroll service"), Not(HasSubstr("All is sent.")));
    Expect({"verify"}, "", 0);
    Expect({"pay"}, "", 0, "All is sent.");
}

TEST_F(Paychecks, TheFirstPayrollOfAQuarterIsConfirmedOnce) {
    Expect({"pay"}, "", 0, "Payroll of 03/25/2025");
    Expect({"pay"}, quarterQuestion + "no\n", 1, "No paycheck was written.");
    EXPECT_TRUE(Listed("04/08/2025").empty());
    Expect({"pay"}, quarterQuestion + "yes\n" + exchanged, 0, "All is sent.");
    EXPECT_EQ(Held("2025-04-08"), 6);
}

TEST_F(Paychecks, WithNobodyThereAFreshBakeryIsPaidAcrossTheEndOfAQuarter) {
    for (const char* day : {"2025-03-20", "2025-06-27", "2025-12-18", "2026-01-02"}) {
        today = day;
        Expect({"reset"}, "", 0);
        Expect({"pay"}, "", 0, "All is sent.");
    }
}

} // namespace
