/*
 * Runs wizards on a ScriptedDesk and checks which callbacks the frame makes, in what order and
 * with which values. RecordingWizard writes most callbacks to a log and can refuse, redirect or
 * skip through a few switches. The script given to OnWizard is called again for each pane that is
 * shown, and acts as the user there; Take empties the log between steps, so a comparison covers
 * just the calls since the last one. Edits go through bound fields into the test's variables,
 * which must outlive the call to Wizard.
 */
#include "host/dialogkit/wizard.h"
#include "host/dialogkit/picklists.h"
#include "host/dialogkit/table.h"

#include "host/corekit/memory.h"
#include "host/dialogkit/objects.h"
#include "resources/forms.h"
#include "resources/picklists.h"
#include "tests/fixture/scripteddesk.h"

#include <gtest/gtest.h>

#include <cstring>

namespace {

namespace wc = form::WorkersCompWizard;

// Records every call from the frame.
class RecordingWizard : public CWizardIF {
public:
    void OnButtonClick(FormMgrTag*, std::int16_t pane, std::int16_t button) override { Log("click", pane, button); }
    void OnPaneCreated(FormMgrTag* manager, std::int16_t pane) override {
        Log("created", pane);
        EXPECT_EQ(FormMgrGetDataHandle(manager), this);
        // Moves on from inside the callback, before the user sees the pane; 0 means that no pane
        // is skipped.
        if (pane == skipped) DoNext(wc::CodesPane);
    }
    // The text is passed in a buffer that may be rewritten in place. "made longer" needs 12 bytes
    // with its terminator and fits the 20 bytes bound to the State field. Returning false refuses
    // the entry.
    bool OnValidateField(std::int16_t pane, std::int16_t field, FormObjTag*, char* text, bool, bool) override {
        Log("field", pane, field);
        if (std::strcmp(text, "long") == 0) std::strcpy(text, "made longer");
        return std::strcmp(text, "bad") != 0;
    }
    bool OnValidatePane(std::int16_t pane) override {
        Log("validate", pane);
        return !refuse;
    }
    // The frame proposes the next pane and the wizard may replace it. The log line is written
    // first, so it holds the proposal and not the replacement.
    bool OnNext(std::int16_t pane, std::int16_t& next) override {
        Log("next", pane, next);
        if (pane == wc::CodesPane) next = wc::SummaryPane;
        return true;
    }
    void OnPrev(std::int16_t pane, std::int16_t& prev) override { Log("prev", pane, prev); }
    bool OnFinish(std::int16_t pane) override {
        Log("finish", pane);
        return true;
    }
    // Shares its switch with OnValidatePane, so refuse blocks both leaving the pane and
    // cancelling.
    bool OnCancel(std::int16_t pane) override {
        Log("cancel", pane);
        return !refuse;
    }
    void OnDataChanged(FormMgrTag*, std::int16_t field) override { Log("changed", field); }
    void SetPrevNextAndHapID(std::int16_t pane, std::int16_t& prev, std::int16_t& next, std::string& help) override {
        Log("neighbours", prev, next);
        // Takes away the way back from the summary, which is why CanBack is false there.
        if (pane == wc::SummaryPane) prev = NoPreviousPane;
        help = "HAP";
    }
    // Returning true swallows the key before it reaches the field.
    bool OnBeforeKey(FormMgrTag*, std::int16_t, std::int16_t, KeyEvent& key) override { return key.code == '@'; }
    // Keeps the frame's own choice unless a test has set first to something other than 0.
    std::int16_t GetFirstPane(std::int16_t pane) override { return first ? first : pane; }
    void OnFirstTimeSetup() override { log.push_back("setup"); }
    std::int64_t UserFormProc(FormWinTag*, FormEventType event, FormObjTag*, std::int16_t, std::int64_t,
                              std::int64_t) override {
        Log("form", event);
        // Refusing at this event keeps the form open even though OnFinish has already agreed.
        return event == FormEvent::Accepting && keepOpen ? std::int64_t{FormReply::DoNotAccept} : 0;
    }
    std::int64_t UserSubFormProc(FormMgrTag*, FormEventType event, FormObjTag*, std::int16_t, std::int64_t,
                                 std::int64_t) override {
        Log("pane", event);
        return 0;
    }

    // Joins the name and the numbers with spaces: Log("next", 200, 300) records "next 200 300".
    template <class... Numbers>
    void Log(std::string what, Numbers... numbers) {
        ((what += " " + std::to_string(numbers)), ...);
        log.push_back(what);
    }
    // Hands over the log and leaves an empty one behind.
    std::vector<std::string> Take() { return std::exchange(log, {}); }

    std::vector<std::string> log;
    bool refuse = false;
    bool keepOpen = false;
    std::int16_t skipped = 0;
    std::int16_t first = 0;
};

using Calls = std::vector<std::string>;

TEST(WizardFrame, CallsTheWizardInOrder) {
    ScriptedDesk desk;
    RecordingWizard wizard;
    char stateId[20] = "CA board";
    std::int32_t uses = 1;
    std::int32_t step = 0;
    desk.OnWizard(wc::Id, [&](WizardDriver& frame) {
        // Counts visits, not panes: the authority pane is handled by case 0 and, after Back, by
        // case 2.
        switch (step++) {
        case 0:
            EXPECT_EQ(
                wizard.Take(), (Calls{"setup", "form 0", "neighbours 0 300", "pane 0", "created 200", "pane 148"}));
            EXPECT_FALSE(frame.CanBack());
            EXPECT_EQ(frame.Text(wc::State), "CA board");
            EXPECT_EQ(frame.Caption(wc::State), "Your account number there");
            // The 20 bytes of stateId less one for the terminator.
            EXPECT_EQ(frame.Room(wc::State), 19);
            EXPECT_EQ(frame.Text(wc::Authority), ""); // not bound
            EXPECT_EQ(frame.Text(PaneTitleObject), "Tax Authority");
            EXPECT_FALSE(frame.Type(wc::State, "bad"));
            // Without the "@" the field receives "long", which OnValidateField turns into "made
            // longer".
            EXPECT_TRUE(frame.Type(wc::State, "lo@ng")); // the wizard swallows that key
            EXPECT_EQ(frame.Text(wc::State), "made longer");
            // Two checks but a single change: the refused "bad" is never reported as changed.
            EXPECT_EQ(wizard.Take(), (Calls{"field 200 202", "field 200 202", "pane 15", "changed 202"}));
            wizard.refuse = true;
            EXPECT_FALSE(frame.Next());
            EXPECT_FALSE(frame.Cancel());
            wizard.refuse = false;
            // Throws away the calls from the two refused attempts.
            wizard.Take();
            EXPECT_TRUE(frame.Next());
            EXPECT_EQ(
                wizard.Take(),
                (Calls{"validate 200", "next 200 300", "neighbours 200 400", "pane 0", "created 300", "pane 148"}));
            return;
        case 1:
            EXPECT_EQ(frame.Pane(), wc::CodesPane);
            EXPECT_TRUE(frame.Back());
            EXPECT_EQ(wizard.Take().front(), "prev 300 200");
            return;
        // Jumps to a pane from outside any callback, past the usual order.
        case 2: wizard.DoNext(wc::FactorPane); return;
        case 3:
            wizard.Take();
            EXPECT_TRUE(frame.IsTicked(wc::UseFactor));
            EXPECT_EQ(frame.Group(wc::UseNoFactor), frame.Group(wc::UseFactor));
            // A ticked radio button can't be cleared on its own and takes no typed text; choosing
            // the other one in its group is the way to change it.
            EXPECT_FALSE(frame.Tick(wc::UseFactor, false) || frame.Type(wc::UseFactor, "0"));
            EXPECT_TRUE(frame.Choose(wc::UseNoFactor, 0));
            // The bound variable changes at the moment of the choice, without waiting for Finish.
            EXPECT_EQ(uses, 0);
            EXPECT_FALSE(frame.IsTicked(wc::UseFactor));
            EXPECT_EQ(wizard.Take(), (Calls{"pane 13", "click 400 402", "changed 402"}));
            wizard.DoNext(wc::CodesPane);
            return;
        case 4:
            EXPECT_TRUE(frame.Next()); // the wizard chose the last pane
            return;
        default:
            EXPECT_EQ(frame.Pane(), wc::SummaryPane);
            EXPECT_FALSE(frame.CanNext() || frame.CanBack());
            wizard.Take();
            wizard.keepOpen = true;
            EXPECT_FALSE(frame.Finish());
            EXPECT_FALSE(frame.CloseBox());
            wizard.keepOpen = false;
            EXPECT_TRUE(frame.Finish());
            // The refused Finish had already run OnValidatePane and OnFinish, and both run again
            // on the second attempt, so OnFinish must be able to cope with more than one call.
            EXPECT_EQ(wizard.Take(), (Calls{"validate 900", "finish 900", "form 58", "form 58", "validate 900",
                                            "finish 900", "form 58", "form 5", "form 29"}));
        }
    });
    Wizard(Module::Payroll, wc::Id, 0, &wizard,
           {{wc::State, WizardField::Edit, stateId, sizeof stateId},
            {wc::UseFactor, WizardField::Radio, &uses},
            {wc::UseNoFactor, WizardField::Radio, &uses}});
    EXPECT_EQ(desk.panes, (std::vector<std::int16_t>{wc::AuthorityPane, wc::CodesPane, wc::AuthorityPane,
                                                     wc::FactorPane, wc::CodesPane, wc::SummaryPane}));
    EXPECT_STREQ(stateId, "made longer");
    // Closing the frame made no further calls to the wizard after the script's last Take.
    EXPECT_TRUE(wizard.log.empty());
    wizard.DoNext(wc::CodesPane); // no frame any more
}

TEST(WizardFrame, APaneCanBeSkippedWhenItIsCreated) {
    ScriptedDesk desk;
    RecordingWizard wizard;
    wizard.skipped = wc::AuthorityPane;
    desk.OnWizard(wc::Id, [&](WizardDriver& frame) {
        EXPECT_EQ(frame.Pane(), wc::CodesPane);
        EXPECT_TRUE(frame.Esc());
    });
    Wizard(Module::Payroll, wc::Id, 0, &wizard, {});
    // The skipped pane was created but does not count as shown.
    EXPECT_EQ(desk.panes.size(), 1u);
}

TEST(WizardFrame, PickListsShowTextsAndStoreNumbers) {
    ScriptedDesk desk;
    RecordingWizard wizard;
    wizard.first = form::Checkup::TrackingPane;
    const std::int16_t field = form::Checkup::TrackingType;
    std::int32_t state = pick::MaritalStatus::Married;
    PickListTag* list = PickListIDLoadResource(pick::MaritalStatus::Id, Module::Lists);
    ASSERT_EQ(PickListGetItemCount(list), 4);
    // Room for four characters and the terminator, so the item's text is cut to "Wido".
    char text[5];
    PickListGetText(list, PickListGetItemID(list, 3), text, sizeof text);
    EXPECT_STREQ(text, "Wido");
    desk.OnWizard(form::Checkup::Id, [&](WizardDriver& frame) {
        EXPECT_EQ(frame.Text(field), "Married");
        EXPECT_EQ(frame.Choices(field).size(), 4u);
        EXPECT_TRUE(frame.Choose(field, 0));
        EXPECT_EQ(frame.Text(field), "Single");
        EXPECT_EQ(frame.Value(field), 0);
        EXPECT_TRUE(frame.Type(field, "Divorced"));
        // Neither an unlisted text nor a number is accepted, and the earlier choice stays in
        // place.
        EXPECT_FALSE(frame.Type(field, "Unknown") || frame.Type(field, "999"));
        // Value is a position in Choices here, whereas state receives the item's own number.
        EXPECT_EQ(frame.Choices(field).at(static_cast<std::size_t>(frame.Value(field))), "Divorced");
        frame.Cancel();
    });
    Wizard(Module::Payroll, form::Checkup::Id, 0, &wizard, {{field, WizardField::PickList, &state, list}});
    // Cancel does not undo the choice; the variable was already written when the text was
    // accepted.
    EXPECT_EQ(state, pick::MaritalStatus::Divorced);
    // The wizard does not take over the list, so it is freed here, once Wizard has returned and no
    // field uses it.
    Util::GetMemoryManager()->Free(list);
}

} // namespace
