#include "host/dialogkit/messages.h"
#include "host/desk/scripted.h"
#include "host/dialogkit/delayed.h"

#include <gtest/gtest.h>

namespace {

const Util::SourceContext here("messages.cpp", 1, "Test", "Test()");

TEST(Messages, TextsComeFromTheirListOrStandAsGiven) {
    ScriptedDesk desk;
    desk.AllowBoxes();
    WarnMsgO(here, Module::Payroll, 10230, 66);
    WarnMsgO(here, Module::Payroll, 10230, std::string("100% of 5%s"));
    VXWarnMsgO(here, 2055);
    VXInfoMsgO(here, "ready");
    WarnMsgWithHelpO(here, Module::Payroll, 10175, 277, "HAP_BROKEN_LINK");
    MessageContextContainer(here).InfoMsgOHTML(Module::Payroll, 10230, 77, 74);
    MessageContextContainer(here).StopMsgNativeO(Module::Main, 1600, 130, 0);
    ASSERT_EQ(desk.boxes.size(), 7u);
    EXPECT_EQ(desk.boxes[0].text, "You cannot change this state ID while the tax service is active.");
    EXPECT_EQ(desk.boxes[1].text, "100% of 5%s");
    EXPECT_EQ(desk.boxes[2].text, "Choose an account in US dollars.");
    EXPECT_EQ(desk.boxes[2].entry, 2055);
    EXPECT_EQ(desk.boxes[3].kind, BoxKind::Information);
    EXPECT_EQ(desk.boxes[4].helpTopic, "HAP_BROKEN_LINK");
    EXPECT_EQ(desk.boxes[5].caption, "Tax Forms");
    EXPECT_TRUE(desk.boxes[5].html);
    EXPECT_EQ(desk.boxes[6].text, "Enter the folder with its drive.");
}

TEST(Messages, QuestionsAnswerWhatTheUserChose) {
    ScriptedDesk desk;
    const MessageContextContainer container(here);
    desk.Answer(10175, 257, "Yes");
    EXPECT_EQ(container.YesNoMsgO(Module::Payroll, 10175, 47, 257), 1);
    desk.Answer(10175, 257); // Enter
    EXPECT_EQ(container.YesNoMsgO(Module::Payroll, 10175, 47, 257), 0);
    desk.Answer(10175, 257);
    EXPECT_EQ(container.YesNoMsgO(Module::Payroll, 10175, 47, 257, true), 1);
    desk.AnswerText("really", "No");
    EXPECT_FALSE(ConfirmMsgO(here, Module::Payroll, 10175, 47, "Do you really?"));
    desk.AnswerMessage(455, "Update Settings");
    EXPECT_EQ(VXActionMessageWithHelpO(here, Module::Payroll, 455, "HAP"), 59);
    desk.AnswerMessage(15237, "Later");
    EXPECT_EQ(VXActionMessageO(here, 0, Module::Main, 15237, std::string(3000, 'x')), 2);
    EXPECT_EQ(desk.boxes.back().text.size(), 2560u);
    EXPECT_EQ(desk.boxes.front().caption, "Payroll Service");
}

TEST(Messages, ChoicesHaveTheirOwnButtons) {
    ScriptedDesk desk;
    desk.Answer(10194, 159, "Get Help");
    EXPECT_EQ(MessageContextContainer(here).VXMSG_MessageO(
                  {.module = Module::Payroll,
                   .icon = IconWarning,
                   .buttonSet = 0,
                   .list = 10194,
                   .caption = 254,
                   .buttons = {252, 253},
                   .text = 159}),
              0);
    desk.Answer(10200, 453, "OK");
    EXPECT_EQ(MessageContextContainer(here).VXMSG_MessageO(
                  {.module = Module::Payroll, .list = 10200, .caption = 454, .buttons = {252}, .text = 453}),
              0);
    EXPECT_EQ(desk.boxes[0].buttons, (std::vector<std::string>{"Get Help", "Close"}));
    EXPECT_EQ(desk.boxes[0].cancelButton, 1);
}

TEST(Messages, DelayedOnesAreShownByTheOutermostLoop) {
    struct InUse : MU_Message {
        explicit InUse(bool& gone) : gone(gone) {}
        ~InUse() override { gone = true; }
        void CreateMessageStr(std::string& out) override { out = "Pat has it"; }
        bool& gone;
    };
    ScriptedDesk desk;
    bool gone = false;
    new DelayedMultiUserMsg(new InUse(gone));
    new DelayedWarnMsg(Module::Payroll, 10230, 44);
    EXPECT_TRUE(desk.boxes.empty());
    desk.AnswerText("Pat has it");
    desk.Answer(10230, 44);
    while (RunNextSequenced()) {
    }
    EXPECT_TRUE(gone);
    ASSERT_EQ(desk.boxes.size(), 2u);
    EXPECT_EQ(desk.boxes[0].caption, "In Use");
}

} // namespace
