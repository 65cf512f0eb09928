// The risk service's session: the device ID, the request, and failures.
#include "webservices/riskengineservice.h"

#include "host/corekit/inifile.h"
#include "host/hostbase/product.h"
#include "host/hostshell/tokenstore.h"
#include "host/windows/libraries.h"
#include "tests/fixture/fixture.h"
#include "webservices/json.h"

namespace {

class RiskSession : public PayrollTest {
public:
    RiskSession() {
        SimpleAuthTokenStore::GetInstance().Set(
            "PayrollBankAccountUpdateService", {"", {{"KountURL", "https://risk.test/session"}, {"MerchantId", "77"}}});
        using Send = std::int32_t(Util::TString, Util::TString, Util::TString, Util::TString, Util::TString&);
        LibraryTable::Set<Send>(
            "cloudgate.dll", "SendRequest",
            [this](Util::TString url, Util::TString, Util::TString, Util::TString method, Util::TString& reply) {
                requests.push_back(method.str() + " " + url.str());
                reply = response;
                return result;
            });
    }

    static std::string GetSession() {
        Util::TString id = "none";
        RiskEngineService().GetKountSessionId(id);
        return id;
    }

    std::vector<std::string> requests;
    std::string response = R"({"kount_session": "s-1"})";
    std::int32_t result = 0;
};

} // namespace

TEST_F(RiskSession, TheDeviceIdIsReused) {
    EXPECT_EQ(GetSession(), "s-1");
    EXPECT_EQ(GetSession(), "s-1");
    const std::string device = ReadSetting(GetVXDataIniFileName(), "PayrollRiskEngine", "DeviceId").value_or("");
    EXPECT_EQ(device.size(), 36u);
    EXPECT_EQ(requests, std::vector<std::string>(2, "GET https://risk.test/session?m=77&k=" + device));
    EXPECT_EQ(LibraryTable::Loads("cloudgate.dll"), LibraryTable::Releases("cloudgate.dll"));
}

TEST_F(RiskSession, AFailureLeavesTheIdUnchanged) {
    const struct {
        const char* response;
        std::int32_t result;
        const char* line;
    } cases[] = {
        {"{}", 0, nullptr},
        {R"({"session": "secret-1"})", 0, "Failed to parse kount response"},
        {"<html>secret-2</html>", 0, "Failed to parse kount response"},
        {R"({"kount_session": "s-1"})", 1, "BankAccountUpdate: Failed to Get Session Id from Kount"},
    };
    for (const auto& one : cases) {
        response = one.response;
        result = one.result;
        log.lines.clear();
        EXPECT_EQ(GetSession(), "none") << one.response;
        EXPECT_EQ(log.Count(Util::LogError), one.line ? 1 : 0);
        EXPECT_TRUE(!one.line || log.Has(one.line));
        EXPECT_FALSE(log.Has("secret"));
    }
    LibraryTable::Remove("cloudgate.dll", "SendRequest");
    EXPECT_EQ(GetSession(), "none");
    SimpleAuthTokenStore::GetInstance().Fail(true);
    EXPECT_EQ(GetSession(), "none");
}

TEST_F(RiskSession, SizeAndDepthOfAReplyAreLimited) {
    const auto nested = [](std::size_t depth) { return std::string(depth, '[') + std::string(depth, ']'); };
    const auto with = [](const std::string& value) { return R"({"kount_session": "s-1", "more": )" + value + "}"; };
    const struct {
        const char* name;
        std::string reply;
        bool accepted;
    } cases[] = {
        {"only opening brackets", std::string(100000, '['), false},
        {"deepest allowed", with(nested(json::depthLimit - 1)), true},
        {"one level deeper", with(nested(json::depthLimit)), false},
        {"brackets in a string", with(R"("\")" + std::string(1000, '[') + '"'), true},
        {"deep after an escaped backslash", with(R"(["\\", )" + nested(100000) + "]"), false},
        {"too long", with('"' + std::string(json::sizeLimit, 'x') + '"'), false},
    };
    for (const auto& one : cases) {
        response = one.reply;
        log.lines.clear();
        EXPECT_EQ(GetSession(), one.accepted ? "s-1" : "none") << one.name;
        EXPECT_EQ(log.Has("Failed to parse kount response"), !one.accepted) << one.name;
    }
}

TEST_F(RiskSession, TheCallersBufferIsNeverOverrun) {
    char id[261];
    id[260] = '#';
    for (const std::size_t length : {259u, 260u}) {
        response = R"({"kount_session": ")" + std::string(length, 'x') + "\"}";
        getSessionId(id);
        EXPECT_EQ(std::string(id).size(), length == 259 ? 259u : 0u);
        EXPECT_EQ(id[260], '#');
    }
}
