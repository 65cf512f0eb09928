// The SOAP transport: reading replies, and refusing broken ones.
#include "webservices/soaprequesthandler.h"

#include "host/windows/http.h"
#include "host/windows/xml.h"
#include "tests/fixture/fixture.h"
#include "tests/windows/httpsserver.h"

namespace {

const std::string good = "<S:Envelope><S:Body><Code>a&amp;&#66;</Code></S:Body></S:Envelope>";
constexpr char code[] = "//S:Envelope/S:Body/Code";

class SoapTransport : public PayrollTest {
public:
    SoapTransport() { HttpClient::TrustAuthority(HttpsServer::AuthorityFile()); }
};

std::string Repeated(const std::string& text, std::int32_t times) {
    std::string all;
    while (times-- > 0) all += text;
    return all;
}

TEST_F(SoapTransport, WhatFollowsTheEnvelopeIsIgnored) {
    for (const char* rest : {"", "--boundary--", "\r\n<more/>"}) {
        HttpsServer server([&](const auto&, auto& wire) { wire.Send(HttpsServer::Response(200, good + rest)); });
        SoapRequestHandler handler(server.Url(), "", "<x/>");
        EXPECT_EQ(handler.RunSoapRequestAndProcessResponse(), 0) << rest;
        EXPECT_EQ(handler.GetValue(code), "a&B");
        EXPECT_EQ(handler.GetValue("//S:Envelope/Code"), "");
    }
}

TEST_F(SoapTransport, ABrokenReplyFailsAndLeavesNoEarlierValue) {
    const auto reply = [](const std::string& body) { return HttpsServer::Response(200, body); };
    const std::string whole = reply(good);
    const struct {
        const char* name;
        std::string response;
        bool endless = false;
    } cases[] = {
        {"cut connection", whole.substr(0, whole.size() - 5)},
        {"cut text", reply(good.substr(0, good.size() - 5))},
        {"endless", "HTTP/1.1 200 X\r\nConnection: close\r\n\r\n" + good, true},
        {"nested", reply("<S:Envelope>" + Repeated("<a>", 100'000) + Repeated("</a>", 100'000) + "</S:Envelope>")},
        {"document type", reply("<!DOCTYPE x [<!ENTITY e \"0\">]>" + good)},
        {"several lines", reply("<S:Envelope>\n" + good.substr(12))},
        {"empty", reply("")},
        {"fault", HttpsServer::Response(500, good)},
        {"created", HttpsServer::Response(201, good)},
    };
    for (const auto& one : cases) {
        HttpsServer server([&](const auto&, auto& wire) {
            wire.Send(one.response);
            while (one.endless && wire.Send(std::string(65536, ' '))) {
            }
        });
        SoapRequestHandler handler(server.Url(), "", "<x/>"), copy;
        ASSERT_EQ(handler.LoadResponseXml(good), 0);
        ASSERT_EQ(copy.LoadResponseXml(good), 0);
        EXPECT_EQ(handler.RunSoapRequestAndProcessResponse(), 1) << one.name;
        copy = handler;
        EXPECT_EQ(handler.GetValue(code).str() + copy.GetValue(code).str(), "") << one.name;
    }
}

TEST_F(SoapTransport, NothingIsSentWithoutHttpsOrToAnUnknownServer) {
    const TestCertificate stranger("Stranger");
    HttpsServer server(
        [](const auto&, auto& wire) { wire.Send(HttpsServer::Response(200, good)); }, "localhost", stranger);
    for (const char* scheme : {"http", "https"})
        EXPECT_EQ(SoapRequestHandler(server.Url("/", scheme), "", "<x/>").RunSoapRequestAndProcessResponse(), 1);
    EXPECT_TRUE(server.Requests().empty());
    EXPECT_TRUE(log.Has("SoapRequestHandler SendSoapRequest: Error in parsing URL"));
}

TEST_F(SoapTransport, TheParserFillsThePathsThatItFinds) {
    std::map<Util::TString, Util::TString> values{{code, "old"}, {"//None", "kept"}};
    SoapRequestHandler handler;
    EXPECT_EQ(handler.SoapResponseParser("", values), 1);
    EXPECT_EQ(handler.SoapResponseParser("<!DOCTYPE x>" + good, values), 1);
    EXPECT_EQ(values[code], "old");
    EXPECT_EQ(handler.SoapResponseParser(good, values), 0);
    EXPECT_EQ(values[code], "a&B");
    EXPECT_EQ(values["//None"], "kept");

    RefuseXmlDocuments(true);
    EXPECT_LT(handler.SoapResponseParser(good, values), 0);
    EXPECT_LT(handler.LoadResponseXml(good), 0);
    EXPECT_EQ(handler.GetValue(code), "");
}

} // namespace
