#include "host/small/cloudgate.h"

#include "host/corekit/tstring.h"
#include "host/windows/http.h"
#include "host/windows/libraries.h"
#include "host/windows/results.h"
#include "tests/windows/httpsserver.h"

#include <gtest/gtest.h>

namespace {

class Bridge : public testing::Test {
protected:
    void SetUp() override { CloudGate::Register(); }
    void TearDown() override {
        CloudGate::Reset();
        LibraryTable::Reset();
        HttpClient::Reset();
    }
    template <class Signature>
    std::function<Signature> Entry(const char* name) {
        const LoadedLibrary library("cloudgate.DLL");
        const auto entry = library.Entry<Signature>(name);
        EXPECT_TRUE(entry) << name;
        return entry;
    }
};

TEST_F(Bridge, ReturnsTheSignedInUserAndRefreshesTheHeader) {
    const auto user = Entry<const char*()>("GetIAMUserId");
    const auto header = Entry<std::string(const char*, bool)>("GetOAuth2Header");
    const auto refresh = Entry<bool()>("RefreshOAuth2Header");
    EXPECT_EQ(user(), nullptr);
    EXPECT_EQ(header(nullptr, false), "");
    EXPECT_FALSE(refresh());
    CloudGate::User() = {.userId = "ann", .header = "Authorization: old", .companyId = "77"};
    EXPECT_STREQ(user(), "ann");
    EXPECT_STREQ(Entry<const char*()>("GetPSID")(), "77");
    EXPECT_EQ(header("ann", false), "Authorization: old");
    EXPECT_EQ(header("bob", false), "");
    CloudGate::OnRefresh([] { return std::string("Authorization: new"); });
    EXPECT_TRUE(refresh());
    EXPECT_EQ(header(nullptr, true), "Authorization: new");
    CloudGate::OnRefresh([] { return std::string(); });
    EXPECT_FALSE(refresh());
    EXPECT_EQ(header("", true), "Authorization: new");
}

TEST_F(Bridge, ReturnsRolesByRealm) {
    CloudGate::User().userId = "ann";
    CloudGate::User().roles = {{"r1", RealmMember | RealmCompanyAdmin}, {"r2", RealmEmployee}};
    const auto hasRole = [&](const char* entry, const char16_t* realm) {
        BSTR text = SysAllocString(realm);
        const bool result = Entry<std::uint8_t(BSTR*)>(entry)(&text) != 0;
        SysFreeString(text);
        return result;
    };
    EXPECT_TRUE(hasRole("IsUserAdminOfRealm", u"r1"));
    EXPECT_TRUE(hasRole("IsUserCompanyAdminOfRealm", u"r1"));
    EXPECT_FALSE(hasRole("IsUserMasterAdminOfRealm", u"r1"));
    EXPECT_FALSE(hasRole("IsUserAdminOfRealm", u"r2"));
    EXPECT_TRUE(hasRole("IsUserEmployeeOfRealm", u"r2"));
    EXPECT_TRUE(hasRole("IsUserPartOfRealm", u"r2"));
    EXPECT_FALSE(hasRole("IsUserPartOfRealm", u"r3"));
    EXPECT_FALSE(hasRole("IsUserPartOfRealm", nullptr));
}

TEST_F(Bridge, SendsRequestsOverVerifiedHttps) {
    ASSERT_TRUE(HttpClient::TrustAuthority(HttpsServer::AuthorityFile()));
    HttpsServer server([](const HttpsServer::Request& request, HttpsServer::Wire& wire) {
        wire.Send(HttpsServer::Response(request.Line() == "GET /good HTTP/1.1" ? 200 : 500, "reply"));
    });
    HttpClient::Record(true);
    const auto send =
        Entry<std::int32_t(Util::TString, Util::TString, Util::TString, Util::TString, Util::TString&)>("SendRequest");
    Util::TString reply;
    EXPECT_EQ(send(server.Url("/good"), "", "", "GET", reply), 0);
    EXPECT_EQ(reply.str(), "reply");
    EXPECT_NE(send(server.Url("/bad"), "", "", "GET", reply), 0);
    EXPECT_NE(send(server.Url("/good", "http"), "", "", "GET", reply), 0);
    for (const HttpRequest& request : HttpClient::Sent()) // a send waits for each of them
        EXPECT_LE(request.connectLimit + request.idleLimit, 10'000u);
}

} // namespace
