// The request for a page of the service, in both browsers, and what a page may hand back.
#include "service/genericsubscription.h"

#include "app/example/services.h"
#include "host/commandhub/runner.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/remoteconfig.h"
#include "host/hostshell/permissions.h"
#include "host/small/cloudgate.h"
#include "host/small/eventbeacon.h"
#include "host/storehost/refuse.h"
#include "host/webpane/browser.h"
#include "resources/forms.h"
#include "resources/texts/warnings.h"
#include "service/cefbrowserhandle.h"
#include "service/cloudbridge.h"
#include "service/derozurirav.h"
#include "service/featurestatuschange.h"
#include "service/flexsubs.h"
#include "service/putils.h"
#include "service/viewdatabuffer.h"
#include "tests/fixture/service.h"
#include "tests/service/servicepages.h"

#include <gmock/gmock.h>

#include <stdexcept>

namespace {

using testing::HasSubstr;

constexpr char enrolled[] = "PSID=555000111&ServiceKey=4new&Subtype=1&FeatureStatusDD=APPLIED";

// The parameter says whether the embedded browser is used.
class PageRequest : public ServicePagesTest, public testing::WithParamInterface<bool> {
public:
    PageRequest() {
        FileSystem::SetRemoteValue({"Payroll", "EnableEWSCefMigration"}, GetParam() ? "1" : "0");
        SetPage("https://pay.example/go", "Ein,DesAct,CoLAddr2,Subtype,CoLName");
    }
    void SetPage(const std::string& url, const std::string& params) {
        SetCatalogue("ServiceType4", "ActivationURL", url);
        SetCatalogue("ServiceType4", "ActivationParam", params);
    }
    static std::int32_t Open() { return CGenericSubscription(4, RequestActivation).DoSignup(); }
    static void ExpectNotEnrolled() {
        EXPECT_EQ(GetPsid(), "");
        EXPECT_EQ(GetFeatureActivationStatus(FeatureDD), ESG_FS_INACTIVE);
    }
    static void SignInAs(std::function<std::string()> address) {
        using Text = Util::TString;
        CloudGate::Register();
        CloudGate::User().userId = "ann";
        LibraryTable::Set<void(Text&, Text&, Text&, Text&)>(
            cloudBridge, "GetCoreV2HydrationURL", [address](Text&, Text&, Text&, Text& out) { out = address(); });
    }
};

INSTANTIATE_TEST_SUITE_P(Browsers, PageRequest, testing::Bool());

TEST_P(PageRequest, PostsPersonalDataAndStoresWhatIsHandedBack) {
    HandBack(std::string(enrolled) + "&FeatureStatusXX=ACTIVE&FeatureStatusTFP=SOON&FeatureStatus=ACTIVE");
    EXPECT_EQ(Open(), SignupDone);
    ASSERT_EQ(shown.size(), 1u);
    EXPECT_EQ(shown[0].address, "https://pay.example/go?DesiredAction=ACTIVATE&Subtype=0");
    EXPECT_EQ(shown[0].body, "EIN=13-7654302&CoLegalName=Corner+Garage+LLC");
    EXPECT_EQ(shown[0].arguments.size(), GetParam() ? 7u : 0u);

    CleanUpServiceObjects();
    const ClassicPayrollService& record = *CachedClassicServiceRecord();
    EXPECT_STREQ(record.GetEsWendraUserID(), "555000111");
    EXPECT_STREQ(record.GetEsServiceKey(), "4NEW");
    EXPECT_EQ(record.GetEsAgreementSubType(), 1);
    EXPECT_EQ(record.GetNumFeatures(), 1);
    EXPECT_EQ(GetFeatureActivationStatus(FeatureDD), ESG_FS_APPLIED_FOR);
    EXPECT_EQ(CEFBrowserHandle::Instance()->GetRecord(), nullptr);
}

TEST_P(PageRequest, WithAnActionKeepsEmptyPairsAndCutsNone) {
    const std::string action(5000, 'A');
    EXPECT_EQ(CSignupWithNewAction(action, 4, RequestActivation).DoSignup(), SignupNothingReturned);
    EXPECT_EQ(shown.at(0).address, "https://pay.example/go?DesiredAction=" + action + "&Subtype=0");
    EXPECT_THAT(shown[0].body, HasSubstr("&CoLegalAddress2=&"));
    ExpectNotEnrolled();
    SetPage("https://pay.example/go", "Ein");
    Open();
    EXPECT_EQ(shown.at(1).address, "https://pay.example/go");
}

TEST_P(PageRequest, OnlyAPageOfTheSameHostAndPortHandsDataBack) {
    std::vector<CommandRun> commands;
    WatchCommands(&commands);
    act = [](PageDriver& page) {
        for (const char* address : {"http://pay.example/", "vxw:update_service", "file:///etc/passwd"})
            EXPECT_FALSE(page.GoTo(address)) << address;
        for (const char* other : {"https://other.example/", "https://pay.example:444/",
                                  "https://pay.example.other.example/", "https://pay.example@other.example/"}) {
            EXPECT_TRUE(page.GoTo(other));
            EXPECT_FALSE(page.GoTo(Result(enrolled)));
            EXPECT_TRUE(page.IsOpen()) << other;
        }
        ExpectNotEnrolled();
        page.GoTo("https://PAY.example:443/back");
        page.GoTo(Result(enrolled));
    };
    EXPECT_EQ(Open(), SignupDone);
    WatchCommands(nullptr);
    EXPECT_TRUE(commands.empty());
}

TEST_P(PageRequest, AResultThatCannotBeStoredIsAFailure) {
    for (const std::string& bad : {"PSID=" + std::string(32, '1'), "PSID=1&ServiceKey=" + std::string(20, '4'),
                                   std::string("PSID=1&Subtype=100"), std::string("PSID=1&Subtype=1x")}) {
        HandBack(bad + "&FeatureStatusDD=ACTIVE");
        EXPECT_EQ(Open(), SignupNothingReturned) << bad;
        ExpectNotEnrolled();
    }
    for (const StoreOperation refused : {StoreOperation::Lock, StoreOperation::Write, StoreOperation::End}) {
        for (const char* pairs : {enrolled, "FeatureStatusDD=APPLIED"}) {
            act = [&](PageDriver& page) {
                Refuse(refused, {}, -1);
                page.GoTo(Result(pairs));
                ClearRefusals();
            };
            EXPECT_EQ(Open(), SignupNothingReturned) << pairs;
            ExpectNotEnrolled();
        }
    }
}

TEST_P(PageRequest, UsesTheSignedInAddressOnlyIfItIsSound) {
    SetPage("https://pay.example/go", "Ein");
    const std::function<std::string()> unsound[] = {
        [] { return ""; },
        [] { return "http://id.example/"; },
        [] { return "https://id.example/" + std::string(2048, 'x'); },
        []() -> std::string { throw std::runtime_error("down"); },
    };
    for (const auto& address : unsound) {
        SignInAs(address);
        Open();
        EXPECT_EQ(shown.back().address, "https://pay.example/go");
    }
    SignInAs([] { return "https://id.example/in"; });
    HandBack("");
    EXPECT_EQ(Open(), SignupDone);
    EXPECT_EQ(shown.back().address, "https://id.example/in");
}

TEST_P(PageRequest, IsRefusedWithoutShowingAPage) {
    EXPECT_EQ(CGenericSubscription(0, RequestActivation).DoSignup(), SignupNoService);
    EXPECT_EQ(CGenericSubscription(4, static_cast<FSRequest>(4)).DoSignup(), SignupNoRequest);
    EXPECT_EQ(CGenericSubscription(4, RequestFeatureSync).DoSignup(), EmployeeManagement::CatalogueNoKey);

    VXWebBrowser::SetFault(VXWebBrowser::Fault::NotCreated);
    EXPECT_EQ(Open(), SignupNothingReturned);
    VXWebBrowser::SetFault(VXWebBrowser::Fault::None);

    CleanUpServiceObjects();
    Refuse(StoreOperation::Read, {.table = "raw"}, -1);
    EXPECT_EQ(Open(), SignupNothingReturned);
    ClearRefusals();

    SetConnected(false);
    desk.AllowBoxes();
    EXPECT_EQ(Open(), SignupOffline);
    SetPage("http://pay.example/go", "Ein");
    EXPECT_EQ(Open(), EmployeeManagement::CatalogueAbsent);
    SetServiceKey("7KEY");
    EXPECT_EQ(Open(), SignupExcluded);

    PrefGetPrefHandle()->SetHomeCurrencyIsForeign(true);
    desk.Answer(text::HomeCurrencyNotDollars);
    EXPECT_EQ(CSignupWithNewAction("ACTDD", 4, RequestActivation).DoSignup(), SignupForeignCurrency);
    PrefGetPrefHandle()->SetCurrentFileIsSample(1);
    EXPECT_EQ(Open(), SignupNotAllowed);
    PrefGetPrefHandle()->SetCurrentFileIsSample(0);
    SetLaunchApproval(ProgramFeature::PayrollSetup, false);
    EXPECT_EQ(Open(), SignupNotAllowed);
    EXPECT_TRUE(shown.empty());
}

// What a page hands back to a company with both services.
class PageResult : public BakeryTest {
public:
    PageResult() {
        example::GiveServices();
        GetPPayrollDynPrefs()->SetWendraToken("77");
    }
    static bool Store(const std::string& pairs) { return ProcessSignupRespArgumentsV2(CArguments(pairs)) == 0; }
    static std::string State() {
        const ClassicPayrollService& record = *CachedClassicServiceRecord();
        return record.GetEsServiceKey() + (' ' + std::to_string(record.GetEsAgreementSubType())) + ' ' +
               GetFeatureStatusText(GetFeatureActivationStatus(FeatureTFP)).str() + ' ' +
               GetFeatureStatusText(GetFeatureActivationStatus(FeatureDD)).str() + ' ' +
               GetPPayrollDynPrefs()->GetWendraToken().str();
    }
};

TEST_F(PageResult, OfATaxServiceThatEndsKeepsTheNewPlanAndDirectDeposit) {
    EXPECT_TRUE(Store("ServiceKey=4NEW&Subtype=1&FeatureStatusDD=ACTIVE&FeatureStatusTFP=TERMINATED"));
    EXPECT_EQ(State(), "4NEW 1 TERMINATED ACTIVE 77");
}

TEST_F(PageResult, OfATaxServiceThatEndsLeavesAVerifiedDirectDepositWhatWaits) {
    SetFeatureStatus(FeatureDD, ESG_FS_VERIFIED);
    EXPECT_TRUE(Store("FeatureStatusTFP=TERMINATED"));
    EXPECT_TRUE(State().ends_with(" TERMINATED VERIFIED 77")) << State();
}

TEST_F(PageResult, OfAllServicesThatEndKeepsTheNewPlan) {
    EXPECT_TRUE(Store("ServiceKey=4NEW&Subtype=1&FeatureStatusTFP=NO&FeatureStatusDD=NO"));
    EXPECT_EQ(State(), "4NEW 1 NO NO ");
}

TEST_F(PageResult, IsStoredWholeOrNotAtAll) {
    const std::string before = State();
    std::int32_t failures = 0;
    for (bool stored = false; !stored; ++failures) {
        Refuse(StoreOperation::Write, {}, -1, lockHeldElsewhere, /*skip=*/failures);
        stored = Store("ServiceKey=4NEW&Subtype=1&FeatureStatusDD=ACTIVE&FeatureStatusTFP=TERMINATED&"
                       "FeatureStatusDD4V=ACTIVE");
        ClearRefusals();
        EXPECT_EQ(State(), stored ? "4NEW 1 TERMINATED ACTIVE 77" : before) << failures;
    }
    EXPECT_GT(failures, 3);
}

TEST_F(PageResult, AnOldApplicationDoesNotReplaceAnActiveService) {
    const std::string before = State();
    for (const char* const old : {"FeatureStatusDD=APPLIED", "FeatureStatusTFP=APPLIED", "FeatureStatusTFP=VERIFIED"}) {
        EXPECT_TRUE(Store(old));
        EXPECT_EQ(State(), before) << old;
    }
}

using AccountPages = ServicePagesTest;

TEST_F(AccountPages, AskForTheirActionAndPostThePayDate) {
    HandBack("");
    EXPECT_TRUE(DoResetPin());
    EXPECT_TRUE(DoViewPayroll());
    act = nullptr;
    EXPECT_FALSE(DoViewDdStatus({3, 7, 2025}));
    ASSERT_EQ(shown.size(), 3u);
    EXPECT_EQ(shown[0].Query("DesiredAction"), "RESETPIN");
    EXPECT_EQ(shown[1].Query("DesiredAction"), "VIEWP");
    EXPECT_EQ(shown[2].Query("DesiredAction"), "VIEWDDSTATUS");
    EXPECT_EQ(shown[2].body, "PaycheckDate=03%2F07%2F2025");
}

using EmbeddedBrowser = ServicePagesTest;

TEST_F(EmbeddedBrowser, OpensHttpsOnlyAndTakesNothingBackWithoutARecord) {
    CEFBrowserHandle::Instance()->ExecuteCEF(nullptr, "http://pay.example/", "");
    EXPECT_TRUE(shown.empty());
    FileSystem::SetRemoteValue({"PayrollIEToCEF", "isPTCCEFEnabled"}, "1");
    act = [](PageDriver& page) { page.GoTo(Result(enrolled)); };
    CEFBrowserHandle::Instance()->ExecuteCEF(nullptr, "https://pay.example/", "a=b");
    EXPECT_EQ(shown.at(0).body, "a=b");
    EXPECT_EQ(shown[0].arguments.size(), 10u);
    EXPECT_EQ(TrackingLines::All().back().text, "EVENT=IE2CEF_PTC,ACTION=PTCWORKFLOW,TYPE=,PARAMS=");
    EXPECT_EQ(GetPsid(), "");
}

using DataViewer = GarageTest;

TEST_F(DataViewer, ShowsAParameterOnEachLineAndWritesBackNoMoreThanThereWas) {
    desk.OnForm(form::DataViewer::Id, [](FormDriver& form) {
        EXPECT_EQ(form.Title(), "Request - Payroll Updates Online");
        EXPECT_EQ(form.Text(form::DataViewer::First), "a=1\r\nb=2");
        form.Type(form::DataViewer::First, "a=3\r\nb=456789");
        form.Press(FormButton::Ok);
    });
    char data[] = "a=1&b=2";
    const std::string longText = "line\n" + std::string(40000, '&');
    std::string second = longText;
    ViewDataBuffer(7, "Request", data, second.data());
    EXPECT_STREQ(data, "a=3&b=4");
    EXPECT_TRUE(second == longText);
}

} // namespace
