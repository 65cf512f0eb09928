/*
 * Shows message boxes on a ScriptedDesk, which plays the user, and compares what the desk recorded
 * in desk.boxes with what was asked for. Where a choice matters, the answer is queued before the
 * call, because the call itself returns the chosen button. Delayed messages split this in two:
 * constructing one shows nothing, and the box appears when RunNextSequenced runs.
 */
#include "host/dialogkit/messages.h"
#include "host/dialogkit/delayed.h"
#include "resources/messages.h"
#include "resources/texts/files.h"
#include "resources/texts/restrictions.h"
#include "resources/texts/service.h"
#include "resources/texts/status.h"
#include "resources/texts/warnings.h"
#include "tests/fixture/scripteddesk.h"

#include <gtest/gtest.h>

namespace {

const Util::SourceContext here("messages.cpp", 1, "Test", "Test()");

TEST(Messages, ShowResourceTextsAndLiteralTexts) {
    ScriptedDesk desk;
    desk.AllowBoxes();
    WarnMsgO(here, text::CannotChangeStateID);
    // The percent signs must come out unchanged, so a literal text may not be treated as a format
    // string; "%s" here has no argument to match it.
    WarnMsgO(here, textlist::Restrictions, std::string("100% of 5%s"));
    VXWarnMsgO(here, message::AccountNotInDollars);
    VXInfoMsgO(here, "ready");
    WarnMsgWithHelpO(here, text::TrackingTypeNotUsable, "HAP_BROKEN_LINK");
    MessageContextContainer(here).InfoMsgOHTML(text::ServiceFilesFormCaption, text::ServiceFilesForm);
    MessageContextContainer(here).StopMsgNativeO(text::FolderNeedsDrive, 0);
    // An ASSERT, because the checks below index up to boxes[6] and would read past the end if a
    // box were absent.
    ASSERT_EQ(desk.boxes.size(), 7u);
    EXPECT_EQ(desk.boxes[0].text, "You cannot change this state ID while the tax service is active.");
    EXPECT_EQ(desk.boxes[1].text, "100% of 5%s");
    EXPECT_EQ(desk.boxes[2].text, "Choose an account in US dollars.");
    EXPECT_EQ(desk.boxes[2].entry, message::AccountNotInDollars.number);
    EXPECT_EQ(desk.boxes[3].kind, BoxKind::Information);
    EXPECT_EQ(desk.boxes[4].helpTopic, "HAP_BROKEN_LINK");
    EXPECT_EQ(desk.boxes[5].caption, "Tax Forms");
    EXPECT_TRUE(desk.boxes[5].html);
    EXPECT_EQ(desk.boxes[6].text, "Enter the folder with its drive.");
}

TEST(Messages, QuestionsReturnTheUsersChoice) {
    ScriptedDesk desk;
    const MessageContextContainer container(here);
    desk.Answer(text::WithdrawQuestion, "Yes");
    EXPECT_EQ(container.YesNoMsgO(text::ServiceCaption, text::WithdrawQuestion), 1);
    // Without a label the default button is taken. The same question then gives 0 (No), and 1
    // (Yes) once the third argument of YesNoMsgO is true.
    desk.Answer(text::WithdrawQuestion); // Enter
    EXPECT_EQ(container.YesNoMsgO(text::ServiceCaption, text::WithdrawQuestion), 0);
    desk.Answer(text::WithdrawQuestion);
    EXPECT_EQ(container.YesNoMsgO(text::ServiceCaption, text::WithdrawQuestion, true), 1);
    // AnswerText finds the box by a part of its text: "really" matches "Do you really?".
    desk.AnswerText("really", "No");
    EXPECT_FALSE(ConfirmMsgO(here, text::ServiceCaption, "Do you really?"));
    desk.AnswerMessage(message::UpdateStopped, "Update Settings");
    EXPECT_EQ(VXActionMessageWithHelpO(here, message::UpdateStopped, "HAP"), answer::UpdateStopped::UpdateSettings);
    desk.AnswerMessage(message::PendingPaychecks, "Later");
    EXPECT_EQ(
        VXActionMessageO(here, message::PendingPaychecks, std::string(3000, 'x')), answer::PendingPaychecks::Later);
    // The 3000 characters passed in were cut to 2560, so a long text is shortened rather than
    // refused.
    EXPECT_EQ(desk.boxes.back().text.size(), 2560u);
    EXPECT_EQ(desk.boxes.front().caption, "Payroll Service");
}

TEST(Messages, ChoicesHaveTheirOwnButtons) {
    ScriptedDesk desk;
    desk.Answer(text::CannotConnect, "Get Help");
    // The result is the position of the pressed button: "Get Help" is first in the list, hence 0.
    EXPECT_EQ(MessageContextContainer(here).VXMSG_MessageO(
                  {.icon = IconWarning,
                   .buttonSet = ButtonSet::Labelled,
                   .caption = text::CannotConnectCaption,
                   .buttons = {text::CannotConnectHelpButton, text::CannotConnectCloseButton},
                   .text = text::CannotConnect}),
              0);
    desk.Answer(text::WorkersCompTurnedOff, "OK");
    // No button set is given here, so the label "Ignored" has no effect and the box is answered
    // with "OK".
    EXPECT_EQ(MessageContextContainer(here).VXMSG_MessageO(
                  {.module = Module::Payroll,
                   .list = textlist::Warnings.number,
                   .caption = text::WorkersCompTurnedOffCaption.entry,
                   .buttons = {"Ignored"},
                   .text = text::WorkersCompTurnedOff.entry}),
              0);
    EXPECT_EQ(desk.boxes[0].buttons, (std::vector<std::string>{"Get Help", "Close"}));
    EXPECT_EQ(desk.boxes[0].cancelButton, 1);
}

TEST(Messages, DelayedMessagesAreShownByTheOutermostLoop) {
    // Reports its own destruction through a reference, so the flag must outlive the message.
    struct InUse : MU_Message {
        explicit InUse(bool& destroyed) : destroyed(destroyed) {}
        ~InUse() override { destroyed = true; }
        void CreateMessageStr(std::string& out) override { out = "Pat has it"; }
        bool& destroyed;
    };
    ScriptedDesk desk;
    bool destroyed = false;
    // Neither object is deleted here. The destroyed flag, checked after the loop, shows that the
    // inner message was released along with its delivery.
    new DelayedMultiUserMsg(new InUse(destroyed));
    new DelayedWarnMsg(text::CannotChangeOnService);
    EXPECT_TRUE(desk.boxes.empty());
    desk.AnswerText("Pat has it");
    desk.Answer(text::CannotChangeOnService);
    // Drains the queue; a false result ends the loop, so both messages have been shown by then.
    while (RunNextSequenced()) {
    }
    EXPECT_TRUE(destroyed);
    ASSERT_EQ(desk.boxes.size(), 2u);
    EXPECT_EQ(desk.boxes[0].caption, "In Use");
}

} // namespace
