// The program with an unreachable or untrusted payroll service, and interactive use at a terminal.
#include "tests/program/program.h"
#include "tests/windows/httpsserver.h"

#include <gmock/gmock.h>

namespace {

using testing::HasSubstr;

class ServiceAway : public ProgramTest {};

TEST_F(ServiceAway, NothingIsSentAndTheReasonIsShown) {
    // This server would answer with 200, so its empty request list at the end shows that the
    // program gave up before it sent a request.
    HttpsServer stranger([](const HttpsServer::Request&, HttpsServer::Wire& wire) {
        wire.Send(HttpsServer::Response(200, "OFX"));
    });
    const struct {
        std::string address;
        const char* why; // and what to do
    } cases[] = {
        {"https://localhost:1/payroll", "The server does not answer. Try again in a few minutes.\n"},
        {stranger.Url("/payroll"), "service. The certificate of the server is not trusted. Check the address"},
        {stranger.Url("/payroll", "http"), "service. The address is not a secure one. PAYROLL_SERVICE must"},
    };
    for (const auto& [address, why] : cases) {
        SCOPED_TRACE(address);
        const Outcome outcome = Run({"send"}, address);
        EXPECT_EQ(outcome.code, 1);
        EXPECT_EQ(outcome.Count(why), 1) << outcome.text;
        // Both sides are true for the closed port and false for the other two cases, so advice to
        // wait cannot slip into an error that waiting does not cure.
        EXPECT_EQ(outcome.Has("in a few minutes"), outcome.Has("does not answer")); // only where waiting can help
        EXPECT_EQ(outcome.Count("could not connect to the payroll service"), 1);
        EXPECT_THAT(outcome.text, testing::EndsWith("\nThe payroll still waits to be sent.\n"));
    }
    EXPECT_TRUE(stranger.Requests().empty());

    // The three failures must leave the paychecks pending, or this send would have none to report.
    const Outcome sent = Run({"send"}); // everything is still pending
    EXPECT_EQ(sent.code, 0);
    EXPECT_THAT(sent.text, testing::ContainsRegex("paychecks +6\n"));
}

using FirstSignOn = TerminalTest;

// Unlike AtTheTerminal, this fixture runs no update beforehand, so the state folder is still empty
// when the PIN is asked for. The last send, without a terminal, succeeds only if the mistyped PIN
// has not got in its way.
TEST_F(FirstSignOn, AMistypedPinDoesNotBecomeTheAccountsPin) {
    Start({"update"});
    ASSERT_TRUE(Shows("PIN of the payroll service"));
    Type("12345678x\n");
    EXPECT_TRUE(Shows("The PIN is wrong.")) << shown;
    EXPECT_EQ(End(), 1);
    EXPECT_EQ(Run({"send"}).code, 0);
}

class AtTheTerminal : public TerminalTest {
public:
    // This has to run before the test body, because Pin() reads a file in the state folder that is
    // not there until the program has run.
    AtTheTerminal() { Run({"update"}); } // makes the company and the PIN
};

TEST_F(AtTheTerminal, AnUpdateAsksForThePin) {
    const struct {
        std::string typed;
        const char* expected;
        std::int32_t code;
    } cases[] = {
        {Pin() + "\n", "The exchange with the payroll service is complete.", 0},
        {"0\n", "The PIN is wrong.", 1},
        {"\n", "Cancelled.", 1},
        {"\x03", "Cancelled.", 1}, // Ctrl-C
    };
    // The cases share one state folder but each has its own process. End() must finish one before
    // the next Start(), which overwrites the terminal and process id and clears the output.
    for (const auto& [typed, expected, code] : cases) {
        SCOPED_TRACE(expected);
        Start({"update"});
        ASSERT_TRUE(Shows("PIN of the payroll service"));
        Type(typed);
        EXPECT_TRUE(Shows(expected)) << shown;
        EXPECT_EQ(End(), code);
        // A terminal echoes what is typed unless the program turns that off, so this also catches
        // an echoed PIN in the first case.
        EXPECT_THAT(shown, testing::Not(HasSubstr(Pin())));
    }
    EXPECT_EQ(Run({"update"}).code, 0); // without a terminal it takes the PIN that is kept
}

TEST_F(AtTheTerminal, OneStepAtATimeTalksToTheService) {
    Start({"update"});
    // Waiting for the prompt makes sure that the first program is already in its step when the
    // second one starts.
    ASSERT_TRUE(Shows("PIN of the payroll service"));
    // Its destructor deletes the shared state folder, so nothing may use that folder after this
    // object is gone.
    SecondTerminal other(state);
    other.Start({"send"});
    EXPECT_TRUE(other.Shows("Another step is talking to the payroll service.")) << other.shown;
    // The PIN lets the first program finish, after which the second goes on by itself and exits
    // with 0.
    Type(Pin() + "\n");
    EXPECT_EQ(End(), 0) << shown;
    EXPECT_EQ(other.End(), 0);
    EXPECT_THAT(other.shown, HasSubstr("\nAll is sent."));
}

TEST_F(AtTheTerminal, CtrlCCancelsASlowExchange) {
    // The kernel completes connections from the listen queue without any accept, so the program
    // connects and then waits for a reply. SOCK_CLOEXEC keeps the socket out of the started
    // program.
    const int listener = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0); // connects but never responds
    sockaddr_in place{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    socklen_t size = sizeof place;
    ASSERT_EQ(bind(listener, reinterpret_cast<sockaddr*>(&place), size), 0);
    ASSERT_EQ(listen(listener, 4), 0);
    // The port was left at zero for bind, so the kernel picked a free one, which is read back here
    // for the address.
    ASSERT_EQ(getsockname(listener, reinterpret_cast<sockaddr*>(&place), &size), 0);
    Start({"update"}, "https://localhost:" + std::to_string(ntohs(place.sin_port)) + "/payroll");
    ASSERT_TRUE(Shows("PIN of the payroll service"));
    Type(Pin() + "\n");
    // Ctrl-C at the PIN prompt prints "Cancelled." instead, so the exchange must be under way
    // before it is typed.
    EXPECT_TRUE(Shows("Sending data...")) << shown; // progress
    Type("\x03");
    EXPECT_TRUE(Shows("You stopped the exchange with the payroll service.")) << shown;
    EXPECT_EQ(End(), 1);
    // Closing the listener any earlier could break the connection and end the exchange without
    // Ctrl-C.
    close(listener);
}

} // namespace
