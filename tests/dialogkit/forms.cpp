#include "resources/forms.h"
#include "host/dialogkit/form.h"
#include "host/dialogkit/messages.h"
#include "host/dialogkit/objects.h"
#include "host/dialogkit/waiting.h"
#include "host/hostshell/messages.h"
#include "host/windows/messagequeue.h"
#include "host/windows/screen.h"
#include "resources/texts/formquestions.h"
#include "tests/fixture/scripteddesk.h"

#include <gtest/gtest.h>

#include <set>

namespace {

// Records the events in order and returns the results that the test sets.
struct Recorder {
    std::vector<std::int32_t> events;
    std::map<std::pair<std::int32_t, std::int32_t>, std::int64_t> results; // by event and object
    std::function<void(FormWinTag*, FormEventType, std::int16_t)> then;

    FormProc Procedure() {
        return [this](FormWinTag* form, FormEventType event, FormObjTag*, std::int16_t number, std::int64_t,
                      std::int64_t) {
            if (event != FormEvent::Idle || events.empty() || events.back() != event) events.push_back(event);
            if (then) then(form, event, number);
            const auto found = results.find({event, number});
            return found == results.end() ? 0 : found->second;
        };
    }
};

class Forms : public ::testing::Test {
public:
    ~Forms() override { MessageQueue::Reset(); }

    std::int16_t Run(std::int16_t form, std::function<void(FormDriver&)> user, const FormBinds& binds = {}) {
        desk.OnForm(form, std::move(user));
        std::int16_t button = 0;
        FormWinCreate(Module::Payroll, form, recorder.Procedure(), nullptr, 0, nullptr, true, &button, binds);
        return button;
    }

    ScriptedDesk desk;
    Recorder recorder;
};

using Events = std::vector<std::int32_t>;
using namespace FormEvent;

// Applications pass and compare these as plain numbers.
TEST(FormNumbers, AreThoseThatApplicationsUse) {
    EXPECT_EQ(
        (Events{Build, Ok, Accepted, Closing, FieldLeft, Press, CloseBox, FieldChanged, Last, Center, Accepting, Idle}),
        (Events{0, 2, 3, 5, 11, 13, 14, 15, 29, 54, 58, 77}));
    EXPECT_EQ((std::vector<std::int64_t>{FormReply::Abort, FormReply::StayOpen, FormReply::DoNotAccept}),
              (std::vector<std::int64_t>{1, 1, 2}));
    EXPECT_EQ(ObjectMessage::SetProgress, 18);
}

TEST_F(Forms, EventsArriveInOrder) {
    EXPECT_EQ(Run(form::InsertDisk::Id, [](FormDriver& form) { form.Press(FormButton::Ok); }), FormButton::Ok);
    EXPECT_EQ(recorder.events, (Events{Build, Center, Idle, Press, Ok, Accepting, Accepted, Closing, Last}));
    recorder.events.clear();
    EXPECT_EQ(Run(form::InsertDisk::Id, [](FormDriver& form) { form.Press(FormButton::Cancel); }), FormButton::Cancel);
    EXPECT_EQ(recorder.events, (Events{Build, Center, Idle, Press, Closing, Last}));
    recorder.events.clear();
    EXPECT_EQ(Run(form::InsertDisk::Id, [](FormDriver& form) { form.CloseBox(); }), FormButton::Cancel);
    EXPECT_EQ(recorder.events, (Events{Build, Center, Idle, CloseBox, Closing, Last}));
}

TEST(WithoutADesk, QuestionsGetTheirDefaultAndFormsAreCancelled) {
    const MessageContextContainer box(Util::SourceContext(HERE));
    EXPECT_EQ(box.YesNoMsgO("", text::SaveChangesQuestion, true), 1);
    EXPECT_EQ(box.YesNoMsgO("", text::SaveChangesQuestion, false), 0);
    Recorder recorder;
    std::int16_t button = 0;
    FormWinCreate(Module::Payroll, form::InsertDisk::Id, recorder.Procedure(), nullptr, 0, nullptr, true, &button);
    EXPECT_EQ(button, FormButton::Cancel);
    EXPECT_EQ(recorder.events, (Events{Build, Center, Idle, Press, Closing, Last}));
}

TEST_F(Forms, TheProcedureKeepsAFormOpen) {
    const std::pair<std::int32_t, std::int32_t> refusals[] = {
        {FormEvent::Press, FormButton::Ok}, {FormEvent::Ok, FormButton::Ok}, {FormEvent::Accepting, 0}};
    const std::int64_t results[] = {-1, FormReply::StayOpen, FormReply::DoNotAccept};
    for (std::size_t i = 0; i < 3; ++i) {
        recorder.results = {{refusals[i], results[i]}};
        EXPECT_EQ(Run(form::InsertDisk::Id,
                      [](FormDriver& form) {
                          form.Press(FormButton::Ok);
                          EXPECT_TRUE(form.IsOpen());
                          form.Press(FormButton::Cancel);
                      }),
                  FormButton::Cancel);
    }
    // Only the low 16 bits of the result for Press count.
    recorder.results = {{{FormEvent::Press, FormButton::Ok}, std::int64_t{7} << 16}};
    EXPECT_EQ(Run(form::InsertDisk::Id, [](FormDriver& form) { form.Press(FormButton::Ok); }), FormButton::Ok);
}

TEST_F(Forms, ClosingAChangedFormAsksWhetherToSave) {
    recorder.results = {{{FormEvent::CloseBox, 0}, FormReply::HasChanges}};
    desk.Answer(text::SaveChangesQuestion, "Yes");
    EXPECT_EQ(Run(form::InsertDisk::Id, [](FormDriver& form) { form.CloseBox(); }), FormButton::Ok);
    desk.Answer(text::SaveChangesQuestion, "No");
    EXPECT_EQ(Run(form::InsertDisk::Id, [](FormDriver& form) { form.CloseBox(); }), FormButton::Cancel);
}

TEST_F(Forms, AProcedureClosesWithItsOwnNumber) {
    recorder.results = {{{FormEvent::Press, form::WorkersCompSetup::TurnOff}, -2}};
    recorder.then = [](FormWinTag* form, FormEventType event, std::int16_t number) {
        if (event != FormEvent::Press) return;
        FormWinClose(form, number);
        EXPECT_EQ(FormWinGetObjTitle(form, form::WorkersCompSetup::TurnOff, 100),
                  "Turn Off"); // the form exists until the procedure returns
    };
    EXPECT_EQ(Run(form::WorkersCompSetup::Id, [](FormDriver& form) { form.Press(form::WorkersCompSetup::TurnOff); }),
              form::WorkersCompSetup::TurnOff);
    EXPECT_EQ(recorder.events, (Events{Build, Center, Idle, Press, Closing, Last}));
}

TEST_F(Forms, AFormThatCannotBeCreatedGetsNoEvent) {
    RefuseForm(form::InsertDisk::Id);
    EXPECT_EQ(
        FormWinCreate(Module::Payroll, form::InsertDisk::Id, recorder.Procedure(), nullptr, 0, nullptr, true, nullptr),
        nullptr);
    EXPECT_EQ(
        FormWinCreate(Module::Main, form::InsertDisk::Id, recorder.Procedure(), nullptr, 0, nullptr, true, nullptr),
        nullptr);
    EXPECT_TRUE(recorder.events.empty());
    recorder.results = {{{FormEvent::Build, 0}, FormReply::Abort}};
    EXPECT_NE(
        FormWinCreate(Module::Payroll, form::InsertDisk::Id, recorder.Procedure(), nullptr, 0, nullptr, true, nullptr),
        nullptr);
    EXPECT_EQ(recorder.events, (Events{Build, Closing, Last}));
    EXPECT_TRUE(desk.forms.empty());
}

TEST_F(Forms, ValuesAreStoredBetweenFieldLeftAndFieldChanged) {
    std::uint32_t token = 5;
    std::vector<std::uint32_t> seen;
    FormProc procedure = [&](FormWinTag*, FormEventType event, FormObjTag*, std::int16_t number, std::int64_t a,
                             std::int64_t) -> std::int64_t {
        if (number != form::TokenReset::NewToken) return 0;
        if (event == FormEvent::FieldLeft) {
            seen.push_back(token);
            return *reinterpret_cast<const std::uint32_t*>(a) == 13;
        }
        if (event == FormEvent::FieldChanged) seen.push_back(token);
        return 0;
    };
    desk.OnForm(form::TokenReset::Id, [&](FormDriver& form) {
        EXPECT_EQ(form.Text(form::TokenReset::NewToken), "5");
        EXPECT_TRUE(form.Type(form::TokenReset::NewToken, "42"));
        EXPECT_FALSE(form.Type(form::TokenReset::NewToken, "13"));          // refused
        EXPECT_FALSE(form.Type(form::TokenReset::NewToken, "x"));           // cannot be read
        EXPECT_FALSE(form.Type(form::TokenReset::NewToken, "99999999999")); // cut to 10 digits, still too large
        EXPECT_EQ(form.Text(form::TokenReset::NewToken), "42");
        form.Press(form::TokenReset::Help); // help: does not close
        EXPECT_TRUE(form.IsOpen());
        form.Press(FormButton::Ok);
    });
    std::int16_t button = 0;
    FormWinCreate(Module::Payroll, form::TokenReset::Id, procedure, nullptr, 0, nullptr, true, &button,
                  {{form::TokenReset::NewToken, &token}});
    EXPECT_EQ(button, FormButton::Ok);
    EXPECT_EQ(token, 42u);
    EXPECT_EQ(seen, (std::vector<std::uint32_t>{5, 42, 42}));
}

TEST_F(Forms, TickingABoxEnablesTheButton) {
    std::uint8_t confirmed = 0;
    recorder.then = [](FormWinTag* form, FormEventType event, std::int16_t number) {
        if (event == FormEvent::Build) ObjDisable({form, FormButton::Ok});
        if (event == FormEvent::FieldChanged && number == form::ConfirmVoid::Understood)
            ObjEnable({form, FormButton::Ok});
    };
    EXPECT_EQ(Run(form::ConfirmVoid::Id,
                  [](FormDriver& form) {
                      EXPECT_FALSE(form.Press(FormButton::Ok));
                      EXPECT_TRUE(form.Tick(form::ConfirmVoid::Understood, true));
                      EXPECT_EQ(form.Text(form::ConfirmVoid::Understood), "I understand");
                      form.Press(FormButton::Ok);
                  },
                  {{form::ConfirmVoid::Understood, &confirmed}}),
              FormButton::Ok);
    EXPECT_EQ(confirmed, 1);
}

// This is how an exchange runs: the first Idle event posts the work, which runs inside the form and then closes it.
TEST_F(Forms, WorkRunsInsideAFormAndReceivesCancel) {
    struct Work : AppMsg {
        explicit Work(FormWinTag* form, std::vector<std::string>& log) : form(form), log(log) {}
        std::int32_t ProcessMsg() override {
            ObjSetText({form, form::ExchangeProgress::Description}, "Sending");
            ObjShow({form, form::ExchangeProgress::Bar});
            ObjMessage({form, form::ExchangeProgress::Bar}, ObjectMessage::SetProgress, 50);
            log.push_back("closing");
            FormWinClose(form, 1);
            WaitForWindowsToClose();
            log.push_back("closed");
            return 0;
        }
        FormWinTag* form;
        std::vector<std::string>& log;
    };
    struct Later : SequencedAppMsg {
        explicit Later(std::vector<std::string>& log) : log(log) {}
        std::int32_t ProcessMsg() override {
            log.push_back("later");
            return 0;
        }
        std::vector<std::string>& log;
    };
    std::vector<std::string> log;
    bool started = false;
    FormProc procedure = [&](FormWinTag* form, FormEventType event, FormObjTag*, std::int16_t number, std::int64_t,
                             std::int64_t) -> std::int64_t {
        if (event == FormEvent::Idle && !std::exchange(started, true)) {
            new Later(log);
            new Work(form, log);
        }
        if (event == FormEvent::Press) log.push_back("press " + std::to_string(number));
        if (event == FormEvent::Last) log.push_back("last");
        return 0;
    };
    desk.OnChanged([&](FormDriver& form) {
        log.push_back(form.Text(form::ExchangeProgress::Description) + " " +
                      std::to_string(form.Value(form::ExchangeProgress::Bar)));
        EXPECT_EQ(form.Value(form::ExchangeProgress::Bar) == 50 && form.Press(FormButton::Cancel),
                  form.Value(form::ExchangeProgress::Bar) == 50);
        EXPECT_FALSE(form.CloseBox());
    });
    FormWinCreateHidden(Module::Payroll, form::ExchangeProgress::Id, procedure, nullptr, 0, false);
    EXPECT_EQ(log, (std::vector<std::string>{
                       "Sending 0", "Sending 0", "Sending 50", "press 52", "closing", "last", "closed"}));
    EXPECT_TRUE(desk.forms.empty());
    EXPECT_TRUE(RunNextSequenced());
    EXPECT_EQ(log.back(), "later");
}

TEST_F(Forms, AHiddenFormTakesNoPressUntilItIsShown) {
    recorder.then = [&](FormWinTag* form, FormEventType event, std::int16_t) {
        if (event != FormEvent::Idle || recorder.events.size() > 3) return;
        MessageQueue::Post([form] {
            ObjSetText({form, form::ExchangeProgress::Description}, "hidden");
            ShowWindow(FormWinGetWindow(form), showNormal);
            ObjSetText({form, form::ExchangeProgress::Description}, "shown");
            FormWinClose(form, 1);
        });
    };
    std::vector<bool> pressed;
    desk.OnChanged([&](FormDriver& form) { pressed.push_back(form.Press(FormButton::Cancel)); });
    FormWinCreateHidden(Module::Payroll, form::ExchangeProgress::Id, recorder.Procedure(), nullptr, 0, true);
    EXPECT_EQ(pressed, (std::vector<bool>{false, true}));
    EXPECT_EQ(WMFrontWindow(), 0u);
}

TEST_F(Forms, AModelessFormStaysOpenUntilClosed) {
    FormDriver* open = nullptr;
    desk.OnForm(form::NewRate::Id, [&](FormDriver& form) { open = &form; });
    FormWinTag* form =
        FormWinCreate(Module::Payroll, form::NewRate::Id, recorder.Procedure(), &desk, 0, nullptr, false, nullptr);
    ASSERT_TRUE(form);
    EXPECT_EQ(FormWinGetRefCon(form), &desk);
    EXPECT_TRUE(desk.forms.empty());
    MessageQueue::RunWaiting();
    ASSERT_TRUE(open);
    EXPECT_TRUE(open->Type(form::NewRate::NextFactor, "1.25"));
    FormWinClose(form, FormButton::Cancel);
    EXPECT_EQ(recorder.events, (Events{Build, Center, Idle, FieldLeft, FieldChanged, Idle, Closing, Last}));
    FormWinClose(form, FormButton::Cancel); // its owner did not notice
    EXPECT_FALSE(open->IsOpen());
}

TEST_F(Forms, AFormThatTheDeskLeavesOpenIsCancelled) {
    EXPECT_EQ(Run(form::InsertDisk::Id, [](FormDriver&) {}), FormButton::Cancel);
    EXPECT_EQ(recorder.events.back(), FormEvent::Last);
}

} // namespace
