// The parameters of the service's pages.
#include "host/companysettings/prefs.h"
#include "host/corekit/remoteconfig.h"
#include "host/hostshell/permissions.h"
#include "host/ledgerentries/account.h"
#include "host/wagecalc/employee.h"
#include "service/identityuserrole.h"
#include "service/servicesurlbuilder.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"

#include <cstring>
#include <string>

namespace {

using namespace EmployeeManagement;
using enum CWendraAppNum::ServiceType;

// Lets the tests compare the parameters of a request as one text. They start from the garage
// company, whose data supplies the expected values.
class RequestParams : public GarageTest {
public:
    // Writes each pair as name=value with a semicolon, in the order GetRequestPairs returns them.
    // A parameter that produces no pair therefore leaves no trace, while one with an empty value
    // shows as "name=;".
    static std::string Filled(const CatalogueParams& params, FSRequest request = RequestActivation,
                              ServiceLevel level = {SERVICE_4, 2}) {
        std::string text;
        for (const auto& [name, value] : UrlBuilder::GetRequestPairs(level, request, params))
            text += name.str() + "=" + value.str() + ";";
        return text;
    }
};

TEST_F(RequestParams, CarryTheCompanysDataOrTheCataloguesDefault) {
    SetServiceKey("4KEY");
    SetFeatureStatus(FeatureDD, ESG_FS_APPLIED_FOR);
    SetFeatureStatus(FeatureCLOUD2);
    // Each row asks for one catalogue name with the default "default". The company's data wins
    // where there is some; otherwise the default is passed on, as for PSID. One name can also give
    // several pairs, like ListSts, or none, like an unknown one. SCMonth ignores the default and
    // stays empty.
    const std::pair<const char*, const char*> cases[] = {
        {"ein", "EIN=13-7654302;"},
        {"CoLName", "CoLegalName=Corner Garage LLC;"},
        {"CoLAddr2", "CoLegalAddress2=default;"},
        {"CoLState", "CoLegalState=NY;"},
        {"CoLEmail", "CoLegalEmail=office@example.com;"},
        {"ListEin", "FID1=13-7654302;"},
        {"NumEin", "NumFID=0;"},
        {"ListSts", "FeatureStatus_DD=APPLIED;FeatureStatus_CLOUD2=ACTIVE;"},
        {"PSID", "PSID=default;"},
        {"ServType", "ST=4;"},
        {"Subtype", "Subtype=2;"},
        {"SCMonth", "SurchargeMonth=;"},
        {"PromoOffr", "OFFERCODE=default;"},
        {"EmpCount", "EmpCount=5;"},
        {"UserName", "UserName=Rosa;"},
        {"TxnType", "TxnType=EV;"},
        {"MultiUserMode", ""},
        {"Unknown", ""},
    };
    for (const auto& [name, pairs] : cases) EXPECT_EQ(Filled({{name, "default"}}), pairs) << name;
    // With an empty level the service type is still sent, as 0, but PSID is dropped even though a
    // default is given.
    EXPECT_EQ(Filled({{"PSID", "x"}, {"ServType", "x"}}, RequestSignup, {}), "ST=0;");
    // Taking away this permission removes the V from the transaction types EV.
    SetPermission(ProgramFeature::VendorPayments, 5, false);
    EXPECT_EQ(Filled({{"TxnType", ""}}), "TxnType=E;");
}

TEST_F(RequestParams, TheActionFollowsRequestAndLevel) {
    const struct {
        FSRequest request;
        ServiceLevel level;
        const char* action;
    } cases[] = {
        {RequestSignup, {SERVICE_4, 0}, "LUNDA"},      {RequestSignup, {SERVICE_4, 2}, "SIGNUP"},
        {RequestSignup, {SERVICE_7, 0}, "PLV"},        {RequestSignup, {SERVICE_8, 0}, "default"},
        {RequestMaintenance, {SERVICE_8, 0}, "MTCE"},  {RequestMaintenance, {}, "default"},
        {RequestPinReset, {SERVICE_4, 1}, "RESETPIN"}, {RequestFeatureList, {SERVICE_4, 1}, "default"},
    };
    // The second number of the level matters too: a sign-up for SERVICE_4 is LUNDA with 0 and
    // SIGNUP with 2. Combinations without an action of their own pass on the catalogue's default.
    for (const auto& [request, level, action] : cases)
        EXPECT_EQ(Filled({{"DesAct", "default"}}, request, level), std::string("DesiredAction=") + action + ";");
}

TEST_F(RequestParams, OnlyActiveBankAccountsInTheHomeCurrencyAreNamed) {
    for (const std::string name : {"Closed", "Euro", "Savings"}) {
        CAccnt account(CAccnt::newRecord);
        account.SetName(name.c_str());
        // Of the three new accounts, Closed drops out as hidden and Euro as foreign. Savings
        // remains beside the company's own Checking, hence a count of 2 and numbers without gaps.
        account.SetIsHidden(name == "Closed");
        account.EditFields().foreignCurrency = name == "Euro";
        account.WriteToDisk(WriteNew);
    }
    PrefGetPrefHandle()->SetUseMultiCurrency(1);
    EXPECT_EQ(Filled({{"NumAccts", ""}, {"VxAccts", ""}}), "NUMACCTS=2;VXAcctName1=Checking;VXAcctName2=Savings;");
}

TEST_F(RequestParams, TheOwnerIsNamedOnlyWithItsSwitch) {
    CPayrollEmployee owner(CPayrollEmployee::newRecord);
    owner.SetName("Olga Ostrow");
    // The qualified call reaches the record of the base class CName, where the first and last
    // names are kept.
    owner.CName::EditFields().first = "Olga";
    owner.CName::EditFields().last = "Ostrow";
    owner.SetEmployeeType(OwnerWithoutPayData);
    owner.WriteToDisk(WriteNew);
    const CatalogueParams names{{"OwnerFirstName", ""}, {"OwnerLastName", ""}};
    FileSystem::SetRemoteValue({"appendOwnerNameInPurchaseURL"}, "1");
    EXPECT_EQ(Filled(names), "OwnerFirstName=Olga;OwnerLastName=Ostrow;");
    // With the switch off the pairs are missing altogether; they are not sent with empty values.
    FileSystem::SetRemoteValue({"appendOwnerNameInPurchaseURL"}, "0");
    EXPECT_EQ(Filled(names), "");
}

TEST_F(RequestParams, TheHostsFormUsesItsBuffersAndRefusesNull) {
    UrlBuilder::NVPairs pairs;
    // value is used in both directions: it brings the default in and takes the result out.
    char name[1000] = "", value[1000] = "default";
    EXPECT_EQ(UrlBuilder::GetRequestValueFromParam({}, RequestNone, &pairs, nullptr, name, value), 1);
    EXPECT_EQ(UrlBuilder::GetRequestValueFromParam({}, RequestNone, &pairs, "Ein", name, value), 0);
    EXPECT_STREQ(name, "EIN");
    EXPECT_STREQ(value, "13-7654302");
    // The refused call with the null name has added nothing, so the list holds just the EIN.
    EXPECT_EQ(pairs.size(), 1u);
}

TEST_F(RequestParams, APairThatDoesNotFitIsLeftOutWhole) {
    char text[maxRequestParamsLength + 1] = "";
    AppendRequestParam(text, "a b", "1&2=+", 0);
    // The separators inside the value are encoded, so they cannot be taken for the start of
    // another pair.
    EXPECT_STREQ(text, "a+b=1%262%3D%2B");
    // The filling is what the limit leaves after the first pair and the three characters "&c=".
    // Since x needs no encoding, its length counts one to one. One character more and the whole
    // pair is left out, with no part of it written; the exact length is accepted.
    const std::string filling(maxRequestParamsLength - std::strlen(text) - std::strlen("&c="), 'x');
    AppendRequestParam(text, "c", (filling + "x").c_str(), 1);
    EXPECT_STREQ(text, "a+b=1%262%3D%2B");
    AppendRequestParam(text, "c", filling.c_str(), 1);
    EXPECT_EQ(std::strlen(text), maxRequestParamsLength);
}

TEST_F(RequestParams, TheListForTheHostSeparatesPersonalPairsAndDropsEmptyOnes) {
    SetFeatureStatus(FeatureDD);
    SetCatalogue("ServiceType7", "StatusParam", "Ein,Track,DesAct,ListSts,PromoSrc:ad");
    // The old content must be replaced, not extended.
    char list[maxRequestParamsLength + 1] = "old", personal[maxRequestParamsLength + 1] = "";
    EXPECT_EQ(ServicesGuide::GetESGRequestParamList({SERVICE_7, 0}, RequestStatus, list, personal), 0);
    EXPECT_STREQ(list, "DesiredAction=STS&SOURCECODE=ad");
    EXPECT_STREQ(personal, "EIN=13-7654302&FeatureStatus_DD=ACTIVE");
    // Without a buffer for personal pairs nothing is lost: they go into the one list, in the order
    // of the catalogue.
    ServicesGuide::GetESGRequestParamList({SERVICE_7, 0}, RequestStatus, list, nullptr);
    EXPECT_STREQ(list, "EIN=13-7654302&DesiredAction=STS&FeatureStatus_DD=ACTIVE&SOURCECODE=ad");
}

TEST_F(RequestParams, OfTheFeatureSyncAreThoseOfTheCompanysOwnLevel) {
    // The company's own level has subtype 1, while the calls below ask with 2. The result must say
    // Subtype=1.
    SetServiceKey("4KEY", 1);
    const std::string filler(500, 'x');
    SetCatalogue("FeaturesSync", "Known", "Subtype,CoLName,PromoOffr:" + filler);
    SetCatalogue("FeaturesSync", "Unknown", "Nothing");
    std::string text;
    // A missing catalogue entry is a failure. An entry naming only unknown parameters succeeds
    // with an empty text.
    EXPECT_FALSE(FeaturesSyncMgr::GetParams({SERVICE_4, 2}, "FeaturesSync", "Absent", text));
    EXPECT_TRUE(FeaturesSyncMgr::GetParams({SERVICE_4, 2}, "FeaturesSync", "Unknown", text));
    EXPECT_EQ(text, "");
    EXPECT_TRUE(FeaturesSyncMgr::GetParams({SERVICE_4, 2}, "FeaturesSync", "Known", text));
    // The default of 500 characters must arrive uncut.
    EXPECT_EQ(text, "Subtype=1&CoLegalName=Corner+Garage+LLC&OFFERCODE=" + filler);
}

} // namespace
