// The connection: real posts to a local server, and the test transport that replaces the network.
#include "host/ofxmodel/testhooks.h"
#include "host/windows/http.h"
#include "tests/ofxmodel/sample.h"
#include "tests/windows/httpsserver.h"

#include <gtest/gtest.h>

namespace {

OENetRequest* running = nullptr;
bool cancels = false;
std::vector<OEOpCode> operations;

void RecordOperation(OEOpCode op, void*, void*) {
    if (operations.empty() || operations.back() != op) operations.push_back(op);
    if (cancels && op == OEOpReceiving) running->Abort();
}

class OfxNetwork : public testing::Test {
public:
    void SetUp() override {
        ASSERT_TRUE(HttpClient::TrustAuthority(HttpsServer::AuthorityFile()));
        operations.clear();
        cancels = false;
        access.SetAgentName("exchange");
        access.SetSessionCallback(RecordOperation);
        ASSERT_EQ(access.InitConnection(), OENetGood);
        running = request = access.NewNetRequest();
        request->SetTimeout(20);
        body.Append("<OFX></OFX>", 11);
    }
    void TearDown() override {
        access.DeleteNetRequest(request);
        EXPECT_EQ(OETestHooks::LiveRequests(), 0);
        HttpClient::Reset();
        OETestHooks::Reset();
    }

    ZNXNetAccess access;
    OENetRequest* request = nullptr;
    OEBuffer body, reply;
};

TEST_F(OfxNetwork, PostsWithItsHeaderLinesAndReadsTheReply) {
    HttpsServer server([](const HttpsServer::Request&, HttpsServer::Wire& wire) {
        wire.Send(HttpsServer::Response(200, "<OFX>reply</OFX>", "Halvern-VOZ-Compression: 2\r\n"));
    });
    ASSERT_EQ(request->Post(server.Url("/x").c_str(), &body, "B: 1\r\nA: 2\r\n"), OENetGood);
    OEString header;
    EXPECT_TRUE(request->GetResponseHeader("halvern-voz-compression", header));
    EXPECT_EQ(header, "2");
    EXPECT_EQ(request->ReadReply(&reply), OENetGood);
    EXPECT_EQ(reply.View(), "<OFX>reply</OFX>");
    EXPECT_EQ(access.EndConnection(), OENetGood);
    EXPECT_EQ(operations,
              (std::vector<OEOpCode>{OEOpOpening, OEOpConnecting, OEOpSending, OEOpWaiting, OEOpReceiving, OEOpEnded}));
    const HttpsServer::Request received = server.Requests().at(0);
    EXPECT_EQ(received.body, "<OFX></OFX>");
    const char* const lines = "B: 1\r\nA: 2\r\nContent-Type: application/x-ofx\r\nUser-Agent: exchange\r\n";
    EXPECT_NE(received.head.find(lines), std::string::npos) << received.head;
}

TEST_F(OfxNetwork, FailuresHaveTheirStatus) {
    HttpsServer server([](const HttpsServer::Request& received, HttpsServer::Wire& wire) {
        if (received.Line().find("/refused") != std::string::npos)
            wire.Send(HttpsServer::Response(500, "no", "Halvern-VOZ-Status: 900001\r\n"));
        else wire.Send("HTTP/1.1 200 X\r\nContent-Length: 100\r\nX-Kept: yes\r\nConnection: close\r\n\r\nhalf");
    });
    OEString header;
    EXPECT_EQ(request->Post(server.Url("/refused").c_str(), &body), OENetRefused);
    EXPECT_TRUE(request->GetResponseHeader("Halvern-VOZ-Status", header));
    EXPECT_EQ(header, "900001");
    EXPECT_EQ(request->Post(server.Url("/breaks").c_str(), &body), OENetGood);
    EXPECT_TRUE(request->GetResponseHeader("X-Kept", header));
    EXPECT_EQ(request->ReadReply(&reply), OENetReplyBroken);
    EXPECT_EQ(reply.GetLength(), 0u);
    EXPECT_EQ(request->Post(server.Url("/", "http").c_str(), &body), OENetBadAddress);
    EXPECT_EQ(request->Post("https://localhost:1/", &body), OENetNoConnection);
    HttpClient::Reset(); // the authority is no longer trusted
    EXPECT_EQ(request->Post(server.Url().c_str(), &body), OENetNoConnection);
}

TEST_F(OfxNetwork, AnAbortedRequestStaysAborted) {
    HttpsServer server([](const HttpsServer::Request&, HttpsServer::Wire& wire) {
        wire.Send("HTTP/1.1 200 X\r\nContent-Length: 100\r\n\r\nhalf");
        wire.Wait(10000);
    });
    cancels = true;
    EXPECT_EQ(request->Post(server.Url().c_str(), &body), OENetAborted);
    EXPECT_EQ(request->ReadReply(&reply), OENetAborted);
    EXPECT_EQ(request->Post(server.Url().c_str(), &body), OENetAborted);
    EXPECT_EQ(server.Requests().size(), 1u);
}

TEST_F(OfxNetwork, ATestTransportReplacesTheNetwork) {
    OETestHooks& hooks = OETestHooks::Get();
    hooks.transport = [&](const std::string& url, const std::string&, const std::string&) {
        return OETestReply{.status = url == "good" ? 200 : 404, .headers = {{"A", "b"}}, .body = {"one", "two"}};
    };
    OEBuffer text;
    ASSERT_EQ(OEPayrollBuilder().Build(sample::Exchange(1).get(), &text), OEBuildGood);
    EXPECT_EQ(request->Post("good", &text), OENetGood);
    EXPECT_EQ(request->ReadReply(&reply), OENetGood);
    EXPECT_EQ(reply.View(), "onetwo");
    EXPECT_EQ(request->Post("bad", &body), OENetRefused);
    ASSERT_EQ(hooks.posts.size(), 2u);
    EXPECT_EQ(hooks.posts[0].timeout, 20);
    EXPECT_EQ(hooks.posts[0].Request()->GetRequest(0)->GetNumMessageSet(), 2u);

    hooks.post = 12;
    EXPECT_EQ(request->Post("good", &body), 12);
    hooks.transport = [&](const std::string&, const std::string&, const std::string&) {
        return OETestReply{.body = {"one", "two"}, .between = [&](std::size_t) { request->Abort(); }};
    };
    EXPECT_EQ(request->Post("good", &body), OENetAborted);
}

} // namespace
