// PINs, tax IDs, bank accounts and sign-in tokens are sent only to the service. Whatever happens during a send, none
// may appear in the log, on the screen, in a tracking line or in a file. The same holds for agency sign-ins and tax
// forms; tests/efile/vendorpayments.cpp checks the payments to vendors.
#include "app/example/example.h"
#include "app/example/services.h"
#include "app/host/efiling.h"
#include "app/host/host.h"
#include "exchange/psqueue.h"
#include "exchange/queueguard.h"
#include "host/commandhub/runner.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/corekit/remoteconfig.h"
#include "host/desk/drivers.h"
#include "host/ofxmodel/utility.h"
#include "host/small/cloudgate.h"
#include "host/small/eventbeacon.h"
#include "host/small/remotesession.h"
#include "host/storedsettings/dbpreferences.h"
#include "host/windows/http.h"
#include "host/windows/machine.h"
#include "host/windows/messagequeue.h"
#include "resources/forms.h"
#include "rules/restrictiongate.h"
#include "service/enrolment.h"
#include "service/validate.h"
#include "tests/efile/localengine.h"
#include "tests/exchange/service.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"

#include <fstream>
#include <iterator>
#include <set>
#include <string>
#include <utility>

namespace {

// A distinctive word, so that finding it in the output cannot be chance. Its nine characters match
// the nine x's expected in the first test.
constexpr char pin[] = "zebra4711";

// Gathers in m_seen what a user, a log reader or someone with access to the files could see, and
// then looks for the secrets in it. A test fills secrets from the requests or by hand, and first
// checks that the values were really in use, since a search for values that never occurred would
// prove nothing.
class SecretsTest : public BakeryTest {
public:
    SecretsTest() : m_former(std::filesystem::current_path()) {
        example::GiveServices();
        SetConnected(true);
        // Files written under a relative path now land in the folder that ExpectNoneSeen searches,
        // and the settings file below is found there too.
        std::filesystem::current_path(Folder());
        PSRestrictionsPasswordManager::SetQATest();
        // Adds to the settings already in the file and turns on the diagnostic output, so that
        // there is as much as possible to search.
        std::ofstream("VXData.ini", std::ios::app)
            << "\n[PayrollService]\nSendPayrollErrorLogging=Y\n"
               "DebugShowOFXRequest=Y\nDebugShowOFXResponse=Y\n"
               "DebugSendTestFlag=Y\n";
        desk.AllowBoxes();
        desk.AnswerText("send testing flag", "Yes", -1);
        desk.OnDialog("pin", [](Values& values) {
            values["pin"] = pin;
            return true;
        });
        desk.OnPage([](PageDriver& page) { page.Close(); });
        // Forms have to be read while they are open, as their texts are not among the boxes and
        // pages collected later.
        desk.OnChanged([this](FormDriver& form) { Read(form); });
        desk.OnForm(form::OfxView::Id, [this](FormDriver& form) { // a request or a reply, for developers
            Read(form);
            form.Press(FormButton::Ok);
        });
    }
    ~SecretsTest() override {
        COfxPayrollQueue::DeleteQueue();
        // The current folder belongs to the whole process, so later tests would otherwise start in
        // this one.
        std::filesystem::current_path(m_former);
    }

    // Sends an update request and a data request, then dumps the queue so that this output is
    // searched as well. The status is local, so its texts are saved before it goes.
    void Send() {
        const QueueGuard queue(DefaultTransfer);
        queue->AddPayrollUpdateQueueItem(NormalUpdate);
        queue->GetItem(queue->AddPayrollDataQueueItem(false, false, false, NullDate))->SetState(REQUEST_PENDING);
        PSStatusLog status;
        queue->PSSessionSendRequest(status);
        queue->Dump();
        m_seen += status.GetInfoString() + status.GetServerString();
    }

    // `described` must appear in the output, to prove that the right output was searched.
    void ExpectNoneSeen(const std::string& described) {
        for (const Util::LogLine& line : log.lines) m_seen += line.text + line.check + "\n";
        for (const Box& box : desk.boxes) m_seen += box.caption + box.text + "\n";
        for (const std::string& page : desk.pages) m_seen += page + "\n";
        for (const TrackingLine& line : TrackingLines::All()) m_seen += line.text + "\n";
        for (const auto& file : std::filesystem::recursive_directory_iterator(Folder())) {
            // Files are exempted by name without extension, so "shop" exempts shop.pay and any
            // other file with that stem.
            if (!file.is_regular_file() || unsearched.contains(file.path().stem())) continue;
            std::ifstream text(file.path(), std::ios::binary);
            m_seen.append(std::istreambuf_iterator<char>(text), {});
        }
        EXPECT_NE(m_seen.find(described), std::string::npos) << described;
        for (const auto& [element, value] : secrets)
            EXPECT_EQ(m_seen.find(value), std::string::npos) << element; // prints the element's name, not the secret
        // Lets a test search again with other secrets. Log, boxes, pages and files are collected
        // anew by the next call, but texts read from forms and statuses are not.
        m_seen.clear();
    }

    // Collects the values that were sent in secret elements.
    void GatherSecrets() {
        for (const OETestPost& post : service.Posts()) {
            const std::string& text = post.body;
            // A value has no closing tag to rely on, so it ends at the next tag or line break.
            // "<USERPASS>zebra4711" followed by a line break gives the name USERPASS and the value
            // zebra4711.
            for (std::size_t at = text.find('<'); at != std::string::npos; at = text.find('<', at + 1)) {
                const std::size_t close = text.find('>', at);
                const std::string name = text.substr(at + 1, close - at - 1);
                const std::string value = text.substr(close + 1, text.find_first_of("<\r\n", close) - close - 1);
                // Values of up to four characters are left out, because they could turn up in
                // harmless output by chance.
                if (value.size() > 4 && OETagDictionary::IsSecret(name)) secrets.emplace(name, value);
            }
        }
    }
    bool Knows(const std::string& element) const {
        // The pairs are sorted by element and then by value, so this finds the element's first
        // value if there is one. Otherwise it stops at a later element or at the end, which is why
        // both are checked.
        const auto found = secrets.lower_bound({element, ""});
        return found != secrets.end() && found->first == element;
    }

    FakeService service;
    std::set<std::pair<std::string, std::string>> secrets; // element, value
    std::set<std::string> unsearched;                      // files that may hold them, without their extensions

private:
    void Read(FormDriver& form) {
        for (const std::int16_t object : form.Objects()) m_seen += form.Text(object) + "\n";
    }

    std::filesystem::path m_former;
    std::string m_seen;
};

TEST_F(SecretsTest, AreSentOnlyToTheService) {
    Send();
    // One post for each of the two items that Send queues.
    ASSERT_EQ(service.Posts().size(), 2u);
    GatherSecrets();
    for (const char* const element : {"USERPASS", "RQEIN", "SSN", "BANKID", "ACCTID"})
        EXPECT_TRUE(Knows(element)) << element;
    EXPECT_TRUE(secrets.contains({"USERPASS", pin}));
    // The request does appear in the output, but with the PIN masked.
    ExpectNoneSeen("<USERPASS>xxxxxxxxx");
}

TEST_F(SecretsTest, StayOutOfThePerformanceLines) {
    // Turns on the performance lines, which the expected text below then proves to have been
    // written.
    WriteFile("Components/Payroll/PAYSTAT.DAT", "[PayrollPerformance]\nEnablePerformanceMonitor=1\n");
    Send();
    GatherSecrets();
    EXPECT_TRUE(Knows("SSN"));
    ExpectNoneSeen("numberOfPendingEmployees_Ofx=8");
}

TEST_F(SecretsTest, ThePinCheckShowsThePinNowhere) {
    // Signs on through the validator instead of Send, so the PIN takes another route to the
    // service.
    EXPECT_TRUE(VexleyValidator().AuthenticateIfValidPayrollUser(DDBankAdd));
    GatherSecrets();
    EXPECT_TRUE(secrets.contains({"USERPASS", pin}));
    ExpectNoneSeen("Status=DD_SE_Success");
}

// A damaged reply is described to the user and in the log, and may contain secrets.
TEST_F(SecretsTest, StayOutOfReportsOfABadReply) {
    const std::string person = "<EMPID>1<SSN>900-11-2233<EMPDIRDEP><DIRDEPACCT><BANKACCTTO><BANKID>011000015"
                               "<ACCTID>5566778899</BANKACCTTO></DIRDEPACCT></EMPDIRDEP>";
    const std::string changes = "<PAYROLLUPDATEDATA><EMPMOD>" + person + "</EMPMOD></PAYROLLUPDATEDATA>";
    // Listed by hand, because these values arrive in the reply and GatherSecrets reads only what
    // was posted.
    secrets = {{"PIN", pin}, {"SSN", "900-11-2233"}, {"BANKID", "011000015"}, {"ACCTID", "5566778899"}};
    for (const std::string& more : {
             changes,                                                                              // cannot be applied
             "<PAYROLLUPDATEDATA><EMPMOD>" + person + "<DTHIRE>soon</EMPMOD></PAYROLLUPDATEDATA>", // unreadable
             "<PAYROLLUPDATEDATA><EMPMOD>" + person,                                               // cut off
             "<EMPMOD>" + person + "</EMPMOD>" + changes,     // not allowed at this position
             "</PAYROLLUPDATERS><PAYROLLUPDATERS>" + changes, // incomplete, and not requested
         }) {
        // Names the damaged reply in the report if a check fails during its round.
        SCOPED_TRACE(more);
        service.more = more;
        Send();
    }
    EXPECT_GE(service.Posts().size(), 5u);
    // A single search covers the output of all five replies, since nothing is cleared between the
    // rounds.
    ExpectNoneSeen("Error in OFX Response: ");
}

TEST_F(SecretsTest, TheSignInTokenIsKeptSecret) {
    CloudGate::Register();
    CloudGate::User() = {.userId = "ann", .header = "Authorization: Bearer giraffe0815", .companyId = "77"};
    FileSystem::SetRemoteValue({"NonDD", "EnabledV2"}, "1");
    DBPreferences::SetCompanyDBPreference("NON_DD_ELIGIBLE", "1");
    // The loop variable hides the member service, which is meant again after the loop.
    for (const FSFeature service : {FeatureDD, FeatureTFP}) SetFeatureStatus(service, ESG_FS_INACTIVE);
    SetFeatureStatus(FeatureCLOUD2);
    Send();
    ASSERT_FALSE(service.Posts().empty());
    // Proves that the token was really sent before the search shows that it is seen nowhere else.
    EXPECT_NE(service.Posts()[0].headers.find("giraffe0815"), std::string::npos);
    secrets = {{"Authorization", "giraffe0815"}};
    ExpectNoneSeen("<OAUTH2>");
}

TEST_F(SecretsTest, NoLineHoldsTheAddressOrTheBodyOfAPage) {
    CloudGate::Register();
    CloudGate::User() = {.userId = "ann", .header = "Authorization: Bearer giraffe0815", .companyId = "77"};
    FileSystem::SetRemoteValue({"PayrollIEToCEF", "isPTCCEFEnabled"}, "1");
    SetPINSignature("okapi1234");
    SetCatalogue("ServiceType4_3", "ActivationParam", "DesAct,PinSignature,Ein,CoLAddr1");
    std::string requests;
    // Replaces the handler from the constructor, which just closes pages. This one notes what each
    // page was asked to load and then follows two links with secrets of their own.
    desk.OnPage([&](PageDriver& page) {
        requests += page.Address() + page.Body();
        page.GoTo("http://other.example/?tapir5678");
        page.GoTo("vxw:payroll_page_result?ServiceKey=4LEMUR9012&Subtype=bad");
    });
    // Activation is tried with the setting off and on. Both attempts end without success, as the
    // handler answers with a bad result.
    for (const char* embedded : {"0", "1"}) {
        FileSystem::SetRemoteValue({"Payroll", "EnableEWSCefMigration"}, embedded);
        EXPECT_FALSE(DoDDActivate());
    }
    ExecuteCommand(CCommandAndArgs("vxw:beyond_payroll_generic_web?ap=WC"));
    MessageQueue::RunWaiting();
    // Two pages from the activations and one from the command, which is opened by the time the
    // waiting messages have run.
    ASSERT_EQ(desk.pages.size(), 3u);
    desk.pages.clear(); // the browser itself gets the address

    secrets = {{"action", "DesiredAction=ACTDD"},
               {"PinSignature", "okapi1234"},
               {"EIN", "13-4567809"},
               {"street", "10+Mill+Street"},
               {"offer", "CoLegalState=NY"}};
    for (const auto& [name, value] : secrets) EXPECT_NE(requests.find(value), std::string::npos) << name;
    // Added after the loop because they are not looked for in the recorded requests: two come from
    // the links in the handler, one from the signed-in user.
    secrets.insert({{"link", "tapir5678"}, {"ServiceKey", "4LEMUR9012"}, {"Authorization", "giraffe0815"}});
    ExpectNoneSeen("EVENT=IE2CEF_PTC");
}

// Works with a second company and a local engine. The sign-in must be unreadable even in the
// company file, so the test searches twice: first all files for the sign-in, then all but the
// stores for the tax data.
TEST_F(SecretsTest, TaxPaymentsAndFormsShowNoneAndTheSignInIsStoredEncrypted) {
    const std::string userId = example::bookshopSubscription.userId;
    host::CloseCompany();
    host::LocalService engine((Folder() / "service").string());
    MakeEFilingBookshop((Folder() / "shop.pay").string(), engine);
    desk.OnDialog("agency_sign_in", [](Values& values) {
        // The remember mark is what lets the last payment go through without another dialog.
        values = {{"user", "lantern-clerk"}, {"password", "heron-4711"}, {"remember", "1"}};
        return true;
    });

    HttpClient::Record(true);
    engine.Misbehave("wrong-pin");
    engine.Misbehave("several");
    EXPECT_FALSE(host::EFiling().Pay(host::FindTaxKind("federal")));
    EXPECT_TRUE(host::EFiling().File(*host::FindTaxFormKind("941"), /*withPayment=*/false));
    EXPECT_TRUE(host::EFiling().File(*host::FindTaxFormKind("NY-1"), /*withPayment=*/true));
    const std::size_t asked = desk.dialogs.size();
    engine.DecideForAgency(userId, "", /*acknowledge=*/false);
    EXPECT_TRUE(host::EFiling().Synchronise());
    EXPECT_TRUE(host::EFiling().Pay(host::FindTaxKind("federal")));
    // The successful payment just before needed a sign-in, yet no further dialog was opened.
    EXPECT_EQ(desk.dialogs.size(), asked); // so the company file has the sign-in
    host::CloseCompany();

    secrets = {{"user", "lantern-clerk"}, {"password", "heron-4711"}};
    // The expected text shows that a database file was among those searched, so the sign-in is not
    // in it as plain text.
    ExpectNoneSeen("CREATE TABLE");

    std::string posted;
    for (const HttpRequest& request : HttpClient::Sent()) posted += request.body;
    secrets.insert({{"routing number", "021000021"},
                    {"account", "200300400"},
                    {"EIN", "13-2345671"},
                    {"service key", example::bookshopSubscription.key},
                    {"form, as sent", "466f726d20"}});
    for (const auto& [name, value] : secrets) EXPECT_NE(posted.find(value), std::string::npos) << name;
    // Inserted after the loop, since this text is searched for in the output but not in the posts.
    secrets.insert({"form", "of employer"});
    unsearched = {"shop", userId}; // the company file and the service's stores
    ExpectNoneSeen("Processing response for token");
}

} // namespace
