// The command factory with its small commands, and the steps after a send.
#include "app/example/services.h"
#include "app/host/sendcenter.h"
#include "host/commandhub/runner.h"
#include "host/windows/machine.h"
#include "host/windows/results.h"
#include "resources/texts/aftersend.h"
#include "tests/exchange/service.h"
#include "tests/fixture/fixture.h"
#include "tests/sync/bookshop.h"
#include "webservices/psppostprocesscontroller.h"
#include "webservices/wendravxcommandfactory.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

std::int32_t Execute(const char* line) { return ExecuteCommand(CCommandAndArgs(line)); }

using CommandFactory = PayrollTest;

TEST_F(CommandFactory, CreatesTheLibrarysCommandsAndNoOthers) {
    const std::pair<const char*, bool> modalByName[] = {
        {"vxw:process_payroll_usage_data", true},           {"vxw:show_edit_payroll_service_record_dialog", false},
        {"vxw:send_payroll_balance_file", false},           {"vxw:show_edit_payroll_service_features_dialog", true},
        {"vxw:show_insert_data_testing_tool_dialog", true}, {"vxw:process_abandonSurvey", true},
        {"vxw:process_payroll_nondd_data", true},
    };
    for (const auto& [name, modal] : modalByName) {
        const std::unique_ptr<VXCommand> command(GetVXCommandFactory()->CreateCommand(name));
        ASSERT_TRUE(command) << name;
        EXPECT_EQ(command->FullName(), name);
        EXPECT_EQ(command->IsExecutableFromModalState({}, nullptr), modal) << name;
    }
    for (const char* name : {"process_payroll_usage_data", "vxw:process_abandonsurvey", "vxw:vxhelp", ""})
        EXPECT_EQ(GetVXCommandFactory()->CreateCommand(name), nullptr) << name;
}

TEST_F(CommandFactory, TheHostRunsThemWithoutACompany) {
    EXPECT_EQ(Execute("vxw:process_payroll_usage_data?scanAndMarkPaychecks=true&sendUsageData=true"), S_OK);
    EXPECT_EQ(Execute("vxw:show_edit_payroll_service_record_dialog"), S_OK);
    EXPECT_EQ(Execute("vxw:process_abandonSurvey?postData=a"), S_OK);
    EXPECT_TRUE(log.Has("Error fetching url"));
    EXPECT_FALSE(log.Has("Error fetching postData"));
    EXPECT_EQ(Execute("vxw:send_payroll_balance_file?earlySignup=true&fileThisQtr=true"), E_FAIL);
    EXPECT_THAT(WaitingCommands(), IsEmpty());
}

TEST_F(CommandFactory, TheSurveyPostsItsFieldsToAnHttpsPageOnly) {
    desk.OnPage([](PageDriver& page) { EXPECT_EQ(page.Body(), "a=1&b=2"); });
    Execute("vxw:process_abandonSurvey?postData=a=1;b=2&url=http://survey.example/");
    Execute("vxw:process_abandonSurvey?postData=a=1;b=2&url=https://survey.example/");
    EXPECT_EQ(desk.pages, std::vector<std::string>{"https://survey.example/"});
}

using NonDDCommand = BookshopTest;

TEST_F(NonDDCommand, FailsIfTheProgressOfASendCannotBeStored) {
    Make();
    RunSql("CREATE TEMP TRIGGER full BEFORE INSERT ON preference WHEN NEW.name = 'NON_DD_STATE' "
           "BEGIN SELECT RAISE(ABORT, 'full'); END");
    EXPECT_FALSE(RunCommand());
    EXPECT_FALSE(service.Holdings(userId).items.empty());
    RunSql("DROP TRIGGER full");
    EXPECT_TRUE(RunCommand());
}

class AfterSend : public BakeryTest {
public:
    AfterSend() {
        desk.OnPage([](PageDriver& page) { page.Close(); });
    }
    static void Report(const char* arguments) {
        ExecuteCommand(CCommandAndArgs("vxw:payroll_post_send_result", arguments));
    }
    static bool FollowUp() { return PspPostprocessController::Instance()->ExecutePostprocessWorkflowIfReady(); }
};

TEST_F(AfterSend, AResultThatComesDuringASendIsShownWhenItEnds) {
    example::GiveServices();
    SetConnected(true);
    desk.AllowBoxes();
    desk.OnDialog("pin", [](Values& values) {
        values["pin"] = "4711";
        return true;
    });
    FakeService service;
    service.tamper = [](OETestReply&, std::size_t) { Report("ResultCode=2&TargetUrl=https://localhost/next"); };
    EXPECT_TRUE(host::SendPayroll().sent);
    EXPECT_THAT(desk.Texts(), testing::Contains("There is one more step on the payroll service's page.").Times(1));
    EXPECT_THAT(desk.pages, ElementsAre("https://localhost/next"));
    EXPECT_FALSE(FollowUp());
}

TEST_F(AfterSend, EachResultIsActedOnOnce) {
    struct Case {
        const char* arguments;
        bool ready;
        TextId box;
    };
    const Case cases[] = {
        {"ResultCode=1&TargetUrl=https://localhost/old", true, text::AfterSendReceived},
        {"ResultCode=2", true, text::AfterSendOneMoreStep}, // the earlier address is not used
        {"", false, {}},                                    // nor the earlier code
        {"ResultCode=2&TargetUrl=http://localhost/next", true, text::AfterSendOneMoreStep},
        {"ResultCode=3", true, text::AfterSendNotUsable},
        {"ResultCode=5", true, {}},
        {"ResultCode=-1", false, {}},
    };
    for (const Case& one : cases) {
        if (one.box.entry != 0) desk.Answer(one.box);
        Report(one.arguments);
        EXPECT_EQ(FollowUp(), one.ready) << one.arguments;
        EXPECT_FALSE(FollowUp());
    }
    EXPECT_THAT(desk.pages, IsEmpty());
}

} // namespace
