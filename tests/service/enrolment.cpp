// Which page or plug-in each way to enrol opens.
#include "service/enrolment.h"

#include "host/commandhub/runner.h"
#include "host/companysettings/prefs.h"
#include "host/filingbridge/subscriptionstatus.h"
#include "host/hostbase/product.h"
#include "host/hostshell/permissions.h"
#include "host/small/eventbeacon.h"
#include "host/storehost/refuse.h"
#include "host/windows/messagequeue.h"
#include "service/flexsubs.h"
#include "tests/fixture/service.h"
#include "tests/service/servicepages.h"

#include <gmock/gmock.h>

#include <algorithm>

namespace {

using testing::HasSubstr;

// Turns the effect of an enrolment flow into one short text, so that a test can compare the page,
// its track code and the returned value at once.
class Enrolment : public ServicePagesTest {
public:
    Enrolment() { HandBack(""); }

    // The desired action and the track code of the page that `flow` opens, or "none".
    template <class Flow>
    std::string PageOf(Flow flow) {
        shown.clear();
        // A flow that sets no track code of its own shows up with "old" in the result.
        CTrackCode::SetTrackCode("old", "", "");
        const bool handedBack = flow();
        // The text keeps unusual combinations apart: success without a page is spelled out, and a
        // page shown by a flow that returned false gets " false" at its end. Only the first page
        // is looked at.
        if (shown.empty()) return handedBack ? "true without a page" : "none";
        return shown[0].Query("DesiredAction") + "/" + shown[0].Query("TRACK") + (handedBack ? "" : " false");
    }
    // The returned function keeps just the pointer, so the arguments must outlive it, as string
    // literals do.
    static auto Landing(const char* arguments) {
        return [arguments] { return PayrollOnlineOfflineGenericLanding(CArguments(arguments)); };
    }
};

TEST_F(Enrolment, TheActionFollowsTheStatuses) {
    const auto offer = [] { return DoDDXSell("ad"); };
    const auto vendors = [] { return DoDD4VendorsActivation("bills"); };
    EXPECT_EQ(PageOf(DoDDActivate), "ACTDD/EEMNUActDD");
    EXPECT_EQ(PageOf(offer), "ACTDD/ad");
    // Without direct deposit the vendors' page opens with an empty action. Once direct deposit is
    // active, the same flow asks for ACTDD4V further down.
    EXPECT_EQ(PageOf(vendors), "/bills");
    EXPECT_EQ(PageOf(DoTaxServiceActivate), "none"); // without a service level
    EXPECT_EQ(PageOf(DoOpenTaxFormsPage), "none");

    SetServiceKey("4KEY", 3);
    SetFeatureStatus(FeatureDD, ESG_FS_APPLIED_FOR);
    // An application that is under way leads to verifying the bank account instead of activating
    // again.
    EXPECT_EQ(PageOf(DoDDActivate), "VBANKDD/old");
    EXPECT_EQ(PageOf(offer), "VBANKDD/ad");
    EXPECT_EQ(PageOf(DoTaxServiceActivate), "ACTTS/old");
    EXPECT_EQ(PageOf(DoOpenTaxFormsPage), "TAXFORMS/old");
    SetFeatureStatus(FeatureTFP, ESG_FS_APPLIED_FOR);
    // With both services applied for, direct deposit goes back to activation, while the tax
    // service takes over the step of verifying the bank account.
    EXPECT_EQ(PageOf(DoDDActivate), "ACTDD/EEMNUActDD");
    EXPECT_EQ(PageOf(DoTaxServiceActivate), "VBANKTS/old");
    SetFeatureStatus(FeatureDD);
    EXPECT_EQ(PageOf(vendors), "ACTDD4V/bills");

    // Without this permission no flow opens a page, and the landing command must not be a way
    // around that.
    SetPermission(ProgramFeature::PayrollSetup, 1, false);
    EXPECT_EQ(PageOf(DoDDActivate), "none");
    EXPECT_EQ(PageOf(offer), "none");
    EXPECT_EQ(PageOf(DoTaxServiceActivate), "none");
    EXPECT_EQ(PageOf(Landing("Action=&DesiredAction=ACTDD")), "none");
}

TEST_F(Enrolment, CommandsPassTheirArgumentsOn) {
    // The three tracking arguments are joined with underscores into a_b_c. The landing function
    // returns false although it has opened the page.
    EXPECT_EQ(PageOf(Landing("Action=&DesiredAction=DDSWITCH&accesspoint=a&placementID=b&messageID=c")),
              "DDSWITCH/a_b_c false");
    // A placement ID alone is not enough for a track code, so the code is empty.
    EXPECT_EQ(PageOf(Landing("Action=&DesiredAction=ACTDD&placementID=b")), "ACTDD/ false");
    // The Action argument has to be present, even if it is empty, and so does the desired action,
    // which the next line leaves out.
    EXPECT_EQ(PageOf(Landing("DesiredAction=ACTDD")), "none");
    EXPECT_EQ(PageOf(Landing("Action=go")), "none");
    EXPECT_EQ(PageOf([] { return DoOpenW2PrintOptionPage(CArguments("Action=")); }), "W2PRINT/PayrollCenter false");
    EXPECT_EQ(PageOf([] { return DoOpenW2PrintOptionPage({}); }), "none");
    // The last PageOf call emptied the list and opened nothing, so these two commands supply
    // entries 0 and 1. If a command were not registered, at() would throw.
    ExecuteCommand(CCommandAndArgs("vxw:PayrollOnlineOfflineLanding?Action=&DesiredAction=ACTTS"));
    ExecuteCommand(CCommandAndArgs("vxw:payroll_w2_print_options?Action="));
    EXPECT_EQ(shown.at(0).Query("DesiredAction") + shown.at(1).Query("DesiredAction"), "ACTTSW2PRINT");
}

TEST_F(Enrolment, LocalPagesAreShownOfflineAndForAVerifiedTaxService) {
    act = nullptr;
    SetConnected(false);
    // Offline, this flow has no local page to fall back on. Only the next call adds one to the
    // list checked below.
    EXPECT_FALSE(DoDD4VendorsActivation("bills"));
    // The ampersand and the equals sign are dropped from the track code, which arrives as adurlx
    // and cannot add a parameter to the local page.
    EXPECT_FALSE(DoDDXSell("ad&url=x"));
    SetFeatureStatus(FeatureTFP, ESG_FS_VERIFIED);
    const std::int32_t announced = CSubscriptionStatus::GetInstance()->Rebuilds();
    // The bank account is already verified, so a local page replaces the online one and the
    // subscription status is rebuilt once.
    EXPECT_FALSE(DoTaxServiceActivate());
    EXPECT_EQ(CSubscriptionStatus::GetInstance()->Rebuilds(), announced + 1);
    // Runs the waiting messages before the list of pages is compared.
    MessageQueue::RunWaiting();
    EXPECT_THAT(
        desk.pages, testing::ElementsAre("Components/services/payroll_dd1.html?DesiredAction=DDCACHED&TRACK=adurlx",
                                         "Components/services/payroll_ba_activated.htm"));
}

class PluginEnrolment : public Enrolment {
public:
    PluginEnrolment() {
        // Empties the ini file, in which UseKORVA=N would keep the plug-in from being used.
        WriteFile("VXData.ini", "");
        // The handler reads the member each time a dialog opens, so a test can change the outcome
        // between two calls.
        desk.OnDialog("plugin", [this](Values&) { return connects; });
    }
    static bool Tracked(const std::string& part) {
        return std::ranges::any_of(
            TrackingLines::All(), [&](const TrackingLine& line) { return line.text.find(part) != std::string::npos; });
    }
    // Reads the latest dialog, so one must have been opened before.
    std::string Context() { return desk.dialogs.back().values["plugincontext"]; }

    bool connects = true;
};

TEST_F(PluginEnrolment, AnApplicationIsFinishedWhereItWasBegun) {
    SetFeatureStatus(FeatureDD, ESG_FS_APPLIED_FOR);
    // The application was made without the plug-in, so it has to be finished without it.
    EXPECT_FALSE(CanLaunchKORVA());
    // Both caches are emptied so that the record must be read again. While it cannot be read, the
    // plug-in is not offered either.
    CleanUpServiceObjects();
    EmptyFeatureCaches();
    Refuse(StoreOperation::Read, {.table = "raw"}, -1);
    EXPECT_FALSE(CanLaunchKORVA());
    ClearRefusals();
    EXPECT_FALSE(CanLaunchKORVA());
    SetFeatureStatus(FeatureDD, ESG_FS_INACTIVE);
    // With no application under way the plug-in may be launched. This is remembered, and therefore
    // the same applied-for status that gave false above gives true afterwards.
    EXPECT_TRUE(CanLaunchKORVA());
    SetFeatureStatus(FeatureDD, ESG_FS_APPLIED_FOR);
    EXPECT_TRUE(CanLaunchKORVA());
    // The first key turns the plug-in off, and the second clears the remembered use from the
    // preferences.
    WriteFile("VXData.ini", "[MoneyMovementOnboarding]\nUseKORVA=N\nClearFlag=Y\n");
    EXPECT_FALSE(CanLaunchKORVA());
    EXPECT_FALSE(PrefGetPrefHandle()->GetKORVAUsedForMoneyMovementOnboarding());
}

TEST_F(PluginEnrolment, ThePluginGetsTheAccessPointAndItsOutcomeIsOnlyTracked) {
    connects = false;
    // The flow succeeds although the bank was not connected. The outcome shows only in the
    // tracking lines.
    EXPECT_EQ(PageOf(DoDDActivate), "true without a page");
    EXPECT_THAT(Context(), HasSubstr("?track=EEMNUActDD"));
    EXPECT_TRUE(Tracked("ACTION=CONNECT_BANK_OPEN,PARAMS=AccessPoint=EEMNUActDD;SUBSCRIPTION_TYPE=DIY;"));
    EXPECT_FALSE(Tracked("PAYROLL_KORVA_ENDED"));

    connects = true;
    SetFeatureStatus(FeatureDD);
    EXPECT_EQ(PageOf(Landing("Action=&DesiredAction=ACTDD&accesspoint=banner")), "none");
    EXPECT_TRUE(Tracked("ACTION=CONNECT_BANK_COMPLETED,PARAMS=AccessPoint=banner;"));
    // The access point is kept in a global while the plug-in runs and must be empty afterwards, or
    // a later event could report it.
    EXPECT_EQ(connectBankAccountAccessPoint, "");
    EXPECT_TRUE(DoDDActivateKORVA("menu", true));
    EXPECT_THAT(Context(), HasSubstr("&ostrelConfirmation=true"));

    SetConnected(false);
    desk.AnswerText("not connected to the internet");
    EXPECT_FALSE(DoDDActivateKORVA("menu", false));
    // The three dialogs come from the earlier calls. Offline, the message appears and no fourth
    // one opens.
    EXPECT_EQ(desk.dialogs.size(), 3u);
}

} // namespace
