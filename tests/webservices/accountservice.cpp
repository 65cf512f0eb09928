// The clients of the account service: what they send, when they stop, and what they store.
#include "tests/webservices/accountservice.h"

#include "host/companysettings/prefs.h"
#include "host/filingbridge/subscriptionstatus.h"
#include "host/hostbase/states.h"
#include "host/hostshell/application.h"
#include "host/hostshell/permissions.h"
#include "host/small/tenancy.h"
#include "host/storedsettings/dbpreferences.h"
#include "host/storehost/refuse.h"
#include "host/windows/machine.h"
#include "service/crewlanehelper.h"
#include "service/putils.h"
#include "service/servicerecordchange.h"
#include "tests/fixture/service.h"
#include "webservices/enablesrkviasoaprequest.h"
#include "webservices/ewssoaprequests.h"

#include <fstream>

namespace {

using testing::HasSubstr;
using testing::Not;

using AutoEnabling = AccountServiceTest;
using PortalRequests = AccountServiceTest;

bool AutoEnable(const char* entry = "Menu") { return EnableSrkViaSoapRequest().AutoEnableSrkRequest(entry); }

AccountAtService With(std::string AccountAtService::*field, const char* value, AccountAtService account = {}) {
    account.*field = value;
    return account;
}

std::string Envelope(const std::string& operation, const std::string& request, const std::string& rest) {
    return "<S:Envelope xmlns:S=\"http://schemas.xmlsoap.org/soap/envelope/\" "
           "xmlns:SOAP-ENV=\"http://schemas.xmlsoap.org/soap/envelope/\"><SOAP-ENV:Header/>"
           "<S:Body xmlns:ns2=\"urn:halvern:ews\"><ns2:" +
           operation + "><" + request + "><IpAddress>127.0.0.1</IpAddress><DateTimeStamp>" + GetDateTimeStamp().str() +
           "</DateTimeStamp><PSID>100200301</PSID>" + rest + "</" + request + "></ns2:" + operation +
           "></S:Body></S:Envelope>";
}

TEST_F(AutoEnabling, GivesTheRealmAndAddsTheServiceOnce) {
    StopClockAt(MakeDateFromString("03/04/2025"));
    CSubscriptionStatus::GetInstance()->Set("", "00123-x");
    ASSERT_TRUE(AutoEnable());

    const auto requests = NewRequests();
    ASSERT_EQ(requests.size(), 3u);
    const std::string company = "<Company><EIN>" + GetEmpIDDigits().str() + "</EIN>";
    EXPECT_EQ(requests[0].body, Envelope("Query_Account", "QueryAccountRequest",
                                         company + "</Company><SubscriptionNumber>123</SubscriptionNumber>"));
    EXPECT_EQ(requests[1].body,
              Envelope("Update_Account", "UpdateAccountRequest",
                       company + "<RealmId>R-77a</RealmId><PayrollAdmin><FirstName>Rosa</FirstName><LastName>Albers"
                                 "</LastName><JobTitle></JobTitle><EMail></EMail><WorkPhone></WorkPhone></PayrollAdmin>"
                                 "<MailingAddress><AddressLine1>9 Dock St</AddressLine1><City>Troy</City><State>NY"
                                 "</State><Zip>12180</Zip></MailingAddress><PrimaryPrincipal><FirstName></FirstName>"
                                 "<LastName></LastName><EMail>r@x.test</EMail><WorkPhone></WorkPhone>"
                                 "</PrimaryPrincipal></Company>"));
    EXPECT_EQ(requests[2].body,
              Envelope("Add_Service", "AddServiceRequest",
                       "<Services><Stubrook></Stubrook></Services>\t\t<ForceRandomDollar>false</ForceRandomDollar>"));
    EXPECT_EQ(requests[0].Line(), "POST /EWSAdapter/services/EWSAdapter/v1_10?wsdl= HTTP/1.1");
    EXPECT_THAT(requests[1].head, HasSubstr("Content-Type: text/xml\r\nAuthorization: Bearer giraffe0815\r\n"));
    EXPECT_THAT(requests[2].head, HasSubstr("text/xml\r\nhalvern_autosrksource: VXDT\r\nAuthorization: Bearer"));

    EXPECT_TRUE(IsFeatureAvailable(FeatureSRK2));
    EXPECT_TRUE(IsFeatureAvailable(FeatureCLOUD2));
    std::string stamp;
    DBPreferences::GetCompanyDBPreference("CREWLANEAUTOENABLEDSTAMP", stamp);
    EXPECT_EQ(stamp, "03/04/2025");
    EXPECT_THAT(Tracked(), HasSubstr("PAYROLL_AUTOSRK,UserAction=AUTOENABLESRK,AccessPoint=Menu,"
                                     "PARAMS=REALMID=R-77a; MESSAGE=AutoEnableAttempted; "));

    SetFeatureStatus(FeatureSRK2, ESG_FS_TERMINATED);
    EXPECT_FALSE(AutoEnable());
    EXPECT_EQ(NewOperations(), "");
}

TEST_F(AutoEnabling, RequestsAreWellFormedWhateverTheirValues) {
    char userId[32] = "1<&\"'>2";
    ASSERT_TRUE(ChangeServiceRecord([&](ClassicPayrollService& record) { return record.SetEsWendraUserID(userId); }));
    JoinRealm("3<&\"'>4");
    SetAccount(With(&AccountAtService::lastName, "5&lt;&amp;\"&#39;>6"));
    ASSERT_TRUE(AutoEnable());

    const std::string request = Folder() / "request.xml", output = Folder() / "values.txt";
    const std::string command = "xmllint --xpath 'concat(//PSID, //RealmId, //LastName)' " + request + " >>" + output;
    for (const HttpsServer::Request& sent : NewRequests()) {
        std::ofstream(request) << sent.body;
        EXPECT_EQ(std::system(command.c_str()), 0) << sent.body;
    }
    std::ifstream values(output);
    EXPECT_EQ(std::string(std::istreambuf_iterator<char>(values), {}),
              "1<&\"'>2\n"
              "1<&\"'>23<&\"'>45<&\"'>6\n"
              "1<&\"'>2\n");
}

TEST_F(AutoEnabling, StopsForEachReasonAndTracksIt) {
    using Account = AccountAtService;
    const struct {
        Account account;
        const char* operations;
        std::string reason;
    } cases[] = {
        {With(&Account::queryCode, ""), "Query ", "QueryAccountFailed"},
        {With(&Account::queryCode, "17"), "Query ", "UpdateAccountFailed"},
        {With(&Account::queryCode, codeWithData, With(&Account::addCode, "5")), "Query Update Add ",
         "AddServiceFailed"},
        {With(&Account::pinExists, "false"), "Query ", "PinDoesNotExist"},
        {With(&Account::realm, "R-78"), "Query ", "RealmIdDifferent"},
        {With(&Account::updateCode, "5"), "Query Update ", "UpdateAccountFailed"},
        {With(&Account::updateCode, ""), "Query Update ", "UpdateAccountFailed"},
        {With(&Account::addCode, "5", With(&Account::pinExists, "False")), "Query Update Add ", "AddServiceFailed"},
        {With(&Account::addCode, "", With(&Account::realm, "r-77A")), "Query Add ", "AddServiceFailed"},
        {With(&Account::status, "ACTIVE"), "Query ", "SrkAlreadyActive"},
    };
    for (const auto& one : cases) {
        SCOPED_TRACE(one.reason);
        EXPECT_FALSE(IsFeatureAvailable(FeatureSRK2));
        SetAccount(one.account);
        EXPECT_FALSE(AutoEnable());
        EXPECT_EQ(NewOperations(), one.operations);
        EXPECT_THAT(TrackingLines::All().back().text,
                    HasSubstr("SRKAUTOENABLEDSUCCESS=FALSE; REALMID=R-77a; MESSAGE=" + one.reason + "; "));
    }
    EXPECT_TRUE(log.Has("UpdateRealm: Got an error code:17 during Update Account SOAP Request."));
    EXPECT_TRUE(IsFeatureAvailable(FeatureSRK2));
    EXPECT_FALSE(CrewlaneHelper::IsCompanyAutoEnabledForSRK());
}

TEST_F(AutoEnabling, SendsNothingUnlessEveryConditionHolds) {
    const std::function<void(bool)> obstacles[] = {
        [](bool on) { DBMgr::SetRealmId(on ? "" : realm); },
        [](bool on) { RegisterTenancy(on); },
        [](bool on) { SetConnected(!on); },
        [](bool on) {
            FileSystem::SetRemoteValue({"PayrollAutoEnableCrewlane", "Enabled"}, on ? "0" : "1");
        },
        [](bool on) {
            FileSystem::SetRemoteValue({"PayrollAutoEnableCrewlane", "Menu"}, on ? "0" : "1");
        },
        [](bool on) { SetFeatureStatus(FeatureSRK2, on ? ESG_FS_ACTIVE : ESG_FS_INACTIVE); },
        [](bool on) { SetFeatureStatus(FeatureDD, on ? ESG_FS_INACTIVE : ESG_FS_APPLIED_FOR); },
        [](bool on) { GetApplicationState().multiUser = on; },
        [](bool on) { CloudGate::User().roles[realm] = on ? RealmEmployee : RealmMasterAdmin; },
        [](bool on) { PrefGetPrefHandle()->SetIsAccntntCopy(on); },
    };
    for (const auto& obstacle : obstacles) {
        obstacle(true);
        EXPECT_FALSE(AutoEnable()) << &obstacle - obstacles;
        obstacle(false);
    }
    EXPECT_EQ(NewOperations(), "");
    EXPECT_THAT(Tracked(), Not(HasSubstr("AUTOENABLESRK")));
    EXPECT_TRUE(AutoEnable());
}

TEST_F(AutoEnabling, AStatusCannotAddArguments) {
    SetAccount(With(&AccountAtService::addedStatus, "Active&amp;PSID=1&amp;FeatureStatusTFP=TERMINATED"));
    EXPECT_TRUE(AutoEnable());
    EXPECT_EQ(GetPsid(), "100200301");
    EXPECT_TRUE(IsFeatureAvailable(FeatureTFP));
}

TEST_F(AutoEnabling, StatusesThatCannotBeStoredAreFetchedByTheNextCall) {
    Refuse(StoreOperation::Lock, {}, -1);
    EXPECT_FALSE(AutoEnable());
    ClearRefusals();
    EXPECT_EQ(NewOperations(), "Query Update Add ");
    EXPECT_FALSE(IsFeatureAvailable(FeatureSRK2));

    SetAccount(With(&AccountAtService::status, "Active"));
    AutoEnable();
    EXPECT_EQ(NewOperations(), "Query ");
    EXPECT_TRUE(IsFeatureAvailable(FeatureSRK2));
}

TEST_F(AutoEnabling, AMissingStatusIsAskedForOnLaterDaysUntilTheServiceIsActive) {
    const auto callOn = [this](std::int32_t day) {
        StopClockAt({3, day, 2025});
        EXPECT_FALSE(AutoEnable());
        return NewOperations();
    };
    StopClockAt({3, 4, 2025});
    SetAccount(With(&AccountAtService::addedStatus, ""));
    EXPECT_TRUE(AutoEnable());
    EXPECT_EQ(NewOperations(), "Query Update Add ");
    EXPECT_TRUE(CrewlaneHelper::IsCompanyAutoEnabledForSRK());
    EXPECT_EQ(callOn(4), "");
    EXPECT_EQ(callOn(5), "Query "); // still without the status, and the service is not added again
    EXPECT_EQ(callOn(5), "");

    SetAccount(With(&AccountAtService::status, "Active"));
    EXPECT_EQ(callOn(6), "Query ");
    EXPECT_TRUE(IsFeatureAvailable(FeatureSRK2));
    SetFeatureStatus(FeatureSRK2, ESG_FS_TERMINATED); // by the company
    EXPECT_EQ(callOn(7), "");
}

TEST_F(AutoEnabling, AnAuthorizationOfSeveralLinesIsNotSent) {
    CloudGate::User().header += "\r\nX-Other: 1";
    AutoEnable();
    EXPECT_THAT(NewRequests().at(0).head, Not(HasSubstr("X-Other")));
}

TEST_F(AutoEnabling, ASwitchReplacesTheAddress) {
    FileSystem::SetRemoteValue({"PayrollAutoEnableCrewlane", "EwsAdapterSoapUrl"}, "http://localhost/ews");
    EXPECT_FALSE(AutoEnable());
    EXPECT_EQ(NewOperations(), "");
    EXPECT_TRUE(log.Has("Error in parsing URL"));
}

TEST_F(PortalRequests, TheRealmIsWrittenUnlessTheSwitchSaysToCompare) {
    using Account = AccountAtService;
    const struct {
        const char* force;
        Account account;
        bool result;
        const char* operations;
    } cases[] = {
        {"", With(&Account::realm, "other"), true, "Query Update "},
        {"1", With(&Account::realm, realm), true, "Query Update "},
        {"0", {}, true, "Query Update "},
        {"0", With(&Account::realm, "r-77A"), true, "Query "},
        {"0", With(&Account::realm, "other"), false, "Query "},
        {"", With(&Account::queryCode, "17"), false, "Query "},
        {"", With(&Account::updateCode, "17"), false, "Query Update "},
    };
    CSubscriptionStatus::GetInstance()->Set("Full", "1");
    for (const auto& one : cases) {
        SCOPED_TRACE(&one - cases);
        FileSystem::SetRemoteValue({"Duduruzur", "ForceUpdateRealm"}, one.force);
        SetAccount(one.account);
        EXPECT_EQ(EWSSoapRequests().UpdateRealmInPSP(), one.result);
        EXPECT_EQ(NewOperations(), one.operations);
        SetFeatureStatus(FeatureSRK2, ESG_FS_INACTIVE);
        EXPECT_EQ(EWSSoapRequests().AutoEnableSrkRequest(""), one.result);
        EXPECT_EQ(NewOperations(), std::string(one.operations) + (one.result ? "Add " : ""));
        SetFeatureStatus(FeatureSRK2, ESG_FS_INACTIVE);
    }
    EXPECT_THAT(Tracked(), HasSubstr("GUIDELINE,UserAction=REALM_UPDATE_SUCCESS,AccessPoint=PLUGIN_LEARNMORE,"
                                     "PARAMS=REALM=R-77a;SUBSCRIPTION_TYPE=Full;DDSTATUS=TRUE;"));
    EXPECT_THAT(Tracked(), HasSubstr("CREWLANE_ENABLE_SUCCESS"));

    SetPermission(ProgramFeature::PayrollSetup, 1, false);
    EXPECT_FALSE(EWSSoapRequests().UpdateRealmInPSP());
    EXPECT_EQ(NewOperations(), "");
}

TEST_F(PortalRequests, AnObjectThatIsKeptSendsNothingForTheNextCompany) {
    EWSSoapRequests portal;
    EnableSrkViaSoapRequest enabling;
    JoinRealm("R-78"); // as if another company was opened; the user administers both
    EXPECT_FALSE(enabling.AutoEnableSrkRequest("Menu"));
    EXPECT_FALSE(portal.UpdateRealmInPSP());
    EXPECT_FALSE(portal.AutoEnableSrkRequest(""));
    EXPECT_EQ(NewOperations(), "");
    JoinRealm(realm);
    EXPECT_TRUE(portal.UpdateRealmInPSP());
}

TEST_F(PortalRequests, AnActiveServiceIsStoredAndNotAddedAgain) {
    SetAccount(With(&AccountAtService::status, "Active"));
    EXPECT_TRUE(EWSSoapRequests().AutoEnableSrkRequest(""));
    EXPECT_EQ(NewOperations(), "Query ");
    EXPECT_TRUE(IsFeatureAvailable(FeatureSRK2));
    EXPECT_THAT(Tracked(), HasSubstr("CREWLANE_ENABLED_ON_PSP_BUT_NOT_ON_DT"));
}

TEST_F(PortalRequests, OnlyABlankLegalAddressIsFilledAndOnlyWithAWholeOne) {
    SetFeatureStatus(FeatureSRK2);
    PrefsTag& prefs = *PrefGetPrefHandle();
    const auto sync = [&](const char* zip, const AccountAtService& account) {
        prefs.SetLegalAddr1("");
        prefs.SetLegalAddr2("Rear");
        prefs.SetLegalCity("");
        prefs.SetLegalState({});
        prefs.SetLegalZip(zip);
        EXPECT_TRUE(PrefsWriteAll(PrefGroupCompany));
        SetAccount(account);
        EXPECT_TRUE(EWSSoapRequests().AutoEnableSrkRequest(""));
        return TrackingLines::All().back().text;
    };
    EXPECT_THAT(sync("10013", {}), HasSubstr("LEGAL_ADDRESS_SYNC_FAILED_PARTIAL_ADDRESS_FILLED"));
    EXPECT_EQ(prefs.GetLegalCity(), "");
    EXPECT_THAT(sync("", With(&AccountAtService::address, "<City>Troy</City>")), HasSubstr("INCOMPLETE_DATA_ON_PSP"));
    EXPECT_EQ(prefs.GetLegalCity(), "");

    EXPECT_THAT(sync("", {}), HasSubstr("LEGAL_ADDRESS_SYNC_SUCCESS"));
    Refuse(StoreOperation::Write, {}, -1);
    PrefsWriteAll(PrefGroupCompany); // would discard values that were only set in memory
    ClearRefusals();
    EXPECT_EQ(prefs.GetLegalAddr1().str() + "|" + prefs.GetLegalAddr2().str() + "|" + prefs.GetLegalCity().str() + "|" +
                  prefs.GetLegalZip().str(),
              "9 Dock St||Troy|12180");
    EXPECT_EQ(prefs.GetLegalState(), GetStateTypeFromString("NY"));
}

TEST_F(AccountServiceTest, NoLogOrTrackingLineHoldsTheAuthorizationOrARequest) {
    using Account = AccountAtService;
    for (const Account& account : {With(&Account::queryCode, ""), With(&Account::lastName, "Albers</Broken>"),
                                   With(&Account::updateCode, "5"), With(&Account::addCode, "5"), Account()}) {
        SetAccount(account);
        EWSSoapRequests().UpdateRealmInPSP();
        AutoEnable();
    }
    HttpClient::Fail(HttpTransport);
    EWSSoapRequests().UpdateRealmInPSP();
    for (const HttpsServer::Request& request : NewRequests()) EXPECT_THAT(request.head, HasSubstr(token));

    std::string seen = Tracked();
    for (const Util::LogLine& line : log.lines) seen += line.text + line.check + "\n";
    for (const char* line : {"Added SRK Service", "Error in Loading XML", "Exception = ", "AddServiceFailed"})
        EXPECT_THAT(seen, HasSubstr(line));
    for (const std::string& secret : {std::string(token), GetEmpIDDigits().str(), std::string("Albers")})
        EXPECT_EQ(seen.find(secret), std::string::npos);
}

} // namespace
