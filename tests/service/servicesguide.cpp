#include "service/servicesguide.h"

#include "host/corekit/filemonitor.h"
#include "host/corekit/remoteconfig.h"
#include "host/hostshell/tokenstore.h"
#include "host/small/eventbeacon.h"
#include "host/windows/clock.h"
#include "host/windows/paths.h"
#include "resources/messages.h"
#include "service/servicesguidefile.h"
#include "service/signedfile.h"
#include "tests/fixture/fixture.h"

#include <algorithm>
#include <filesystem>
#include <string>
#include <vector>

namespace {

using EmployeeManagement::ServiceLevel;
using EmployeeManagement::ServicesGuide;
using enum EmployeeManagement::CatalogueResult;

constexpr ServiceLevel basic(CWendraAppNum::SERVICE_4, 1);
constexpr ServiceLevel updates(CWendraAppNum::SERVICE_7, 0);
constexpr ServiceLevel disk(CWendraAppNum::SERVICE_8, 0);
constexpr ServiceLevel none;

// A buffer of the smallest size that callers may pass, so that an overrun is detected.
struct Buffer {
    std::vector<char> bytes = std::vector<char>(1000, 'x');
    Buffer() { bytes[1] = 0; }
    operator char*() { return bytes.data(); }
    std::string Text() const { return bytes.data(); }
};

class Catalogue : public PayrollTest {
protected:
    static std::string Path(const std::string& name) { return AppFolder() + "Components\\Payroll\\" + name; }
    // Replaces a file atomically, as an update does.
    void Put(const std::string& name, const std::string& content) {
        WriteFile("Components/Payroll/draft", content);
        std::filesystem::rename(Folder() / "Components/Payroll/draft", Folder() / "Components/Payroll" / name);
        FileSystem::FileMonitor::Poll();
    }
    void Use(const std::string& text) { Put("DEROzurirav.dat", signedfile::Sign(text)); }
};

// The host uses these values as numbers.
static_assert(CatalogueNoKey == -1 && CatalogueFound == 0 && CatalogueNoBuffer == 1 && CatalogueAbsent == 2 &&
              CatalogueUnsigned == 17);
static_assert(RequestSignup == 1 && RequestMaintenance == 2 && RequestFeatureList == 7 && RequestUpgradeList == 8 &&
              RequestCardMaintenance == 10 && RequestPinReset == 11 && RequestPayrollView == 13 &&
              RequestFeatureSync == 14 && RequestDDStatusView == 15);

// Catalogues that were signed elsewhere must stay readable.
TEST(SignedFile, ChecksumMatchesKnownValues) {
    using namespace std::string_view_literals;
    constexpr std::pair<std::string_view, std::int32_t> known[] = {
        {"", 0},
        {"a", 19},
        {"ab", 53},
        {"[A]\nx=1", 357},
        {"[A]\nb=Gr\xC3\xB6\xC3\x9F"
         "e",
         214},
        {"a\r\nb", 145}};
    for (const auto& [text, sum] : known) EXPECT_EQ(signedfile::Checksum(text), sum) << text;
}

TEST_F(Catalogue, IsSignedByItsValueAndBody) {
    const struct {
        std::string what, content;
        bool isSigned;
    } cases[] = {
        {"as it is written", "[Control]\nValue=53\n\nab\n", true},
        {"blanks around the body", "[Control]\nValue=53\n\n \r\n ab \r\n\r\n", true},
        {"Windows line ends in the head", "[Control]\r\nValue=53\r\n\r\nab", true},
        {"a line end in the body", "[Control]\nValue=53\n\na\r\nb", false},
        {"another text", "[Control]\nValue=53\n\nac", false},
        {"a plus sign", "[Control]\nValue=+53\n\nab", false},
        {"a leading zero", "[Control]\nValue=053\n\nab", false},
        {"an empty body", "[Control]\nValue=0\n\n\n", true},
        {"no body", "[Control]\nValue=0\n", false},
        {"no value", "[Control]\nValue=\n\n\n", false},
        {"a zero byte", std::string("[Control]\nValue=53\n\nab\0[Feature_DD]", 36), false},
        {"a 0xFF byte", "[Control]\nValue=53\n\nab\xFF[Feature_DD]", false},
        {"nothing", "", false},
    };
    for (const auto& test : cases) {
        Put("other.dat", test.content);
        EXPECT_EQ(IsFileSignedInternal(Path("other.dat")), test.isSigned) << test.what;
    }
    EXPECT_FALSE(IsFileSignedInternal(Path("missing.dat")));
}

TEST_F(Catalogue, ShipsWithWhatTheServicesNeed) {
    EXPECT_EQ(ServicesGuide::GetESGServiceName(basic), "Basic Payroll");
    EXPECT_TRUE(ServicesGuide::IsFeatureIncluded(basic, FeatureDD));
    EXPECT_FALSE(ServicesGuide::IsFeatureIncluded(basic, FeatureTFP));
    EXPECT_TRUE(ServicesGuide::IsFeatureIncluded({CWendraAppNum::SERVICE_4, 3}, FeatureTFP));
    EXPECT_FALSE(ServicesGuide::GetESGRequestParams(basic, RequestActivation).empty());
    for (const Util::TString& code : ServicesGuide::GetDefinedFeatures()) {
        EXPECT_GE(GetFeatureFromCode(code), 0) << code;
        EXPECT_FALSE(ServicesGuide::GetESGFeatureDescription(GetFeatureFromCode(code)).IsEmpty()) << code;
    }
}

TEST_F(Catalogue, IsTrustedAgainOnceItIsSigned) {
    Use("[ServiceType4_1]\nServiceName=First");
    Buffer out;
    ASSERT_EQ(ServicesGuide::GetESGServiceName(basic, out), CatalogueFound);

    desk.AnswerMessage(message::CatalogueNotGenuine, "", 3);
    Put("DEROzurirav.dat", "[Control]\nValue=1\n\n[ServiceType4_1]\nServiceName=Forged");
    EXPECT_EQ(ServicesGuide::GetESGServiceName(basic, out), CatalogueUnsigned);
    EXPECT_EQ(ServicesGuide::GetESGServiceName(basic, out), CatalogueUnsigned);
    EXPECT_EQ(out.Text(), "First");
    std::filesystem::remove(Folder() / "Components/Payroll/DEROzurirav.dat");
    EXPECT_EQ(ServicesGuide::GetESGServiceName(basic, out), CatalogueUnsigned);

    Use("[ServiceType4_1]\nServiceName=Second");
    EXPECT_EQ(ServicesGuide::GetESGServiceName(basic, out), CatalogueFound);
    EXPECT_EQ(out.Text(), "Second");
}

TEST_F(Catalogue, ReturnsNothingWhileUnsigned) {
    Put("DEROzurirav.dat",
        "[ServiceType4_1]\nServiceName=A\nFeatureList=DD\nServiceExclusions=7\nSignupURL=https://a\n");
    desk.AnswerMessage(message::CatalogueNotGenuine, "", -1);
    Buffer out;
    std::int32_t status = 5;
    std::uint8_t excluded = 5;
    Util::TString url;
    std::set<Util::TString> names;
    EXPECT_EQ(ServicesGuide::GetESGServiceType(none, out), CatalogueUnsigned);
    EXPECT_EQ(ServicesGuide::GetESGServiceCategory(basic), CategoryNone);
    EXPECT_EQ(ServicesGuide::IsESGServiceExcluded(basic, updates, excluded), CatalogueUnsigned);
    EXPECT_EQ(excluded, 5);
    EXPECT_FALSE(ServicesGuide::IsFeatureIncluded(basic, "DD"));
    EXPECT_EQ(ServicesGuide::GetESGRequestURL(basic, RequestFeatureSync, out), CatalogueUnsigned);
    EXPECT_TRUE(ServicesGuide::GetESGRequestParams(basic, RequestFeatureList).empty());
    EXPECT_EQ(ServicesGuide::GetESGRequestParamNames(basic, RequestFeatureList, names), CatalogueUnsigned);
    EXPECT_TRUE(ServicesGuide::GetDefinedFeatures().empty());
    EXPECT_EQ(ServicesGuide::GetESGFeatureDefaultStatus("DD", status), CatalogueUnsigned);
    EXPECT_EQ(status, 0);
    EXPECT_EQ(ServicesGuide::GetFeatureType("ServiceType4_1", "ServiceName", nullptr), CatalogueNoBuffer);
    EXPECT_EQ(ServicesGuide::GetESGNonDDFrequency(), 10u);
    EXPECT_FALSE(ServicesGuide::GetGatewayEmpUrl(url));
    TrackingLines::Clear();
    EXPECT_EQ(ServicesGuide::GetDDepositEmpUrl(), "");
    EXPECT_TRUE(TrackingLines::All().empty());
    EXPECT_EQ(out.Text(), "x");
    EXPECT_EQ(desk.boxes.size(), 12u); // one for each query that reads the file
}

TEST_F(Catalogue, PrefersASignedAlternative) {
    const auto name = [] { return ServicesGuide::GetESGServiceName(basic); };
    const std::string alternative = signedfile::Sign("[ServiceType4_1]\nServiceName=Alternative");
    const auto asNewProcess = [] {
        ServicesGuideFileMonitor::ReleaseMonitor();
        ResetCatalogueChoice();
    };
    Use("[ServiceType4_1]\nServiceName=Regular");
    Put("TSServices.dat", "[ServiceType4_1]\nServiceName=Forged");
    EXPECT_EQ(name(), "Regular");
    Put("TSServices.dat", alternative); // the choice stays
    EXPECT_EQ(name(), "Regular");
    asNewProcess();
    EXPECT_EQ(name(), "Alternative");
    EXPECT_EQ(ServicesGuide::GetServicesGuideFilePath(true).str(), Path("DEROzurirav.dat"));

    Put("TSServices.dat", "[ServiceType4_1]\nServiceName=Forged");
    desk.AnswerMessage(message::CatalogueNotGenuine);
    EXPECT_EQ(name(), "");
}

TEST_F(Catalogue, NamesItsSectionsByLevel) {
    const std::pair<ServiceLevel, const char*> cases[] = {
        {{CWendraAppNum::SERVICE_4, 0}, "4"},     {{CWendraAppNum::SERVICE_4, 25}, "4_25"},
        {{CWendraAppNum::SERVICE_8, 12}, "8_12"}, {{CWendraAppNum::SERVICE_7, 3}, "7"},
        {{CWendraAppNum::SERVICE_13, 0}, "0"},    {none, "0"}};
    for (const auto& [level, suffix] : cases) EXPECT_EQ(ServicesGuide::GetServiceSectionSuffix(level), suffix);
}

TEST_F(Catalogue, ReturnsTheTextsOfALevel) {
    const std::string longest(999, 'n');
    Use("[ServiceType0]\nServiceType=none\nServiceName=none\n[ServiceType4_1]\nServiceName=" + longest +
        "\nBrandName=Mill\nMaintenanceURL=https://a?b\nResetURL=https://reset\n");
    Buffer out;
    EXPECT_EQ(ServicesGuide::GetESGServiceName(basic, out), CatalogueFound);
    EXPECT_EQ(out.Text(), longest);
    EXPECT_EQ(ServicesGuide::GetESGServiceDescription(basic, out), CatalogueAbsent);
    EXPECT_EQ(out.Text(), "");
    EXPECT_EQ(ServicesGuide::GetESGServiceType(none, out), CatalogueFound);
    EXPECT_EQ(out.Text(), "none");
    EXPECT_EQ(ServicesGuide::GetESGServiceName(none, out), CatalogueAbsent);
    EXPECT_EQ(out.Text(), "none"); // left alone
    EXPECT_EQ(log.checks, std::vector<std::string>{"service.GetType() != SERVICE_NONE"});

    const std::tuple<std::int32_t, std::int32_t, const char*> pages[] = {
        {RequestMaintenance, CatalogueFound, "https://a?b"},
        {RequestCardMaintenance, CatalogueFound, "https://a?b"},
        {RequestPayrollView, CatalogueFound, "https://a?b"},
        {RequestDDStatusView, CatalogueFound, "https://a?b"},
        {RequestPinReset, CatalogueFound, "https://reset"},
        {RequestSignup, CatalogueAbsent, ""},
        {RequestFeatureList, CatalogueNoKey, ""},
        {RequestUpgradeList, CatalogueNoKey, ""},
        {RequestFeatureSync, CatalogueNoKey, ""},
        {4, CatalogueNoKey, ""},
        {99, CatalogueNoKey, ""}};
    for (const auto& [request, code, url] : pages) {
        EXPECT_EQ(ServicesGuide::GetESGRequestURL(basic, static_cast<FSRequest>(request), out), code) << request;
        EXPECT_EQ(out.Text(), url) << request;
    }
}

TEST_F(Catalogue, ParsesParameterLists) {
    const auto shown = [this](const std::string& list) {
        SetCatalogue("FeaturesSync", "FeaturesSyncParam", list);
        std::string text;
        for (const auto& [name, value] : ServicesGuide::GetESGParams("FeaturesSync", "FeaturesSyncParam"))
            text += "(" + name + "," + value + ")";
        return text;
    };
    EXPECT_EQ(shown("Pin:,State:0"), "(Pin,)(State,0)");
    EXPECT_EQ(shown("Pin"), "(Pin,)");
    EXPECT_EQ(shown("DD:1"), "(DD,1)");
    EXPECT_EQ(shown("a:b:c , d : e "), "(a,b)(d,e)");
    EXPECT_EQ(shown("a:1,,b:2"), "(a,1)");
    EXPECT_EQ(shown(",b:2"), "(,)(b,2)");
    EXPECT_EQ(shown(""), "");
}

TEST_F(Catalogue, KnowsWhatALevelIncludesAndExcludes) {
    Use("[ServiceType4_1]\nFeatureList=DD:1,TFP\nServiceExclusions=D,,7 , 8\n[ServiceType7]\nServiceExclusions=DE\n"
        "[Feature_DD]\nStatus=2\nType=Online\n[Feature_]\n[Feature_TFP]\nStatus=many\nDescription=Taxes\n");
    EXPECT_TRUE(ServicesGuide::IsFeatureIncluded(basic, "DD"));
    EXPECT_TRUE(ServicesGuide::IsFeatureIncluded(basic, FeatureTFP));
    EXPECT_FALSE(ServicesGuide::IsFeatureIncluded(basic, "EFP"));
    EXPECT_FALSE(ServicesGuide::IsFeatureIncluded(basic, "dd"));
    EXPECT_FALSE(ServicesGuide::IsFeatureIncluded(disk, "DD"));

    const auto excludes = [](const ServiceLevel& level, CWendraAppNum::ServiceType other) {
        std::uint8_t excluded = 5;
        EXPECT_EQ(ServicesGuide::IsESGServiceExcluded(level, {other, 0}, excluded), 0);
        return excluded == 1;
    };
    EXPECT_TRUE(excludes(basic, CWendraAppNum::SERVICE_7));
    EXPECT_TRUE(excludes(basic, CWendraAppNum::SERVICE_8));
    EXPECT_TRUE(excludes(basic, CWendraAppNum::SERVICE_13));
    EXPECT_FALSE(excludes(basic, CWendraAppNum::SERVICE_14));
    EXPECT_TRUE(excludes(updates, CWendraAppNum::SERVICE_13));
    EXPECT_FALSE(excludes(updates, CWendraAppNum::SERVICE_14));
    EXPECT_FALSE(excludes(disk, CWendraAppNum::SERVICE_13));

    EXPECT_EQ(ServicesGuide::GetDefinedFeatures(), (std::vector<Util::TString>{"DD", "", "TFP"}));
    std::int32_t status = 5;
    EXPECT_EQ(ServicesGuide::GetESGFeatureDefaultStatus(FeatureDD, status), CatalogueFound);
    EXPECT_EQ(status, 2);
    EXPECT_EQ(ServicesGuide::GetESGFeatureDefaultStatus(FeatureTFP, status), CatalogueFound);
    EXPECT_EQ(status, 0);
    EXPECT_EQ(ServicesGuide::GetESGFeatureType("DD"), "Online");
    EXPECT_EQ(ServicesGuide::GetESGFeatureDescription(FeatureTFP), "Taxes");
    Buffer out;
    EXPECT_EQ(ServicesGuide::GetESGFeatureInfoLink(FeatureDD, out), CatalogueAbsent);
    EXPECT_EQ(out.Text(), "x");
}

TEST_F(Catalogue, ReturnsTextsAsStrings) {
    Use("[ServiceType4_1]\nServiceFamilyName=Family\nBrandName=Mill\nServiceType=Basic\nServiceDescription=Pays\n"
        "[Feature_DD]\nInfoLink=https://dd\n");
    EXPECT_EQ(ServicesGuide::GetESGServiceFamilyName(basic), "Family");
    EXPECT_EQ(ServicesGuide::GetESGBrandName(basic), "Mill");
    EXPECT_EQ(ServicesGuide::GetESGServiceType(basic), "Basic");
    EXPECT_EQ(ServicesGuide::GetESGServiceDescription(basic), "Pays");
    EXPECT_EQ(ServicesGuide::GetESGFeatureInfoLink(FeatureDD), "https://dd");
    EXPECT_EQ(ServicesGuide::GetESGFeatureInfoLink(FeatureTFP), "");
}

TEST_F(Catalogue, ListsAnyNumberOfFeatures) {
    std::string text;
    for (std::int32_t i = 0; i < 1000; ++i) text += "[Feature_" + std::to_string(i) + "]\n";
    Use(text);
    const std::vector<Util::TString> codes = ServicesGuide::GetDefinedFeatures();
    ASSERT_EQ(codes.size(), 1000u);
    EXPECT_EQ(codes.back(), "999");
}

TEST_F(Catalogue, CachesACategoryForThreeSeconds) {
    Use("[ServiceType4_1]\nServiceCategory=ONLINE\n[ServiceType8]\nServiceCategory=DISK\n"
        "[ServiceType7]\nServiceCategory=Disk");
    const auto at = [](std::int64_t second, const ServiceLevel& level) {
        Clock::Stop(1'800'000'000 + second);
        return ServicesGuide::GetESGServiceCategory(level);
    };
    EXPECT_EQ(at(0, basic), CategoryOnline);
    EXPECT_EQ(at(2, disk), CategoryOnline);
    EXPECT_EQ(at(2, none), CategoryNone);
    EXPECT_EQ(at(3, disk), CategoryDisk);
    EXPECT_EQ(at(1, updates), CategoryNone); // the clock was set back
}

TEST_F(Catalogue, SendsThroughTheGatewayWithItsKey) {
    Use("[DirectDeposit]\nDDEmpPayUrl=https://old/emp\n[DDPayrollService]\nDDEmpPayUrl=https://new/emp?a=1\n"
        "DDVendorPayUrl=https://" +
        std::string(990, 'v'));
    const auto tracked = [](const std::string& server) {
        const auto& lines = TrackingLines::All();
        return std::ranges::any_of(lines, [&](const TrackingLine& line) {
            return line.text.find("REALMID=NoRealm;  SERVER_TYPE=" + server) != std::string::npos;
        });
    };
    SimpleAuthTokenStore& tokens = SimpleAuthTokenStore::GetInstance();
    tokens.Set("PayrollService", {"key s3cret", {}});
    EXPECT_EQ(ServicesGuide::GetDDepositEmpUrl(), "https://old/emp");
    EXPECT_TRUE(tracked("OLD SERVER"));

    FileSystem::SetRemoteValue({"DDPaymentGateway", "ENABLED"}, "1");
    EXPECT_EQ(ServicesGuide::GetDDepositEmpUrl(), "https://new/emp?a=1?s3cret");
    EXPECT_TRUE(tracked("NEW SERVER"));
    tokens.Set("PayrollService", {"key " + std::string(30, 'k'), {}});
    std::vector<char> url(1024, 'x');
    EXPECT_FALSE(ServicesGuide::GetDDeposit4VendorUrl(url.data())) << "address and key do not fit";
    EXPECT_STREQ(url.data(), "");

    for (const char* token : {"", "one", "one two three"}) {
        tokens.Set("PayrollService", {token, {}});
        EXPECT_EQ(ServicesGuide::GetDDepositEmpUrl(), "https://old/emp") << token;
    }
    tokens.Fail(true);
    EXPECT_EQ(ServicesGuide::GetDDepositEmpUrl(), "https://old/emp");
    EXPECT_FALSE(log.Has("s3cret"));
    for (const TrackingLine& line : TrackingLines::All()) EXPECT_EQ(line.text.find("s3cret"), std::string::npos);
}

} // namespace
