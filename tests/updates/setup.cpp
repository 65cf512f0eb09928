// Payroll setup with a scripted interview.
#include "host/commandhub/desktop.h"
#include "host/commandhub/runner.h"
#include "host/companysettings/prefs.h"
#include "host/companysettings/users.h"
#include "host/corekit/text.h"
#include "host/filingbridge/filingrules.h"
#include "host/hostshell/permissions.h"
#include "host/small/cloudgate.h"
#include "host/small/editioninfo.h"
#include "host/small/remotesession.h"
#include "host/storehost/refuse.h"
#include "host/windows/libraries.h"
#include "resources/texts/rights.h"
#include "resources/texts/service.h"
#include "resources/texts/updateresults.h"
#include "tests/fixture/service.h"
#include "tests/updates/updatetest.h"
#include "updates/payrollsetuplauncher.h"
#include "updates/payrollsetupproxy.h"

namespace {

using Texts = std::vector<std::string>;

struct ScriptedInterview final : PayrollSetupIface {
    bool IsSessionSupported(eSessionType) override { return true; }
    std::int32_t GetCurrentSessionType(eSessionType*) override { return 0; }
    std::int32_t Initialize(eSessionType) override { return ++initialised, 0; }
    std::int32_t GetAvailablePanelFlows(BSTR* flows) override { return *flows = SysAllocString(u"Company;Taxes"), 0; }
    std::int32_t RunPanelFlow(BSTR, BSTR* out) override { return Run(out); }
    std::int32_t ForceSessionType(eSessionType, std::int32_t) override { return 0; }
    bool IsSessionForced() override { return true; }

    std::int32_t Run(BSTR* out) {
        ++runs;
        EXPECT_TRUE(IsModalUPSOpen());
        if (result == "throw") throw std::runtime_error("crashed");
        if (!result.empty()) *out = Util::AllocBSTRFromString(result);
        return status;
    }

    std::string result;
    std::int32_t status = 0;
    std::int32_t runs = 0;
    std::int32_t initialised = 0;
    std::int32_t handedOut = 0; // and not released
};

class PayrollSetup : public UpdateTest {
public:
    PayrollSetup() {
        desk.Answer(text::PayrollIsUpToDate, "", -1);
        LibraryTable::Set<onboarder::LaunchManagedApp>(
            onboarder::library, "LaunchManagedApp", [this](const Util::TString&, const Util::TString& text, BSTR* out) {
                options = text.str();
                return interview.Run(out);
            });
        LibraryTable::Set<onboarder::GetNewPayrollSetup>(
            onboarder::library, "GetNewPayrollSetup",
            [this](PayrollSetupIface** out) { return *out = &interview, ++interview.handedOut, 0; });
        LibraryTable::Set<onboarder::ReleasePayrollSetup>(
            onboarder::library, "ReleasePayrollSetup", [this](PayrollSetupIface*) { return --interview.handedOut, 0; });
        SetHostCommand("vxw:test", [this](const CArguments& arguments, const VXCommandMap*) {
            commands.push_back(arguments.GetString("a"));
            return S_OK;
        });
    }
    ~PayrollSetup() override { SetHostCommand("vxw:test", {}); }

    // Returns the arguments of the commands that run only now.
    Texts CheckCleanAndRunCommands() {
        EXPECT_FALSE(IsModalUPSOpen());
        EXPECT_EQ(GetDesktopCalls().restored, GetDesktopCalls().saved);
        EXPECT_EQ(LibraryTable::Releases(), LibraryTable::Loads());
        EXPECT_EQ(OpenStrings(), 0);
        EXPECT_EQ(interview.handedOut, 0);
        EXPECT_EQ(commands, Texts());
        const std::size_t waiting = WaitingCommands().size();
        host::RunMessages();
        EXPECT_EQ(commands.size(), waiting);
        return std::exchange(commands, {});
    }

    ScriptedInterview interview;
    std::string options;
    Texts commands;
};

TEST_F(PayrollSetup, TheLauncherCleansUpAfterEveryResultAndRunsItsCommandAfterwards) {
    const struct {
        const char* result;
        const char* firstUse;
        Texts commands;
        const char* error;
    } cases[] = {
        {"", "N", {}, nullptr},
        {"done", "N", {}, nullptr},
        {"command:vxw:test?a=1", "N", {"1"}, nullptr},
        {"COMMAND:vxw:test?a=1|PAYROLLTRACK:b=2", "N", {"1|PAYROLLTRACK:b=2"}, nullptr},
        {"COMMAND:vxw:test?a=1|payrolltrack:step=%25s&end=7", "Y", {"1"}, nullptr},
        {"COMMAND:PAYROLLTRACK:b=2", "Y", {}, nullptr},
        {"PAYROLLTRACK:only=pairs", "Y", {}, nullptr},
        {"error:disk %s|PAYROLLTRACK:b=2", "Y", {}, "information:\n\ndisk %s"},
        {"ERROR:PAYROLLTRACK:", "Y", {}, "information:\n\n"},
    };
    for (const auto& one : cases) {
        SCOPED_TRACE(one.result);
        SetStatusFile("PayrollFTU", "EnableFirstUse", one.firstUse);
        interview.result = one.result;
        if (one.error) desk.AnswerText(one.error);
        DoPayrollSetup(nullptr, false);
        EXPECT_TRUE(!one.error || desk.boxes.back().text.ends_with(one.error));
        EXPECT_EQ(CheckCleanAndRunCommands(), one.commands);
    }
    EXPECT_EQ(GetDesktopCalls().saved, std::ssize(cases));
    EXPECT_TRUE(log.Has("step=%s"));

    interview.result = "throw";
    EXPECT_THROW(DoPayrollSetup(nullptr, false), std::runtime_error);
    CheckCleanAndRunCommands();
    LibraryTable::Remove(onboarder::library);
    desk.AnswerText("Unable to load payroll setup.");
    DoPayrollSetup(nullptr, false);
    CheckCleanAndRunCommands();
}

TEST_F(PayrollSetup, TheOptionsAreEncodedAndTheBridgeServerRunsMeanwhile) {
    CloudGate::Register();
    CloudGate::User().userId = "<a&b>";
    CloudGate::User().header = "Authorization: Bearer 1";
    std::int32_t runsAtStart = -1, runsAtStop = 0;
    LibraryTable::Set<bool()>("cloudgate.dll", "InitWCFServer", [&] { return runsAtStart = interview.runs, true; });
    LibraryTable::Set<void()>("cloudgate.dll", "StopWCFServer", [&] { runsAtStop = interview.runs; });
    PrefGetPrefHandle()->SetPayrollSetting(PayrollOff);
    DoPayrollSetup("x<y", true);
    EXPECT_EQ(options, "<?xml version=\"1.0\" encoding=\"utf-8\" ?>\t\t\t\t\t\t\t\t<LaunchOptions><LaunchMode>x&lt;y"
                       "</LaunchMode><ParentWindowHandle>1</ParentWindowHandle><UserName>&lt;a&amp;b&gt;</UserName>"
                       "<Psid>100200301</Psid></LaunchOptions>");
    EXPECT_EQ(std::pair(runsAtStart, runsAtStop), std::pair(0, 1));
    EXPECT_TRUE(PayrollIsIntegrated());
}

TEST_F(PayrollSetup, TheFilingRulesAreLoadedAgain) {
    FilingRules published;
    SetFilingRulesSource([&] { return published; });
    EXPECT_EQ(FileAndPayComFacade::GetInstance().RulesInfoAdapterInstance(), nullptr);
    published.agencies.emplace();
    DoPayrollSetup(nullptr, false);
    EXPECT_NE(FileAndPayComFacade::GetInstance().RulesInfoAdapterInstance(), nullptr);
}

TEST_F(PayrollSetup, NoInterviewRunsAfterARefusalAndTheDesktopComesBack) {
    DoPayrollSetup(nullptr, /*authorize=*/true); // nobody is signed in
    EXPECT_EQ(GetDesktopCalls().restored, 1);

    constexpr std::int32_t kind = 17;
    desk.windows.emplace_back().kind = kind;
    desk.stayOpen = {kind};
    DoPayrollSetup(nullptr, false);
    EXPECT_EQ(GetDesktopCalls().restored, 2);

    SetPermission(156, 0, false);
    DoPayrollSetup("EFPMTCE", false);
    SetLaunchApproval(ProgramFeature::Payroll, false);
    DoPayrollSetup(nullptr, false);
    EXPECT_EQ(interview.runs, 0);

    ResetPermissions();
    SetEdition({"", 0, {"NUN_Corvane"}}); // keeps its windows
    DoPayrollSetup("EFPMTCE", false);
    EXPECT_EQ(interview.runs, 1);
    EXPECT_EQ(GetDesktopCalls().saved, 2);
    CheckCleanAndRunCommands();
}

TEST_F(PayrollSetup, OnlyTheEFileEntryIsOpenToOtherUsersThanTheAdministrator) {
    StoreUser({.name = GetCurrentUser().GetName()});
    desk.Answer(text::AdministratorOnly);
    DoPayrollSetup("optverif", false);
    EXPECT_EQ(interview.runs, 0);
    DoPayrollSetup("EFPMTCE", false);
    EXPECT_EQ(interview.runs, 1);
}

TEST_F(PayrollSetup, NoInterviewRunsIfPayrollCannotBeTurnedOn) {
    PrefGetPrefHandle()->SetPayrollSetting(PayrollOff);
    Refuse(StoreOperation::Write);
    desk.AnswerText("Payroll could not be turned on");
    DoPayrollSetup(nullptr, false);
    EXPECT_EQ(interview.runs, 0);
    EXPECT_FALSE(PayrollIsIntegrated());
}

TEST_F(PayrollSetup, WaitingPaychecksCanBeSentInstead) {
    SetFeatureStatus(FeatureTFP, ESG_FS_APPLIED_FOR);
    std::int32_t sends = 0;
    OnOpenSendCenter([&] { ++sends; });
    desk.Answer(text::SendPaychecksFirst, "Yes");
    DoPayrollSetup(nullptr, false);
    EXPECT_TRUE(sends == 1 && interview.runs == 0);
    desk.Answer(text::SendPaychecksFirst, "No");
    DoPayrollSetup(nullptr, false);
    EXPECT_TRUE(sends == 1 && interview.runs == 1);
}

TEST_F(PayrollSetup, TheProxyCleansUpAfterEveryResultAndRunsItsCommandAfterwards) {
    const struct {
        const char* result;
        std::int32_t status;
        std::int32_t expected;
        Texts commands;
    } cases[] = {
        {"", 0, 0, {}},          {"done", 0, 1, {}},
        {"Error:why", 0, 1, {}}, {"COMMAND:vxw:test?a=1", 5, 5, {}},
        {"COMMAND:", 0, 0, {}},  {"Command:vxw:test?a=1", 0, 0, {"1"}},
    };
    desk.AnswerText("information:\n\nwhy");
    for (const auto& one : cases) {
        SCOPED_TRACE(one.result);
        interview.result = one.result;
        interview.status = one.status;
        {
            PayrollSetupVX proxy;
            ASSERT_EQ(proxy.Initialize(0), 0);
            EXPECT_EQ(proxy.RunPanelFlow("Taxes"), one.expected);
            if (!one.commands.empty()) {
                EXPECT_EQ(LibraryTable::Releases(), LibraryTable::Loads());
            }
        }
        EXPECT_EQ(CheckCleanAndRunCommands(), one.commands);
    }
    EXPECT_EQ(GetDesktopCalls().saved, std::ssize(cases));
}

TEST_F(PayrollSetup, TheProxyRunsOnlyKnownFlowsOfAnInitialisedInterviewAndACopyHasItsOwnObject) {
    {
        PayrollSetupVX proxy;
        EXPECT_EQ(proxy.RunPanelFlow("Taxes"), 1);
        EXPECT_EQ(proxy.Initialize(0) + proxy.Initialize(0), 0);
        EXPECT_EQ(proxy.RunPanelFlow("Banks"), 1);
        EXPECT_EQ(GetDesktopCalls().saved, 0);

        PayrollSetupVX copy(proxy);
        EXPECT_EQ(copy.RunPanelFlow("Company"), 0);
        EXPECT_EQ(interview.handedOut, 2);
        copy = proxy;
        EXPECT_EQ(interview.handedOut, 1);
        EXPECT_EQ(interview.initialised, 1);

        LibraryTable::Set<onboarder::GetNewPayrollSetup>(
            onboarder::library, "GetNewPayrollSetup", [this](PayrollSetupIface** out) { return *out = &interview, 7; });
        EXPECT_FALSE(copy.IsSessionSupported(0));
        desk.AnswerText("(Payroll Setup call failed.)");
        EXPECT_EQ(copy.RunPanelFlow("Company"), 1);
    }
    CheckCleanAndRunCommands();

    LibraryTable::Remove(onboarder::library);
    EXPECT_FALSE(PayrollSetupVX().IsSessionSupported(0));
    desk.AnswerText("(Unable to load payroll setup.)");
    EXPECT_EQ(PayrollSetupVX().ForceSessionType(0, 0), 1);
}

} // namespace
