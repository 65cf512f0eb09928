// What the service's pages check before they show or change anything.
#include "tests/localservice/company.h"

#include <gmock/gmock.h>

namespace {

using testing::HasSubstr;
using testing::Not;
using Status = LocalService::Status;

constexpr char signedIn[] = "Authorization: Bearer 4711";
constexpr char applicant[] = "PSID=&EIN=13-3456712&CoLegalName=%3Cb%3EBluebell";

class Pages : public testing::Test {
protected:
    Pages() { m_service.SignIn(signedIn); }

    HttpReply Request(const std::string& path, const std::string& body = "", const std::string& header = signedIn) {
        HttpRequest request;
        request.method = body.empty() ? "GET" : "POST";
        request.url = m_service.Address(path);
        request.headers = header;
        request.body = body;
        return HttpClient::Send(request);
    }
    // The confirming link of an action's page; "" if it has none.
    std::string LinkOf(const std::string& action, const std::string& body) {
        const std::string page = Request("/pages/activation?DesiredAction=" + action, body).body;
        const std::size_t start = page.find("/pages/confirm");
        return start == page.npos ? "" : page.substr(start, page.find('"', start) - start);
    }
    std::string Confirm(const std::string& action, const std::string& body) {
        const std::string link = LinkOf(action, body);
        return link.empty() ? "no link" : Request(link).Header("Location").value_or("no result");
    }

    ServiceFolder m_folder;
    LocalService m_service{m_folder.path};
};

TEST_F(Pages, ShowAndChangeNothingWithoutTheUsersAuthorization) {
    m_service.SetServices("300400500", Status::Active, Status::No);
    const std::string link = LinkOf("ACTDD", applicant);
    for (const char* header : {"", "Authorization: Bearer 4712"}) {
        const HttpReply page = Request("/pages/account?DesiredAction=VIEWP", "PSID=300400500", header);
        EXPECT_EQ(page.status, 401);
        EXPECT_THAT(page.body, Not(HasSubstr("ACTIVE")));
        EXPECT_EQ(Request(link, "", header).status, 401);
    }
    EXPECT_EQ(Request("/pages/confirm?123").status, 400);
    EXPECT_EQ(m_service.Companies().size(), 1u);
    EXPECT_EQ(Request(link).status, 303);
    EXPECT_EQ(Request(link).status, 400);
    EXPECT_EQ(m_service.Companies().size(), 2u);
}

TEST_F(Pages, RefuseWhatTheLibraryMustNotSend) {
    EXPECT_EQ(Request("/pages/activation?DesiredAction=ACTDD&EIN=13-3456712", applicant).status, 400);
    EXPECT_THAT(Request("/pages/activation?DesiredAction=ACTDD", applicant).body, HasSubstr("&lt;b&gt;Bluebell"));
    for (const char* body : {"EIN=13-345&CoLegalName=B", "EIN=13-3456712", "PSID=../300400500", "PSID=999"})
        EXPECT_EQ(LinkOf("ACTDD", body), "") << body;
    EXPECT_EQ(LinkOf("RESETPIN", applicant), "");
    EXPECT_TRUE(m_service.Companies().empty());
}

TEST_F(Pages, HandBackOnlyTheirOwnStatusAndNeverLowerIt) {
    const std::string first = Confirm("ACTDD", applicant);
    EXPECT_THAT(
        first, testing::MatchesRegex(".*\\?PSID=[0-9]{9}&ServiceKey=4[0-9]+&Subtype=1&FeatureStatusDD=APPLIED"));
    EXPECT_EQ(Confirm("ACTDD", applicant), first);
    const std::pair<const char*, const char*> steps[] = {
        {"ACTDD4V", "no link"},
        {"VBANKTS", "no link"},
        {"VBANKDD", "?FeatureStatusDD=ACTIVE"},
        {"ACTDD", "?FeatureStatusDD=ACTIVE"},
        {"ACTDD4V", "?FeatureStatusDD4V=ACTIVE"},
        {"ACTTS", "?FeatureStatusTFP=APPLIED"},
        {"VBANKTS", "?FeatureStatusTFP=VERIFIED"},
        {"ACTTS", "?FeatureStatusTFP=VERIFIED"},
        {"TAXFORMS", "?"},
    };
    const std::string account = "PSID=" + m_service.Companies().at(0);
    for (const auto& [action, result] : steps)
        EXPECT_THAT(Confirm(action, account), testing::EndsWith(result)) << action;

    m_service.SetServices(m_service.Companies().at(0), std::nullopt, Status::Active); // a page has no activation date
    for (const char* action : {"ACTTS", "VBANKTS"}) EXPECT_EQ(Confirm(action, account), "vxw:payroll_page_result?");
}

// A company that uses the tax service cannot ask to confirm its bank account for direct deposit.
TEST_F(Pages, LeaveNoApplicationForDirectDepositUnconfirmed) {
    const std::string account = "300400500", body = "PSID=" + account;
    for (const Status deposits : {Status::No, Status::Applied}) {
        m_service.SetServices(account, deposits, Status::No);
        EXPECT_EQ(Confirm("ACTTS", body), "no link");
        m_service.SetServices(account, deposits, Status::Active);
        EXPECT_THAT(Confirm("ACTDD", body), testing::EndsWith("FeatureStatusDD=ACTIVE"));
    }
}

// The file of such a company still has the direct deposit that has ended, so it only applies.
TEST_F(Pages, ConfirmDepositsWhenACompanyAppliesASecondTime) {
    const std::string account = "300400500", body = "PSID=" + account;
    m_service.SetServices(account, Status::Terminated, Status::No);
    EXPECT_EQ(Confirm("ACTTS", body), "no link");
    EXPECT_THAT(Confirm("ACTDD", body), testing::EndsWith("FeatureStatusDD=APPLIED"));
    EXPECT_THAT(Confirm("ACTDD", body), testing::EndsWith("FeatureStatusDD=ACTIVE"));
    EXPECT_THAT(Confirm("ACTTS", body), testing::EndsWith("FeatureStatusTFP=APPLIED"));
}

// It may be a backup that lacks what was paid since, so its first update has everything.
TEST_F(Pages, GiveTheAccountBackToACompanyThatHasLeft) {
    Confirm("ACTDD", applicant);
    const std::string account = m_service.Companies().at(0);
    m_service.SetServices(account, Status::Active, Status::Active, "20250301");
    host::Staff(m_service, account).AddEmployee("Ann", "Lee");
    m_service.SetServices(account, Status::Terminated, Status::Terminated);
    EXPECT_THAT(Confirm("ACTDD", applicant), HasSubstr("PSID=" + account));
    const Reply reply = Company(m_service, account).Update();
    ASSERT_TRUE(reply.Update().GetPayrollUpdateData());
    EXPECT_EQ(reply.Update().GetPayrollUpdateData()->GetNumEmployeeMod(), 1u);
}

// The sign-up, which applies for both services, reaches the account that a page has opened.
TEST_F(Pages, ConfirmDepositsAfterASignUpThatWasGivenUp) {
    Confirm("ACTDD", applicant);
    const std::string account = m_service.Companies().at(0);
    m_service.SetPin(account, "pin4711x");
    ASSERT_EQ(Enrol(m_service, "13-3456712"), account);
    m_service.SetServices(account, Status::Applied, Status::Applied);
    EXPECT_THAT(Confirm("ACTDD", applicant), testing::EndsWith("FeatureStatusDD=APPLIED"));
    EXPECT_THAT(Confirm("ACTDD", "PSID=" + account), testing::EndsWith("FeatureStatusDD=ACTIVE"));
}

// After an emergency cancellation its file has no user ID.
TEST_F(Pages, FindTheAccountOfACompanyThatTheProviderHasSubscribed) {
    m_service.Subscribe({.userId = "300400500", .employerId = "13-3456712", .pin = "4711", .services = Status::Active});
    EXPECT_THAT(Confirm("ACTDD", applicant), HasSubstr("PSID=300400500"));
}

// Before that, anybody could have opened the account.
TEST_F(Pages, FindTheAccountOfASignUpOnceItsTaxServiceHasStarted) {
    const std::string account = Enrol(m_service, "13-3456712");
    host::Staff(m_service, account).StartTaxService("2025-04-01");
    EXPECT_THAT(Confirm("ACTDD", applicant), HasSubstr("PSID=" + account));
    const std::string other = Enrol(m_service, "13-7654302");
    EXPECT_THAT(Confirm("ACTDD", "PSID=&EIN=13-7654302&CoLegalName=Bakery"), Not(HasSubstr("PSID=" + other)));
}

} // namespace
