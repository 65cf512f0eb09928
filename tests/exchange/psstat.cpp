/*
 * Checks how a status log stores the outcome of a payroll exchange and what it makes of it: lines
 * in the log, a message box, or a code translated from another component's status. Most tests call
 * SetStatus, which stores step, kind, code and texts together, and then read the values back or
 * let ShowStatusMessage build a box from them. What a call does depends on what is already stored,
 * so tests call Clear between independent cases. The logging switch and the display level are set
 * apart from the status and decide whether a line or a box appears. Expected boxes are announced
 * to the desk before the call that shows them.
 */
#include "exchange/psstat.h"

#include "exchange/psqueue.h"
#include "exchange/queueguard.h"
#include "host/commandhub/runner.h"
#include "resources/texts/status.h"
#include "tests/fixture/fixture.h"

#include <utility>
#include <vector>

namespace {

class StatusLog : public PayrollTest {
public:
    PSStatusLog status;
};

// The two codes differ in what SetStatus returns, true for PSStatSuccessWithText and false for
// PSStatAborted, but both keep their step, kind and texts against a later status.
TEST_F(StatusLog, AFinalCodeIsNotOverwritten) {
    for (const PSStatErrCode last : {PSStatSuccessWithText, PSStatAborted}) {
        status.Clear();
        EXPECT_EQ(status.SetStatus(PSStepProcessResponses, PSKindResponses, last, "kept", "details"),
                  last == PSStatSuccessWithText);
        // The call returns true although nothing of it is stored. On a cleared log the same code
        // returns false, as checked below, so the result does not tell whether the status was
        // taken over.
        EXPECT_TRUE(status.SetStatus(PSStepReadReply, PSKindNetwork, PSStatNoConnection, "other", "more", "value"));
        EXPECT_EQ(status.GetErrorCode(), last);
        EXPECT_EQ(status.GetStatusDescription(), PSStepProcessResponses);
        EXPECT_EQ(status.GetErrorKind(), PSKindResponses);
        EXPECT_EQ(status.GetInfoString(), "kept");
        EXPECT_EQ(status.GetServerString(), "details");
    }
    status.EnableLogging(true);
    // Clearing removes the final code but leaves logging enabled.
    status.Clear();
    EXPECT_TRUE(status.GetEnableLogging());
    EXPECT_FALSE(status.SetStatus(PSStepReadReply, PSKindNetwork, PSStatNoConnection));
    EXPECT_TRUE(status.SetStatus(PSStepReadReply, PSKindNetwork, PSStatSuccess));
}

TEST_F(StatusLog, TextsAreKeptReplacedOrAppended) {
    status.SetStatus(PSStepProcessResponses, PSKindPayrollData, PSStatRequestRefused, "why", "first");
    // the same detail again
    status.SetStatus(PSStepProcessResponses, PSKindPayrollData, PSStatRequestRefused, "", "first");
    EXPECT_EQ(status.GetInfoString(), "why");
    EXPECT_EQ(status.GetServerString(), "first");
    // The null pointer removes the info text, which the call before had left alone. A new detail
    // goes on a line of its own after the old one, while the repeated "first" was not added twice.
    status.SetStatus(PSStepProcessResponses, PSKindPayrollData, PSStatRequestRefused, nullptr, "second");
    EXPECT_EQ(status.GetInfoString(), "");
    EXPECT_EQ(status.GetServerString(), "first\nsecond");

    status.Clear();
    status.SetStatus(PSStepProcessResponses, PSKindPayrollData, PSStatRequestRefused, std::string(1200, 'i').c_str(),
                     std::string(2996, 's').c_str());
    // The info text is cut from 1200 to 1000 characters.
    EXPECT_EQ(status.GetInfoString().size(), 1000u);
    status.SetStatus(PSStepProcessResponses, PSKindPayrollData, PSStatRequestRefused, "", "abcdef");
    // The details are limited to 3000 characters: 2996, one newline and the first 3 of "abcdef".
    EXPECT_EQ(status.GetServerString(), std::string(2996, 's') + "\nabc");
    status.Clear();
    status.SetStatus(
        PSStepProcessResponses, PSKindPayrollData, PSStatRequestRefused, "", std::string(2997, 's').c_str());
    status.SetStatus(PSStepProcessResponses, PSKindPayrollData, PSStatRequestRefused, "", "abc");
    // At 2997 characters nothing more is added, not even a shortened piece, so the text keeps its
    // length.
    EXPECT_EQ(status.GetServerString().size(), 2997u);
}

TEST_F(StatusLog, EachStatusIsALineInTheLog) {
    status.SetStatus(PSStepReadReply, PSKindNetwork, PSStatNoConnection); // logging is off
    EXPECT_TRUE(log.lines.empty());
    status.Clear();
    status.EnableLogging(true);
    // The percent sign proves that the text is not used as a format: it must come out unchanged.
    status.SetStatus(PSStepReadReply, PSKindNetwork, PSStatNoConnection, "info 100%s", "detail");
    status.SetStatus(PSStepProcessResponses, PSKindExchange, 90); // a code without a text of its own
    status.SetStatus(PSStepNone, PSKindNone, PSStatNothing, nullptr);
    // A heading and one line for each of the first two statuses. The call with PSStatNothing
    // writes no line.
    ASSERT_EQ(log.lines.size(), 3u);
    EXPECT_TRUE(log.lines[0].text.starts_with("\n\nOnline Payroll Session: ["));
    EXPECT_EQ(log.lines[1].text, "Payroll exchange: receiving the reply, network: no connection (network status 8), "
                                 "info 100%s,\ndetail\n");
    // Code 90 leaves no gap between kind and info text. The info text is carried over from the
    // status before, but its detail is not repeated.
    EXPECT_EQ(log.lines[2].text, "Payroll exchange: applying the reply, exchange, info 100%s\n");
}

TEST_F(StatusLog, MessagesFollowTheDisplayLevel) {
    status.SetStatus(PSStepProcessResponses, PSKindPayrollData, PSStatRequestRefused, "Info", "Server", "Value %1");
    // The box joins a sentence for the kind, one for the code, then info, details and value, with
    // blank lines between them. The %1 in the value is not filled in.
    desk.AnswerText("Your payroll data was not accepted.\n\nThe payroll service could not use your request.\n\nInfo\n\n"
                    "Server\n\nValue %1");
    status.ShowStatusMessage();
    status.SetMsgDisplayLevel(PSShowNothing);
    status.ShowStatusMessage();
    EXPECT_EQ(desk.boxes.size(), 1u);

    // Success and cancellation are shown only at the level PSShowAll.
    for (const PSStatErrCode code : {PSStatSuccess, PSStatCancelled, PSStatAborted}) {
        status.Clear();
        status.SetStatus(PSStepProcessResponses, PSKindResponses, code);
        // This first call must show nothing. Three codes with one box each at PSShowAll, plus the
        // box from above, make 4.
        status.SetMsgDisplayLevel(PSShowErrors);
        status.ShowStatusMessage();
        status.SetMsgDisplayLevel(PSShowAll);
        desk.AnswerText(code == PSStatSuccess ? "The exchange with the payroll service is complete."
                                              : "You stopped the exchange with the payroll service.");
        status.ShowStatusMessage();
    }
    EXPECT_EQ(desk.boxes.size(), 4u);
    status.Clear();
    // Here the code alone is not enough for a box, so the count stays at 4.
    status.SetStatus(PSStepProcessResponses, PSKindResponses, PSStatSuccessWithText); // there is no text
    status.ShowStatusMessage();
    EXPECT_EQ(desk.boxes.size(), 4u);
}

TEST_F(StatusLog, GatewayErrorsOfferHelp) {
    std::vector<CommandRun> commands;
    WatchCommands(&commands);
    for (const auto& [code, shown] : {std::pair(PSStatGatewayRefusedRequest, text::RequestRefused),
                                      {PSStatGatewayRejectedClient, text::VersionRefused},
                                      {PSStatGatewayError, text::CannotConnect}}) {
        status.Clear();
        status.SetStatus(PSStepReadReply, PSKindGateway, code, "912345", "Server");
        // The box for a rejected client is answered with Close, the other two with Get Help, which
        // accounts for the two commands counted below.
        desk.Answer(shown, code == PSStatGatewayRejectedClient ? "Close" : "Get Help");
        status.ShowStatusMessage();
    }
    // The vector is local and a failed ASSERT leaves the test at once, so the watch has to end
    // before it.
    WatchCommands(nullptr);
    ASSERT_EQ(commands.size(), 2u);
    EXPECT_EQ(commands[0].name, "vxw:vxhelp");
    EXPECT_EQ(commands[0].arguments.GetString("hapid").str(), "HAP_PAYROLL_SERVICE_CONNECT_ERROR");
}

TEST_F(StatusLog, VendorPaymentsHaveTheirOwnMessage) {
    // No status has been set for vendor payments, so this shows nothing. The accepted send is then
    // shown at the initial level but not at PSShowErrors, and the refusal is shown there too,
    // which makes two boxes.
    status.ShowDD4VStatusMessage();
    status.SetDD4VStatus(PSKindVendorPayments, PSStatVendorPaymentsSent);
    desk.AnswerText("The payroll service accepted the vendor payments and voids of this send.");
    status.ShowDD4VStatusMessage();
    status.SetMsgDisplayLevel(PSShowErrors);
    status.ShowDD4VStatusMessage();
    status.SetDD4VStatus(PSKindVendorPayments, PSStatVendorPaymentsRefused);
    desk.AnswerText("The payroll service did not accept your vendor payments.");
    status.ShowDD4VStatusMessage();
    EXPECT_EQ(desk.boxes.size(), 2u);
}

// The codes are written as numbers, so renumbering a constant makes the test fail. The input is
// added to each failure, as a loop would otherwise not tell which pair was wrong.
TEST_F(StatusLog, ExternalStatusesMapToCodes) {
    // A negative status must map to a failure, not to success: here -1 gets 48, in the next table
    // 33.
    const std::pair<std::int32_t, PSStatErrCode> build[] = {{0, 1}, {1, 45}, {3, 47}, {4, 48}, {-1, 48}};
    for (const auto& [from, to] : build) EXPECT_EQ(PSStatusLog::MapOEBuildToPSStat(from), to) << from;
    const std::pair<std::int32_t, PSStatErrCode> net[] = {{0, 1},   {8, 9},   {10, 13}, {16, 8},  {25, 7}, {26, 32},
                                                          {27, 29}, {29, 30}, {30, 33}, {-1, 33}, {1, 12}, {21, 23}};
    for (const auto& [from, to] : net) EXPECT_EQ(PSStatusLog::MapOENetToPSStat(from), to) << from;
    const std::pair<std::int32_t, PSStatErrCode> parse[] = {{0, 1}, {7, 1}, {5, 41}, {6, 43}, {8, 44}};
    for (const auto& [from, to] : parse) EXPECT_EQ(PSStatusLog::MapOEParseToPSStat(from), to) << from;
    const std::pair<std::int32_t, PSStatErrCode> ofx[] = {
        {0, 1}, {2000, 60}, {2005, 65}, {2014, 66}, {3001, 78}, {3006, 60}, {15500, 59}, {15501, 57}};
    for (const auto& [from, to] : ofx) EXPECT_EQ(PSStatusLog::MapOFXStatusToPSStat(from), to) << from;
    // The pairs probe the edges of the ranges: 900000 to 999999 gives 34, 400000 to 499999 gives
    // 35, and the numbers just outside, 399999 and 1000000, give 36, as does -5.
    const std::pair<std::int64_t, PSStatErrCode> gateway[] = {
        {0, 1}, {900000, 34}, {999999, 34}, {1000000, 36}, {400000, 35}, {499999, 35}, {399999, 36}, {-5, 36}};
    for (const auto& [from, to] : gateway) EXPECT_EQ(PSStatusLog::MapVOZStatusToPSStat(from), to) << from;
}

class StatusOfABakery : public BakeryTest {};

// The status is the same both times. The message depends on whether a queue for a PIN check exists
// while it is shown, so the inner block ends the guard before the second message.
TEST_F(StatusOfABakery, AnAcceptedPinHasItsOwnMessage) {
    PSStatusLog status;
    status.SetStatus(PSStepProcessResponses, PSKindResponses, PSStatSuccess);
    {
        const QueueGuard queue(PinCheckTransfer);
        ASSERT_TRUE(queue);
        desk.AnswerText("Your PIN was accepted.");
        status.ShowStatusMessage();
    }
    desk.AnswerText("The exchange with the payroll service is complete.");
    status.ShowStatusMessage();
}

} // namespace
