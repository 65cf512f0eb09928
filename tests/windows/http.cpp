/*
 * Runs HttpClient against real TLS servers on the loopback address and checks what arrives on the
 * wire as well as what the client reports. A test passes a handler that plays the server's part,
 * sends a request, then compares the reply with the requests the server recorded. Handlers run on
 * the server's thread, so values they share with the test are atomic. Trust, the wait callback and
 * the recording of requests belong to HttpClient as a whole, and proxies come from the
 * environment, so a test that changes them affects later ones unless they are put back.
 */
#include "host/windows/http.h"

#include "tests/windows/httpsserver.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <vector>

namespace {

using Wire = HttpsServer::Wire;
using Request = HttpsServer::Request;

class Http : public testing::Test {
protected:
    // Repeated for each test because HttpClient::Reset, which one of them calls, drops the trusted
    // authority.
    void SetUp() override { ASSERT_TRUE(HttpClient::TrustAuthority(HttpsServer::AuthorityFile())); }
};

// The response is captured by value, since the handler runs on another thread after this function
// has returned.
HttpsServer::Handler Replying(std::string response) {
    return [response](const Request&, Wire& wire) { wire.Send(response); };
}

// Drops the request line, which tests compare separately.
std::string Lines(const std::string& head) { return head.substr(head.find("\r\n") + 2); }

TEST_F(Http, SendsTheRequestUnchangedAndReadsTheReply) {
    HttpsServer server(Replying(HttpsServer::Response(201, "<answer/>", "X-Token: one\r\nX-Empty:\r\n")));
    // Far larger than one 16384-byte read of the server, so the body must arrive in pieces. The
    // zero byte shows that its length is not taken from a terminator.
    std::string body(300000, 'b');
    body[5] = '\0';
    HttpRequest request{"POST", server.Url("/a b?c=d"), "B-Second: 2\r\na-first:  spaced \r\nEmpty:", body};
    const HttpReply reply = HttpClient::Send(request);
    EXPECT_EQ(reply.failure, HttpReplied) << reply.message;
    EXPECT_EQ(reply.status, 201);
    EXPECT_EQ(reply.body, "<answer/>");
    EXPECT_EQ(reply.Header("x-token"), "one");
    EXPECT_EQ(reply.Header("X-EMPTY"), "");
    EXPECT_FALSE(reply.Header("X-Other"));
    ASSERT_EQ(server.Requests().size(), 1u);
    const Request received = server.Requests()[0];
    EXPECT_EQ(received.Line(), "POST /a%20b?c=d HTTP/1.1");
    EXPECT_EQ(received.body, body);
    const std::string host = "Host: " + server.Url("").substr(8) + "\r\n";
    EXPECT_EQ(Lines(received.head), host + "B-Second: 2\r\na-first:  spaced \r\nEmpty:\r\nContent-Length: 300000\r\n");
}

TEST_F(Http, FollowsNoRedirectAndKeepsNoCookie) {
    HttpsServer server(Replying(HttpsServer::Response(302, "", "Location: /other\r\nSet-Cookie: a=b\r\n")));
    EXPECT_EQ(HttpClient::Send({"GET", server.Url()}).status, 302);
    EXPECT_EQ(HttpClient::Send({"GET", server.Url()}).status, 302);
    // Two requests for two calls: following the redirect would have added more. The second would
    // carry the cookie if the first reply's had been stored.
    ASSERT_EQ(server.Requests().size(), 2u);
    EXPECT_EQ(server.Requests()[1].head.find("Cookie"), std::string::npos);
}

TEST_F(Http, RefusesAddressesThatAreNotHttps) {
    HttpsServer server(Replying(HttpsServer::Response(200, "")));
    for (const std::string& url : {server.Url("/", "http"), std::string("ftp://localhost/"), std::string("localhost"),
                                   std::string("https://"), std::string(), std::string("file:///etc/passwd")})
        EXPECT_EQ(HttpClient::Send({"GET", url}).failure, HttpBadAddress) << url;
    EXPECT_TRUE(server.Requests().empty());
}

TEST_F(Http, RefusesForeignCertificatesAndOtherHosts) {
    // One server has the right name but an unknown authority; the other has the trusted authority
    // but a name that differs from the localhost in its address. Either fault alone must stop the
    // request.
    const TestCertificate foreign("Foreign Authority");
    HttpsServer stranger(Replying(HttpsServer::Response(200, "")), "localhost", foreign);
    HttpsServer other(Replying(HttpsServer::Response(200, "")), "other.example");
    for (HttpsServer* server : {&stranger, &other}) {
        const HttpReply reply = HttpClient::Send({"POST", server->Url("/?pin=1234"), "", "secret"});
        EXPECT_EQ(reply.failure, HttpTransport);
        EXPECT_EQ(reply.message, "The certificate of the server is not trusted.");
        EXPECT_EQ(HttpClient::LastProblem(), reply.message);
        // The handshake fails before anything is sent, so neither the body nor the address with
        // its query reaches the server.
        EXPECT_TRUE(server->Requests().empty());
    }
}

TEST_F(Http, DoesNotTrustAMissingOrRemovedAuthority) {
    EXPECT_FALSE(HttpClient::TrustAuthority("/no/such/file.pem"));
    // A file that exists but holds no certificate must be refused too.
    EXPECT_FALSE(HttpClient::TrustAuthority(SOURCE_FOLDER "/CMakeLists.txt"));
    HttpClient::Reset();
    HttpsServer server(Replying(HttpsServer::Response(200, "")));
    EXPECT_EQ(HttpClient::Send({"GET", server.Url()}).failure, HttpTransport);
}

// The status, headers and partial body are kept if the body is truncated, but not if the headers are.
TEST_F(Http, ReturnsTheReceivedPartOfATruncatedReply) {
    struct Case {
        const char* response;
        std::int32_t status;
        const char* body;
    };
    // The first case promises 100 bytes and delivers 4; the second stops in the middle of a header
    // line, so even its status 200 is discarded.
    for (const Case& broken : {Case{"HTTP/1.1 502 Bad\r\nX-Code: 7\r\nContent-Length: 100\r\n\r\npart", 502, "part"},
                               Case{"HTTP/1.1 200 OK\r\nX-Co", 0, ""}, Case{"", 0, ""}}) {
        HttpsServer server(Replying(broken.response));
        const HttpReply reply = HttpClient::Send({"GET", server.Url()});
        EXPECT_EQ(reply.failure, HttpTransport) << broken.response;
        EXPECT_EQ(reply.status, broken.status);
        EXPECT_EQ(reply.body, broken.body);
        EXPECT_EQ(reply.Header("X-Code").has_value(), broken.status == 502);
    }
}

TEST_F(Http, EnforcesTheSizeAndIdleLimits) {
    // No Content-Length is given, so the client cannot reject the reply in advance and has to
    // count what it receives. The loop ends when the client hangs up and Send returns false.
    const HttpsServer::Handler endless = [](const Request&, Wire& wire) {
        wire.Send("HTTP/1.1 200 OK\r\n\r\n");
        while (wire.Send(std::string(10000, 'x'))) {
        }
    };
    const HttpsServer::Handler silent = [](const Request&, Wire& wire) { wire.Wait(60000); }; // ends with the server
    const HttpsServer::Handler slow = [](const Request&, Wire& wire) {
        wire.Send("HTTP/1.1 200 OK\r\nContent-Length: 8\r\n\r\n");
        for (int piece = 0; piece < 8; ++piece) {
            wire.Wait(300);
            wire.Send("x");
        }
    };
    // Shared by the three parts below, each of which changes the address and, from the second on,
    // the idle limit. The size limit stays in force throughout.
    HttpRequest request;
    request.replyLimit = 100000;
    {
        HttpsServer server(endless);
        request.url = server.Url();
        const HttpReply reply = HttpClient::Send(request);
        EXPECT_EQ(reply.failure, HttpTransport);
        EXPECT_EQ(reply.message, "The reply is too long.");
        EXPECT_LE(reply.body.size(), 100000u);
    }
    {
        // Takes longer than the limit, but is never idle that long, except on a busy machine, and there not each time.
        HttpsServer server(slow);
        request.url = server.Url();
        // The eight pauses of 300 ms add up to 2400 ms, beyond the limit of 2000, while each gap
        // stays well below it. A limit on the whole transfer would fail here.
        request.idleLimit = 2000;
        const std::string whole(8, 'x');
        HttpReply reply;
        for (std::int32_t triesLeft = 10; triesLeft > 0 && reply.body != whole; --triesLeft)
            reply = HttpClient::Send(request);
        EXPECT_EQ(reply.body, whole);
    }
    HttpsServer server(silent);
    request.url = server.Url();
    request.idleLimit = 300;
    EXPECT_EQ(HttpClient::Send(request).message, "The time limit was reached.");
}

TEST_F(Http, ReportsProgressWhileIdle) {
    struct Step {
        HttpPhase phase;
        std::uint64_t soFar, total;
    };
    std::vector<Step> steps;
    std::atomic<std::int32_t> reported = 0;
    std::atomic<std::int64_t> silentFor = 0; // milliseconds
    HttpsServer server([&](const Request&, Wire& wire) {
        const auto begin = std::chrono::steady_clock::now();
        // Counted from the current value because reported is not reset between tries. The handler
        // stays silent until 20 more reports have come in, or gives up after 3000 waits of 10 ms,
        // about 30 seconds.
        const std::int32_t wanted = reported + 20;
        for (std::int32_t tries = 0; reported < wanted && tries < 3000; ++tries) wire.Wait(10);
        // Stored before the reply is sent, so the test reads the value of this try once Send has
        // returned.
        silentFor = (std::chrono::steady_clock::now() - begin) / std::chrono::milliseconds(1);
        wire.Send(HttpsServer::Response(200, "done"));
    });
    std::int32_t waits = 0;
    HttpClient::OnWait([&] { ++waits; });
    HttpRequest request{"POST", server.Url(), "", "12345"};
    request.progress = [&](HttpPhase phase, std::uint64_t soFar, std::uint64_t total) {
        steps.push_back({phase, soFar, total});
        ++reported;
        return true;
    };
    constexpr std::int64_t limit = 10000; // five times what it takes on an idle machine
    std::int32_t triesLeft = 5;           // a busy machine does not delay each of them so much
    do {
        steps.clear();
        waits = 0;
        EXPECT_EQ(HttpClient::Send(request).body, "done");
    } while (silentFor >= limit && --triesLeft > 0);
    // The callback refers to the local variable waits and must be removed before that goes out of
    // scope.
    HttpClient::OnWait({});
    EXPECT_LT(silentFor, limit);
    ASSERT_GE(steps.size(), 20u);
    // The wait callback runs once for each progress report.
    EXPECT_EQ(static_cast<std::size_t>(waits), steps.size());
    EXPECT_EQ(steps.front().phase, HttpPhase::Sending);
    EXPECT_EQ(steps.back().phase, HttpPhase::Receiving);
    // The four bytes are the body "done"; the headers are not counted.
    EXPECT_EQ(steps.back().soFar, 4u);
    EXPECT_EQ(steps.back().total, 4u);
    // Phases may repeat but never go back.
    for (std::size_t at = 1; at < steps.size(); ++at) EXPECT_LE(steps[at - 1].phase, steps[at].phase);
}

TEST_F(Http, CancelsWhileIdle) {
    std::atomic<bool> received = false;
    HttpsServer server([&](const Request&, Wire& wire) {
        received = true;
        wire.Wait(60000); // ends with the server
    });
    HttpRequest request{"GET", server.Url()};
    // Returning false cancels. Doing so only after the handler has started makes sure that the
    // request is cancelled while waiting for the reply, not while connecting.
    request.progress = [&](HttpPhase, std::uint64_t, std::uint64_t) { return !received; };
    EXPECT_EQ(HttpClient::Send(request).failure, HttpCancelled);
}

TEST_F(Http, RefusesHeaderInjection) {
    HttpsServer server(Replying(HttpsServer::Response(200, "")));
    // A bare line feed is enough to start a new header on many servers, so it must be refused
    // without contacting this one.
    EXPECT_EQ(HttpClient::Send({"GET", server.Url(), "Authorization: x\nEvil: y"}).failure, HttpTransport);
    EXPECT_TRUE(server.Requests().empty());
}

TEST_F(Http, BypassesTheProxyForLoopback) {
    // Nothing answers at this proxy, so receiving "direct" proves that it was not used.
    setenv("https_proxy", "http://127.0.0.1:1", 1);
    HttpsServer server(Replying(HttpsServer::Response(200, "direct")));
    EXPECT_EQ(HttpClient::Send({"GET", server.Url()}).body, "direct");
    unsetenv("https_proxy");
}

TEST_F(Http, ANameThatOnlyLooksLikeLoopbackUsesTheProxy) {
    // An exclusion list from the environment could bypass the proxy and spoil the test.
    unsetenv("no_proxy");
    unsetenv("NO_PROXY");
    setenv("https_proxy", "http://127.0.0.1:1", 1); // nothing listens there
    // Without the proxy these names would be looked up, and not found.
    for (const char* const url : {"https://127.example.invalid/", "https://127.0.0.1.example.invalid/"})
        EXPECT_EQ(HttpClient::Send({"GET", url}).message, "The server does not answer.") << url;
    unsetenv("https_proxy");
}

TEST_F(Http, FailsOnDemandAndRemembersRequests) {
    HttpClient::Record(true);
    // The next two calls fail with the given code. The third really tries port 1 and fails with a
    // different code, which shows that the count has run out. All three are recorded.
    HttpClient::Fail(HttpNoConnection, 2);
    EXPECT_EQ(HttpClient::Send({"GET", "https://localhost:1/"}).failure, HttpNoConnection);
    EXPECT_EQ(HttpClient::Send({"GET", "https://localhost:1/", "A: b"}).failure, HttpNoConnection);
    EXPECT_EQ(HttpClient::Send({"GET", "https://localhost:1/"}).failure, HttpTransport);
    ASSERT_EQ(HttpClient::Sent().size(), 3u);
    EXPECT_EQ(HttpClient::Sent()[1].headers, "A: b");
}

} // namespace
