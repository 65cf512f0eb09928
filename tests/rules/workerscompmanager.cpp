#include "tests/rules/workerscomp.h"

#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/recordstore/lists.h"
#include "host/small/editioninfo.h"
#include "host/windows/results.h"
#include "tests/fixture/service.h"

namespace {

namespace prompt = form::WorkersCompSetup;
using WorkersCompManagerTest = WorkersCompTest;

// The constrictors that are true.
std::string States() {
    std::string states;
    for (const std::string name : {"Available", "Allowed", "ReportsAllowed", "HideSubmenu", "Setup"}) {
        if (GetVXConstrictorManager()->Status(("WorkersCompensation" + name).c_str())) states += name + " ";
    }
    return states;
}

bool IsShown(std::int32_t section) { return FindSectionByWellKnownID(section)->IsShown(); }

std::int32_t Execute(const char* command) { return ExecuteCommand(CCommandAndArgs(command)); }

TEST_F(WorkersCompManagerTest, ConstrictorsFollowTrackingAndTheNextCompany) {
    EXPECT_EQ(States(), "Available Setup ");
    EXPECT_FALSE(IsShown(MenuSectionId::WorkersCompMenu));
    EXPECT_EQ(Execute("vxw:workers_comp_summary_menu_emp"), E_FAIL);

    EXPECT_EQ(Manager().SetTracking(true), S_OK);
    EXPECT_EQ(States(), "Available Allowed ReportsAllowed Setup ");
    EXPECT_TRUE(IsShown(MenuSectionId::WorkersCompMenu) && IsShown(MenuSectionId::WorkersCompSubmenu));
    desk.AnswerText("no workers compensation summary report", "", 2);
    EXPECT_EQ(Execute("vxw:workers_comp_summary_menu_emp"), S_OK);
    EXPECT_EQ(Execute("vxw:workers_comp_summary_menu_rpt"), S_OK);
    ASSERT_TRUE(Manager().SetExpModRate(Percent(90), today));

    EXPECT_EQ(Manager().SetTracking(false), S_OK);
    EXPECT_EQ(States(), "Available HideSubmenu ");
    EXPECT_FALSE(IsShown(MenuSectionId::WorkersCompSubmenu));
    for (const std::int32_t report : MenuSectionId::WorkersCompReports) EXPECT_FALSE(IsShown(report));
    EXPECT_EQ(Execute("vxw:workers_comp_setup"), E_FAIL);

    host::CloseCompany();
    EXPECT_EQ(States(), "");
    OpenBakery();
    EXPECT_EQ(States(), "Available Setup ");
    EXPECT_EQ(Manager().GetCurrentExpModRate(), Percent(100));
}

TEST_F(WorkersCompManagerTest, ConstrictorsFollowEditionServiceAndPayrollSetting) {
    const auto states = [] { return Manager().UpdateConstrictorStatus(), States(); };
    ASSERT_EQ(Manager().SetTracking(true), S_OK);
    PrefGetPrefHandle()->SetPayrollSetting(PayrollOff);
    EXPECT_EQ(states(), "Available HideSubmenu ");
    PrefGetPrefHandle()->SetPayrollSetting(PayrollOn);

    SetEdition({"", 0, {"NUN_ReveriDadivez"}});
    SetReportsListCount(1);
    EXPECT_EQ(states(), "");
    SetReportsListCount(2);
    EXPECT_EQ(states(), "ReportsAllowed ");
    EXPECT_TRUE(Manager().CheckWCSetup());
    SetEdition({});

    SetServiceKey(example::garageSubscription.key, example::garageSubscription.subtype);
    EXPECT_EQ(states(), "ReportsAllowed ");
    desk.Answer(text::WorkersCompNotAvailable);
    WorkersCompManager::WorkersCompSetupCmd({}, nullptr);
}

TEST_F(WorkersCompManagerTest, BindingRestoresMissingCommandsAndReportsAFailure) {
    VXCommands()->Clear();
    EXPECT_EQ(Manager().SetConstrictors(), 1);
    EXPECT_TRUE(VXCommands()->Find("vxw:workers_comp_setup") && VXCommands()->Find("vxw:beyond_payroll_generic_web"));
    GetVXConstrictorManager()->Forget("WorkersCompensationHideSubmenu");
    EXPECT_EQ(Manager().SetConstrictors(), 1);
    ForgetMenuSection(MenuSectionId::WorkersCompReports[2]);
    EXPECT_EQ(Manager().SetConstrictors(), 0);
}

TEST_F(WorkersCompManagerTest, TrackingCreatesOneItemThatWaitsToBeSent) {
    const std::int32_t items = EdListGetTot(GetPayItemListPtr(), AllRecordsView);
    Manager().Initialize();
    Refuse(StoreOperation::Write, {.table = "WcTrackWorkersComp"});
    EXPECT_EQ(Manager().SetTracking(true), E_FAIL);
    EXPECT_FALSE(Item().IsValid() || Manager().WorkersCompHasEverBeenOn());

    for (std::int32_t times = 0; times < 2; ++times) EXPECT_EQ(Manager().SetTracking(true), S_OK);
    EXPECT_EQ(EdListGetTot(GetPayItemListPtr(), AllRecordsView), items + 1);
    const CCPayItem item = Item();
    EXPECT_EQ(item.GetName().str(), "Workers Compensation");
    EXPECT_EQ(item.GetPayItemType(), ContributionItem);
    EXPECT_EQ(item.GetExpenseAccount(), CAccnt::FindSpecial(PayrollExpenses));
    EXPECT_EQ(item.GetLiabilityAccount(), CAccnt::FindSpecial(PayrollLiabilities));
    EXPECT_TRUE(item.GetPayrollServiceID() != 0 && item.GetToSend());

    Refuse(StoreOperation::Read, {.table = PayItemRecord::Table().Core().Name()}, -1);
    Manager().Initialize();
    ClearRefusals();
    EXPECT_EQ(EdListGetTot(GetPayItemListPtr(), AllRecordsView), items + 1);
}

TEST_F(WorkersCompManagerTest, ThePromptPostponesTurnsOffOrRunsTheWizard) {
    const auto check = [this](std::int16_t button) {
        desk.OnForm(prompt::Id, [button](FormDriver& form) { form.Press(button); });
        return Manager().CheckWCSetup();
    };
    EXPECT_TRUE(Manager().CheckWCSetup());
    ASSERT_EQ(Manager().SetTracking(true), S_OK);
    EXPECT_TRUE(check(prompt::Later));
    desk.Answer(text::WorkersCompTurnedOff);
    EXPECT_TRUE(check(prompt::TurnOff));
    EXPECT_FALSE(Manager().IsEnabled());

    ASSERT_EQ(Manager().SetTracking(true), S_OK);
    desk.OnWizard(form::WorkersCompWizard::Id, [](WizardDriver& wizard) { wizard.Esc(); });
    EXPECT_FALSE(check(prompt::SetUpNow));
    EXPECT_TRUE(Manager().CheckWCSetup());
    EXPECT_EQ(desk.forms.size(), 3u);
}

TEST_F(WorkersCompManagerTest, ThePromptCanBeSilenced) {
    ASSERT_EQ(Manager().SetTracking(true), S_OK);
    desk.OnForm(
        prompt::Id, [](FormDriver& form) { form.Tick(prompt::DoNotAskAgain, true), form.Press(prompt::Later); });
    EXPECT_TRUE(Manager().CheckWCSetup() && Manager().CheckWCSetup());
    EXPECT_EQ(desk.forms.size(), 1u);
}

TEST_F(WorkersCompManagerTest, MissingCodesAreQueriedOnlyWhileTrackingIsOn) {
    PrefGetPrefHandle()->SetWcPromptToAssignCode(1);
    EXPECT_FALSE(Manager().RequirePromptForMissingCode());
    ASSERT_EQ(Manager().SetTracking(true), S_OK);
    EXPECT_TRUE(Manager().RequirePromptForMissingCode());
    desk.Answer(text::ItemsWithoutCode, "Go Back");
    desk.Answer(text::ItemsWithoutCode, "Continue");
    EXPECT_FALSE(Manager().DisplayMissingCodePrompt());
    EXPECT_TRUE(Manager().DisplayMissingCodePrompt());
}

// --- the pages of related services

class OfferPages : public WorkersCompTest {
public:
    OfferPages() {
        WriteFile("VXData.ini", "[Addresses]\nComplianceHost=law.example\n");
        for (const char* browser : {"vxw:vxbrowser", "vxw:launchBrowser"}) {
            SetHostCommand(browser, [](const CArguments&, const VXCommandMap*) { return 1; });
        }
    }

    // Returns the browser command and its address, or the result if nothing was opened.
    std::string Open(const std::string& arguments) {
        commands.clear();
        const std::int32_t result = ExecuteCommand(CCommandAndArgs("vxw:beyond_payroll_generic_web?" + arguments));
        if (commands.size() < 2) return std::to_string(result);
        EXPECT_EQ(result, S_OK);
        return commands[1].name + " " + commands[1].arguments.FindAnyCase("url");
    }
};

TEST_F(OfferPages, TheCataloguesAddressComesFirst) {
    SetCatalogue("PayAsYouGoWC", "EligibleUrl", "https://wc.example/a?b=1");
    SetCatalogue("PayAsYouGoWC", "EligibleParam", "EmpCount");
    SetCatalogue("LaborLawCompliance", "Param", "");
    SetCatalogue("LaborLawCompliance", "Url", "https://listed.example");
    SetCatalogue("HalvernHealthBenefit", "Url", "http://plain.example");
    const std::pair<std::string, std::string> cases[] = {
        {"", "1"},
        {"ap=wc", std::to_string(E_NOTIMPL)},
        {"ap=IHB", std::to_string(E_FAIL)},
        {"ap=WC&url=https://other.example", "vxw:launchBrowser https://wc.example/a?b=1&EmpCount=8"},
        {"ap=LLP&tcode=t&utmsource=s&utmcampaign=c",
         "vxw:launchBrowser https://listed.example/t/?utm_source=s&utm_campaign=c"},
        {"ap=LLP&tcode=t&bparams=EXTERNAL%3DY", "vxw:vxbrowser https://listed.example/t"},
    };
    for (const auto& [arguments, opened] : cases) EXPECT_EQ(Open(arguments), opened) << arguments;
}

TEST_F(OfferPages, WithoutAServiceALinkCannotRedirectThePage) {
    host::CloseCompany();
    const std::pair<std::string, std::string> cases[] = {
        {"ap=WC", std::to_string(E_FAIL)}, // no host is set
        {"ap=LLP&url=file:///etc/passwd", std::to_string(E_FAIL)},
        {"ap=LLP&tcode=abc&utmmedium=m", "vxw:vxbrowser https://law.example/landing/abc"},
        {"ap=LLP&url=https://given.example/a%2Bb&tcode=t", "vxw:vxbrowser https://given.example/a+b/t"},
        {"ap=LLP&tcode=%3Fx%3D1&utmsource=a%26b",
         "vxw:vxbrowser https://law.example/landing/%3Fx%3D1/?utm_source=a%26b"},
        {"ap=LLP&bparams=url%3Dhttps://evil.example%26%2555RL%3Dx", "vxw:vxbrowser https://law.example/landing"},
    };
    for (const auto& [arguments, opened] : cases) EXPECT_EQ(Open(arguments), opened) << arguments;
    EXPECT_EQ(commands.back().arguments.GetString("Height").str(), "320");
    EXPECT_EQ(commands.back().arguments.GetString("URL").str(), "");
}

} // namespace
