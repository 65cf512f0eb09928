#include "host/commandhub/onetime.h"
#include "host/commandhub/runner.h"
#include "host/storedsettings/dbpreferences.h"
#include "host/storehost/companyfile.h"
#include "host/windows/alertstore.h"
#include "host/windows/messagequeue.h"
#include "host/windows/results.h"
#include "resources/messages.h"
#include "tests/fixture/scripteddesk.h"

#include <gtest/gtest.h>

namespace {

class Commands : public ::testing::Test {
public:
    Commands() { WatchCommands(&runs); }
    ~Commands() override {
        WatchCommands(nullptr);
        SetCommandFactory({});
        SetModalFormTest({});
        ClearWaitingCommands();
        VXCommands()->Clear();
        ResetMenuSections();
        MessageQueue::Reset();
    }
    std::vector<CommandRun> runs;
};

CommandHandler Returns(std::int32_t number) {
    return [number](const CArguments&, const VXCommandMap*) { return number; };
}

TEST_F(Commands, AreLookedUpInTheMapThenTheFactoryThenTheHost) {
    SetHostCommand("vxw:test", Returns(3));
    EXPECT_EQ(ExecuteCommand(CCommandAndArgs("vxw:test?a=b")), 3);
    std::int32_t deleted = 0;
    struct Counted : VXGenericCommand {
        Counted(std::int32_t& deleted) : VXGenericCommand("vxw:test", "", "", Returns(2)), deleted(deleted) {}
        ~Counted() override { ++deleted; }
        std::int32_t& deleted;
    };
    SetCommandFactory([&](const Util::TString& name) { return name == "vxw:test" ? new Counted(deleted) : nullptr; });
    EXPECT_EQ(ExecuteCommand(CCommandAndArgs("vxw:test")), 2);
    EXPECT_EQ(deleted, 1);
    auto* mapped = new VXGenericCommand(Module::Payroll, "test", Returns(1));
    EXPECT_TRUE(VXCommands()->Add(mapped));
    EXPECT_FALSE(VXCommands()->Add(mapped));
    EXPECT_FALSE(VXCommands()->Add(nullptr));
    EXPECT_EQ(ExecuteCommand(CCommandAndArgs("vxw:test")), 1);
    EXPECT_EQ(ExecuteCommand(CCommandAndArgs("vxw:Test")), E_FAIL);
    SetHostCommand("vxw:test", {});

    ASSERT_EQ(runs.size(), 4u);
    EXPECT_EQ(runs[0].arguments.GetString("a"), "b");
    EXPECT_EQ(runs[3].result, E_FAIL);
}

TEST_F(Commands, DelayedOnesRunInOrderOnceTheirPosterHasReturned) {
    SetHostCommand("vxw:first", [](const CArguments&, const VXCommandMap*) {
        return ExecuteCommandDelayed(CCommandAndArgs("vxw:last"));
    });
    SetHostCommand("vxw:last", Returns(0));
    {
        const CCommandAndArgs first("vxw:first", "a=b");
        EXPECT_EQ(ExecuteCommandDelayed(first), 0);
    }
    ExecuteCommandDelayed(CCommandAndArgs("vxw:last"));
    EXPECT_TRUE(runs.empty());
    EXPECT_EQ(WaitingCommands().size(), 2u);
    while (RunNextDelayed()) {
    }
    ASSERT_EQ(runs.size(), 3u);
    EXPECT_EQ(runs[0].name, "vxw:first");
    EXPECT_EQ(runs[2].mode, CommandMode::Delayed);
    SetHostCommand("vxw:first", {});
    SetHostCommand("vxw:last", {});
}

TEST_F(Commands, ConstrictorsRefuse) {
    VXConstrictorManager& manager = *GetVXConstrictorManager();
    auto* command = new VXGenericCommand(Module::Payroll, "constricted", Returns(0));
    VXCommands()->Add(command);
    EXPECT_FALSE(command->AddConstrictors(AConstrictorList("TestAllowed", RefuseWhileFalse, 1)));
    std::uint32_t id = 0, hidden = 0;
    manager.Register("TestAllowed", "allowed", "not allowed", &id);
    manager.Register("TestHidden", "hidden", "shown", &hidden);
    EXPECT_TRUE(command->AddConstrictors(AConstrictorList("TestAllowed", RefuseWhileFalse, 1)));
    EXPECT_EQ(ExecuteCommand(CCommandAndArgs("vxw:constricted")), E_FAIL);
    manager.SetStatus("TestAllowed", id, true);
    EXPECT_EQ(ExecuteCommand(CCommandAndArgs("vxw:constricted")), 0);
    EXPECT_EQ(manager.Text("TestAllowed"), "allowed");

    VXMenuSection* section = FindSectionByWellKnownID(MenuSectionId::WorkersCompSubmenu);
    EXPECT_EQ(SetConstrictor(section, hidden, RefuseWhileTrue, 1), 1);
    EXPECT_TRUE(section->IsShown());
    manager.SetStatus("TestHidden", hidden, true);
    EXPECT_FALSE(section->IsShown());
    EXPECT_EQ(SetConstrictor(section, "NeverRegistered", 1), 0);
    EXPECT_EQ(SetConstrictor(FindSectionByWellKnownID(4), "TestAllowed", 1), 0);
    manager.Forget("TestAllowed");
    manager.Forget("TestHidden");
}

TEST_F(Commands, TheUserStartsOnlySomeWhileAFormIsOpen) {
    struct Allowed : VXGenericCommand {
        using VXGenericCommand::VXGenericCommand;
        bool IsExecutableFromModalState(const CArguments&, const VXCommandMap*) const override { return true; }
    };
    VXCommands()->Add(new Allowed(Module::Payroll, "allowed", Returns(5)));
    VXCommands()->Add(new VXGenericCommand(Module::Payroll, "refused", Returns(5)));
    SetModalFormTest([] { return true; });
    EXPECT_EQ(ExecuteUserCommand(CCommandAndArgs("vxw:allowed")), 5);
    EXPECT_EQ(ExecuteUserCommand(CCommandAndArgs("vxw:refused")), E_FAIL);
    EXPECT_EQ(ExecuteCommandInCurrentContext(CCommandAndArgs("vxw:refused")), 5);
}

TEST_F(Commands, PagesAreShownWithTheirArguments) {
    ScriptedDesk desk;
    bool wasModal = false;
    std::string title;
    desk.OnPage([&](PageDriver& page) {
        wasModal = page.Arguments()["modal"] == "yes";
        title = page.Title();
        EXPECT_TRUE(page.IsOpen());
    });
    EXPECT_EQ(ExecuteCommand(CCommandAndArgs("vxw:vxbrowser?URL=a.htm&modal=yes&title=Notes")), 1);
    EXPECT_TRUE(wasModal);
    EXPECT_EQ(title, "Notes");
    EXPECT_EQ(ExecuteCommand(CCommandAndArgs("vxw:vxhelp?action=show&hapid=HAP_BROKEN_LINK")), 0);
    EXPECT_EQ(desk.pages.size(), 1u); // shown once the caller is done
    MessageQueue::RunWaiting();
    EXPECT_EQ(desk.pages, (std::vector<std::string>{"a.htm", "help:HAP_BROKEN_LINK"}));
    EXPECT_EQ(ExecuteCommand(CCommandAndArgs("vxw:vxbrowser")), E_FAIL); // nothing to show
}

TEST_F(Commands, AlertsAndSettingsAreKept) {
    CArguments alert;
    alert.PutString("name", "DD_LIMIT");
    alert.PutString("profile", "");
    alert.PutInt("daysuntildue", 30);
    EXPECT_EQ(ExecuteCommandInCurrentContext(CCommandAndArgs("vxw:new_alert", alert)), 0);
    EXPECT_TRUE(AlertStore::AlertExists(payrollAlertProfile, "DD_LIMIT"));
    EXPECT_EQ(AlertStore::Values(payrollAlertProfile, "DD_LIMIT")["daysuntildue"], "30");
    AlertStore::Reset();

    const CCommandAndArgs unassign("vxw:HCM401KUnassignCommand?key=HCM_UNASSIGNED_ON_TERMINATION");
    EXPECT_EQ(ExecuteCommand(unassign), E_FAIL); // no company file is open
    CompanyFile::Create(":memory:");
    EXPECT_EQ(ExecuteCommand(unassign), 0);
    Util::TString value;
    DBPreferences::GetCompanyDBPreference("HCM_UNASSIGNED_ON_TERMINATION", value);
    EXPECT_EQ(value, "T");
    CompanyFile::Close();
}

TEST_F(Commands, OneTimeMessagesAreRememberedInTheirCompany) {
    CompanyFile::Create(":memory:");
    ScriptedDesk desk;
    desk.AnswerMessage(message::RateChangeAfterPaychecks, "Get Help");
    EXPECT_FALSE(OneTimeMessageAsked(message::RateChangeAfterPaychecks.number));
    EXPECT_EQ(
        OneTimeMessage(nullptr, message::RateChangeAfterPaychecks.number), answer::RateChangeAfterPaychecks::GetHelp);
    EXPECT_TRUE(OneTimeMessageAsked(message::RateChangeAfterPaychecks.number));
    EXPECT_FALSE(OneTimeMessageAsked(2253));
    CompanyFile::Create(":memory:");
    EXPECT_FALSE(OneTimeMessageAsked(message::RateChangeAfterPaychecks.number));
    CompanyFile::Close();
}

} // namespace
