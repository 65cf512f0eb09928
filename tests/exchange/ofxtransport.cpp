// Requests to a real server, and the developer tools that show and edit them.
#include "exchange/ofxtransport.h"

#include "exchange/ofxcopies.h"
#include "exchange/payprogd.h"
#include "host/desk/drivers.h"
#include "host/ofxmodel/network.h"
#include "host/small/squeeze.h"
#include "host/windows/http.h"
#include "resources/forms.h"
#include "rules/restrictiongate.h"
#include "tests/fixture/fixture.h"
#include "tests/windows/httpsserver.h"

#include <fstream>
#include <sstream>

namespace {

constexpr char request[] = "<OFX>\n<SIGNONMSGSRQV1>\n<SONRQ>\n<USERID>12345\n<USERPASS>secret77\n</SONRQ>\n"
                           "</SIGNONMSGSRQV1>\n</OFX>\n";

class Session : public PSSessionBase {
public:
    bool RunSession() override { return true; }
};

std::string Decompress(const std::string& compressed) {
    struct Manager : COfxHttpRequestManager {
        OENetAccess* GetNetAccess() override { return nullptr; }
        OENetRequest* GetNetRequest() override { return nullptr; }
    } manager;
    OEBuffer in;
    in.Append(compressed.data(), static_cast<std::uint32_t>(compressed.size()));
    const std::unique_ptr<OEBuffer> out = manager.DeCompressResponse(&in);
    return out ? std::string(out->View()) : "not compressed";
}

class OfxTransport : public BakeryTest {
public:
    OfxTransport() { HttpClient::TrustAuthority(HttpsServer::AuthorityFile()); }

    bool Post(const std::string& url) {
        sent = std::make_unique<OEBuffer>();
        sent->Append(request, sizeof request - 1);
        reply = std::make_unique<OEBuffer>();
        return manager.LoadReplyBuffer(url.c_str(), sent, reply.get(), 20, compress);
    }

    Session session;
    COfxPayrollHttpRequestManager manager{&session};
    std::unique_ptr<OEBuffer> sent, reply;
    bool compress = false;
};

// A header in the server's reply turns compression on, for the next request only.
TEST_F(OfxTransport, TheServerDecidesAboutCompression) {
    std::int32_t count = 0;
    HttpsServer server([&](const HttpsServer::Request&, HttpsServer::Wire& wire) {
        wire.Send(HttpsServer::Response(200, "<OFX>reply</OFX>", ++count % 2 ? "Halvern-VOZ-Compression: 2\r\n" : ""));
    });
    for (const bool requested : {true, false, true}) {
        ASSERT_TRUE(Post(server.Url("/payroll/payrollwebexchange.dll")));
        EXPECT_EQ(compress, requested);
        EXPECT_EQ(reply->View(), "<OFX>reply</OFX>");
    }
    SetCompressionFault(CompressionFault::Fails); // the request is then sent uncompressed
    ASSERT_TRUE(Post(server.Url()));

    const std::vector<HttpsServer::Request> requests = server.Requests();
    ASSERT_EQ(requests.size(), 4u);
    for (const std::size_t plain : {0, 2, 3}) {
        EXPECT_EQ(requests[plain].body, request);
        EXPECT_EQ(requests[plain].head.find("Halvern-VOZ-Compression"), std::string::npos);
        EXPECT_EQ(requests[plain].head.find("halvern_realmid"), std::string::npos); // no user is signed in
    }
    EXPECT_EQ(Decompress(requests[1].body), request);
    EXPECT_NE(requests[1].head.find("Halvern-VOZ-Compression: 2\r\n"), std::string::npos);
    EXPECT_EQ(session.GetPayStatusObj().GetErrorCode(), PSStatSuccess);
    EXPECT_TRUE(log.Has("PS_INFO: Compressed request, old length = "));
}

TEST_F(OfxTransport, RefusedRequestsAreGatewayErrors) {
    struct Case {
        const char* header;
        PSStatErrCode code;
        const char* info;
    };
    const Case cases[] = {
        {"Halvern-VOZ-Status: 912345\r\n", PSStatGatewayRefusedRequest, "912345"},
        {"Halvern-VOZ-Status: 400000\r\n", PSStatGatewayRejectedClient, "400000"},
        {"Halvern-VOZ-Status: 77\r\n", PSStatGatewayError, "77"},
        {"Halvern-VOZ-Status: 0\r\n", PSStatGatewayError, "0"},
        {"Halvern-VOZ-Status: busy\r\n", PSStatGatewayError, "busy"},
        {"", PSStatGatewayError, ""},
    };
    const char* header = "";
    HttpsServer server([&](const HttpsServer::Request&, HttpsServer::Wire& wire) {
        wire.Send(HttpsServer::Response(500, "no", header));
    });
    compress = true;
    for (const Case& one : cases) {
        session.ClearStatus();
        header = one.header;
        EXPECT_FALSE(Post(server.Url()));
        const PSStatusLog& status = session.GetPayStatusObj();
        EXPECT_EQ(status.GetErrorCode(), one.code) << header;
        EXPECT_EQ(status.GetErrorKind(), PSKindGateway);
        EXPECT_EQ(status.GetInfoString(), one.info);
        EXPECT_TRUE(compress); // only a reply changes it
    }
}

TEST_F(OfxTransport, ALostConnectionFails) {
    HttpsServer server([&](const HttpsServer::Request&, HttpsServer::Wire& wire) {
        wire.Send("HTTP/1.1 200 X\r\nContent-Length: 100\r\nConnection: close\r\n\r\n<OFX>half");
    });
    EXPECT_FALSE(Post(server.Url()));
    EXPECT_EQ(session.GetPayStatusObj().GetErrorCode(), PSStatReplyBroken);
    EXPECT_EQ(session.GetPayStatusObj().GetStatusDescription(), PSStepReadReply);
    EXPECT_EQ(reply->GetLength(), 0u);

    HttpClient::Reset(); // the server's certificate is no longer trusted
    for (const std::string& url : {server.Url(), server.Url("/", "http"), std::string()}) {
        session.ClearStatus();
        EXPECT_FALSE(Post(url)) << url;
        EXPECT_EQ(session.GetPayStatusObj().GetErrorCode(), PSStatGatewayError);
    }
    EXPECT_EQ(server.Requests().size(), 1u);
}

// The status log keeps these two codes and returns true for every later status.
TEST_F(OfxTransport, AFailureIsReportedEvenAfterAFinalStatus) {
    for (const PSStatErrCode kept : {PSStatSuccessWithText, PSStatAborted}) {
        session.ClearStatus();
        session.SetStatus(PSStepProcessResponses, PSKindResponses, kept);
        ASSERT_TRUE(manager.GetNetAccess());
        EXPECT_FALSE(manager.ValidNetStatusAfterSend(manager.GetNetRequest(), OENetNoConnection));
        EXPECT_FALSE(manager.ValidNetStatusAfterReply(OENetReplyBroken));
        EXPECT_TRUE(manager.ValidNetStatusAfterReply(OENetGood));
    }
}

TEST_F(OfxTransport, ACancelledSessionPostsNothing) {
    HttpsServer server([](const HttpsServer::Request&, HttpsServer::Wire&) {});
    session.AbortRequest();
    EXPECT_FALSE(Post(server.Url()));
    EXPECT_TRUE(server.Requests().empty());
    EXPECT_EQ(session.GetPayStatusObj().GetErrorCode(), PSStatAborted);
}

TEST_F(OfxTransport, SignedInUsersSendAuthorizationAndRealmHeaders) {
    EXPECT_EQ(SignedInHeaders("Authorization: A b\r\n", "991\n"), "Authorization: A b\r\nhalvern_realmid: 991\r\n");
    EXPECT_EQ(SignedInHeaders("Authorization: A b", ""), "Authorization: A b\r\n");
    EXPECT_EQ(SignedInHeaders("Authorization: A b", "9\r\nX: y"), "Authorization: A b\r\n");
    EXPECT_EQ(SignedInHeaders("Authorization: A\nX: y", "991"), "");
    EXPECT_EQ(SignedInHeaders("", "991"), "");
}

TEST_F(OfxTransport, TheAddressComesFromTheSettingsOrTheCatalogue) {
    WriteFile("VXData.ini", "");
    SetCatalogue("DirectDeposit", "DDEmpPayUrl", "");
    EXPECT_EQ(PayrollExchangeURL(), "");
    WriteFile("VXData.ini", "[Addresses]\nExchangeHost=exchange.example\n");
    EXPECT_EQ(PayrollExchangeURL(), "https://exchange.example/payroll/payrollwebexchange.dll");
    SetCatalogue("DirectDeposit", "DDEmpPayUrl", "https://catalogue.example/dd");
    EXPECT_EQ(PayrollExchangeURL(), "https://catalogue.example/dd");
}

// --- developers

class OfxCopies : public OfxTransport {
protected:
    OfxCopies() : m_former(std::filesystem::current_path()) {
        PSRestrictionsPasswordManager::SetQATest();
        std::filesystem::current_path(Folder());
    }
    ~OfxCopies() override { std::filesystem::current_path(m_former); }

    // Reads and deletes the only copy whose name begins with `start`.
    static std::string TakeCopy(const std::string& start) {
        for (const auto& entry : std::filesystem::directory_iterator(".")) {
            if (!entry.path().filename().string().starts_with(start)) continue;
            std::ifstream file(entry.path(), std::ios::binary);
            std::stringstream text;
            text << file.rdbuf();
            std::filesystem::remove(entry.path());
            return text.str();
        }
        return "no copy";
    }

private:
    std::filesystem::path m_former;
};

TEST_F(OfxCopies, TheRequestIsShownWithoutItsPin) {
    WriteFile("VXData.ini", "[PayrollService]\nDebugShowOFXRequest=Y\n");
    std::filesystem::create_directory("work"); // unlike a drive's root, its path ends without a separator
    std::filesystem::current_path("work");
    HttpsServer server([](const HttpsServer::Request&, HttpsServer::Wire& wire) {
        wire.Send(HttpsServer::Response(200, "<OFX>"));
    });
    const std::string shown = "<OFX>\r\n <SIGNONMSGSRQV1>\r\n  <SONRQ>\r\n   <USERID>12345\r\n   <USERPASS>xxxxxxxx\r\n"
                              "  </SONRQ>\r\n </SIGNONMSGSRQV1>\r\n</OFX>\r\n";
    desk.OnForm(form::OfxView::Id, [&](FormDriver& form) {
        EXPECT_EQ(form.Text(form::OfxView::Title), "OFX Request to Server");
        EXPECT_EQ(form.Text(form::OfxView::Text), shown);
        form.Press(FormButton::Ok);
    });
    ASSERT_TRUE(Post(server.Url()));
    EXPECT_EQ(TakeCopy("Ofx_rq_"), shown);

    desk.OnForm(form::OfxView::Id, [&](FormDriver& form) {
        std::string text = form.Text(form::OfxView::Text);
        text.replace(text.find("12345"), 5, "67890");
        form.Type(form::OfxView::Text, text);
        form.Press(FormButton::Ok);
    });
    ASSERT_TRUE(Post(server.Url()));
    EXPECT_NE(TakeCopy("Ofx_rq_").find("<USERPASS>xxxxxxxx"), std::string::npos);

    std::string edited = request;
    edited.replace(edited.find("12345"), 5, "67890");
    EXPECT_EQ(server.Requests().at(0).body, request);
    EXPECT_EQ(server.Requests().at(1).body, edited);
}

TEST_F(OfxCopies, MaskedSecretsAreRestoredAfterAnEdit) {
    const std::string text = "<A>\n<SSN>900-00-0001\n<NAME>One\n</A>\n<A>\n<SSN>900-00-0002</SSN>\n<NAME>Two\n</A>\n"
                             "<I.PAYSTUBINFO>\n<I.SSN>900-00-0003\n</I.PAYSTUBINFO>\n";
    OEBuffer buffer;
    buffer.Append(text.data(), static_cast<std::uint32_t>(text.size()));
    desk.OnForm(form::OfxView::Id, [&](FormDriver& form) { // deletes the first aggregate
        EXPECT_EQ(form.Text(form::OfxView::Text).find("900-00"), std::string::npos);
        form.Type(form::OfxView::Text,
                  form.Text(form::OfxView::Text).substr(form.Text(form::OfxView::Text).find("</A>") + 6));
        form.Press(FormButton::Ok);
    });
    ShowOfxText(buffer, "Title", "copy.txt");
    EXPECT_EQ(buffer.View(), text.substr(text.find("</A>") + 5));
    EXPECT_EQ(TakeCopy("copy").find("900-00"), std::string::npos);
}

TEST_F(OfxCopies, ALongTextKeepsWhatIsNotShown) {
    std::string text = "<OFX>\n";
    for (std::int32_t i = 0; i < 4000; ++i) text += "<NAME>" + std::to_string(i) + "\n";
    OEBuffer buffer;
    buffer.Append(text.data(), static_cast<std::uint32_t>(text.size()));
    desk.OnForm(form::OfxView::Id, [&](FormDriver& form) {
        EXPECT_EQ(form.Text(form::OfxView::Text).size(), 32000u);
        form.Type(form::OfxView::Text, "<NEW>\r\n" + form.Text(form::OfxView::Text).substr(7));
        form.Press(FormButton::Ok);
    });
    ShowOfxText(buffer, "Title", "copy.txt");
    text.replace(0, 5, "<NEW>");
    EXPECT_EQ(buffer.View(), text);
    EXPECT_EQ(TakeCopy("copy"), text);
}

TEST_F(OfxCopies, TheReplyCanBeReadFromAFile) {
    WriteFile("VXData.ini", "[PayrollService]\nDebugOFXResponseFile=ASK\n");
    desk.OnForm(form::ReplyFile::Id, [](FormDriver& form) {
        EXPECT_EQ(form.Text(form::ReplyFile::FileName), "RS.OFX");
        form.Press(FormButton::Ok);
    });
    EXPECT_TRUE(manager.MaybeGetResponseFileName());
    desk.AnswerText("Couldn't open local OFX response file:\n   [RS.OFX]");
    EXPECT_FALSE(Post("https://nowhere.invalid/"));
    EXPECT_EQ(session.GetPayStatusObj().GetErrorKind(), PSKindResponses);
    WriteFile("RS.OFX", std::string(25000, '<'));
    EXPECT_TRUE(Post("https://nowhere.invalid/"));
    EXPECT_EQ(reply->GetLength(), 25000u);

    desk.OnForm(form::ReplyFile::Id, [](FormDriver& form) { form.Press(FormButton::Cancel); });
    EXPECT_FALSE(manager.MaybeGetResponseFileName());
}

} // namespace
