#include "host/desk/scripted.h"
#include "host/dialogkit/form.h"
#include "host/dialogkit/waiting.h"
#include "host/hostshell/messages.h"
#include "host/windows/messagequeue.h"
#include "host/windows/screen.h"

#include <gtest/gtest.h>

#include <set>

namespace {

// Keeps the events in order and answers what the test wants.
struct Recorder {
    std::vector<std::int32_t> events;
    std::map<std::pair<std::int32_t, std::int32_t>, std::int64_t> answers; // by event and object
    std::function<void(FormWinTag*, FormEventType, std::int16_t)> then;

    FormProc Procedure() {
        return [this](FormWinTag* form, FormEventType event, FormObjTag*, std::int16_t number, std::int64_t,
                      std::int64_t) {
            if (event != FormEvent::Idle || events.empty() || events.back() != event) events.push_back(event);
            if (then) then(form, event, number);
            const auto found = answers.find({event, number});
            return found == answers.end() ? 0 : found->second;
        };
    }
};

class Forms : public ::testing::Test {
protected:
    ~Forms() override { MessageQueue::Reset(); }

    std::int16_t Run(std::int16_t form, std::function<void(FormDriver&)> user, const FormBinds& binds = {}) {
        desk.OnForm(form, std::move(user));
        std::int16_t answer = 0;
        FormWinCreate(Module::Payroll, form, recorder.Procedure(), nullptr, 0, nullptr, true, &answer, binds);
        return answer;
    }

    ScriptedDesk desk;
    Recorder recorder;
};

using Events = std::vector<std::int32_t>;

TEST_F(Forms, EventsComeInTheirOrder) {
    EXPECT_EQ(Run(32624, [](FormDriver& form) { form.Press(51); }), 51);
    EXPECT_EQ(recorder.events, (Events{0, 54, 77, 13, 2, 58, 3, 5, 29}));
    recorder.events.clear();
    EXPECT_EQ(Run(32624, [](FormDriver& form) { form.Press(52); }), 52);
    EXPECT_EQ(recorder.events, (Events{0, 54, 77, 13, 5, 29}));
    recorder.events.clear();
    EXPECT_EQ(Run(32624, [](FormDriver& form) { form.CloseBox(); }), 52);
    EXPECT_EQ(recorder.events, (Events{0, 54, 77, 14, 5, 29}));
}

TEST_F(Forms, TheProcedureKeepsAFormOpen) {
    const std::pair<std::int32_t, std::int32_t> refusals[] = {
        {FormEvent::Press, 51}, {FormEvent::Ok, 51}, {FormEvent::Accepting, 0}};
    const std::int64_t answers[] = {-1, 1, 2};
    for (std::size_t i = 0; i < 3; ++i) {
        recorder.answers = {{refusals[i], answers[i]}};
        EXPECT_EQ(Run(32624,
                      [](FormDriver& form) {
                          form.Press(51);
                          EXPECT_TRUE(form.IsOpen());
                          form.Press(52);
                      }),
                  52);
    }
    // Only the low half of the answer to a press counts.
    recorder.answers = {{{FormEvent::Press, 51}, std::int64_t{7} << 16}};
    EXPECT_EQ(Run(32624, [](FormDriver& form) { form.Press(51); }), 51);
}

TEST_F(Forms, ACloseBoxOfAChangedFormAsks) {
    recorder.answers = {{{FormEvent::CloseBox, 0}, 1}};
    desk.Answer(4900, 3, "Yes");
    EXPECT_EQ(Run(32624, [](FormDriver& form) { form.CloseBox(); }), 51);
    desk.Answer(4900, 3, "No");
    EXPECT_EQ(Run(32624, [](FormDriver& form) { form.CloseBox(); }), 52);
}

TEST_F(Forms, AProcedureClosesWithItsOwnNumber) {
    recorder.answers = {{{FormEvent::Press, 2}, -2}};
    recorder.then = [](FormWinTag* form, FormEventType event, std::int16_t number) {
        if (event != FormEvent::Press) return;
        FormWinClose(form, number);
        EXPECT_EQ(FormWinGetObjTitle(form, 2, 100), "Turn Off"); // still there until it has answered
    };
    EXPECT_EQ(Run(5002, [](FormDriver& form) { form.Press(2); }), 2);
    EXPECT_EQ(recorder.events, (Events{0, 54, 77, 13, 5, 29}));
}

TEST_F(Forms, OneThatCannotBeMadeSeesNoEvent) {
    RefuseForm(32624);
    EXPECT_EQ(FormWinCreate(Module::Payroll, 32624, recorder.Procedure(), nullptr, 0, nullptr, true, nullptr), nullptr);
    EXPECT_EQ(FormWinCreate(Module::Main, 32624, recorder.Procedure(), nullptr, 0, nullptr, true, nullptr), nullptr);
    EXPECT_TRUE(recorder.events.empty());
    recorder.answers = {{{FormEvent::Build, 0}, 1}};
    EXPECT_NE(FormWinCreate(Module::Payroll, 32624, recorder.Procedure(), nullptr, 0, nullptr, true, nullptr), nullptr);
    EXPECT_EQ(recorder.events, (Events{0, 5, 29}));
    EXPECT_TRUE(desk.forms.empty());
}

TEST_F(Forms, ValuesAreStoredAfterTheyWereAcceptedAndBeforeTheyAreTold) {
    std::uint32_t token = 5;
    std::vector<std::uint32_t> seen;
    FormProc procedure = [&](FormWinTag*, FormEventType event, FormObjTag*, std::int16_t number, std::int64_t a,
                             std::int64_t) -> std::int64_t {
        if (number != 102) return 0;
        if (event == FormEvent::FieldLeft) {
            seen.push_back(token);
            return *reinterpret_cast<const std::uint32_t*>(a) == 13;
        }
        if (event == FormEvent::FieldChanged) seen.push_back(token);
        return 0;
    };
    desk.OnForm(8365, [&](FormDriver& form) {
        EXPECT_EQ(form.Text(102), "5");
        EXPECT_TRUE(form.Type(102, "42"));
        EXPECT_FALSE(form.Type(102, "13"));          // refused
        EXPECT_FALSE(form.Type(102, "x"));           // cannot be read
        EXPECT_FALSE(form.Type(102, "99999999999")); // cut to 10 digits, still too large
        EXPECT_EQ(form.Text(102), "42");
        form.Press(52); // help: does not close
        EXPECT_TRUE(form.IsOpen());
        form.Press(51);
    });
    std::int16_t answer = 0;
    FormWinCreate(Module::Payroll, 8365, procedure, nullptr, 0, nullptr, true, &answer, {{102, &token}});
    EXPECT_EQ(answer, 51);
    EXPECT_EQ(token, 42u);
    EXPECT_EQ(seen, (std::vector<std::uint32_t>{5, 42, 42}));
}

TEST_F(Forms, TickingABoxEnablesTheButton) {
    std::uint8_t confirmed = 0;
    recorder.then = [](FormWinTag* form, FormEventType event, std::int16_t number) {
        if (event == FormEvent::Build) ObjDisable({form, 51});
        if (event == FormEvent::FieldChanged && number == 29747) ObjEnable({form, 51});
    };
    EXPECT_EQ(Run(32510,
                  [](FormDriver& form) {
                      EXPECT_FALSE(form.Press(51));
                      EXPECT_TRUE(form.Tick(29747, true));
                      EXPECT_EQ(form.Text(29747), "I understand");
                      form.Press(51);
                  },
                  {{29747, &confirmed}}),
              51);
    EXPECT_EQ(confirmed, 1);
}

// The way an exchange runs: posted by the first idle event, inside the form, which it closes itself.
TEST_F(Forms, WorkRunsInsideAFormAndHearsItsCancelButton) {
    struct Work : AppMsg {
        explicit Work(FormWinTag* form, std::vector<std::string>& log) : form(form), log(log) {}
        std::int32_t ProcessMsg() override {
            ObjSetText({form, 32306}, "Sending");
            ObjShow({form, 32307});
            ObjMessage({form, 32307}, 18, 50);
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
        log.push_back(form.Text(32306) + " " + std::to_string(form.Value(32307)));
        EXPECT_EQ(form.Value(32307) == 50 && form.Press(52), form.Value(32307) == 50);
        EXPECT_FALSE(form.CloseBox());
    });
    FormWinCreateHidden(Module::Payroll, 32303, procedure, nullptr, 0, false);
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
            ObjSetText({form, 32306}, "hidden");
            ShowWindow(FormWinGetWindow(form), 5);
            ObjSetText({form, 32306}, "shown");
            FormWinClose(form, 1);
        });
    };
    std::vector<bool> pressed;
    desk.OnChanged([&](FormDriver& form) { pressed.push_back(form.Press(52)); });
    FormWinCreateHidden(Module::Payroll, 32303, recorder.Procedure(), nullptr, 0, true);
    EXPECT_EQ(pressed, (std::vector<bool>{false, true}));
    EXPECT_EQ(WMFrontWindow(), 0u);
}

TEST_F(Forms, OneThatIsNotModalLivesOn) {
    FormDriver* open = nullptr;
    desk.OnForm(5000, [&](FormDriver& form) { open = &form; });
    FormWinTag* form = FormWinCreate(Module::Payroll, 5000, recorder.Procedure(), &desk, 0, nullptr, false, nullptr);
    ASSERT_TRUE(form);
    EXPECT_EQ(FormWinGetRefCon(form), &desk);
    EXPECT_TRUE(desk.forms.empty());
    MessageQueue::RunWaiting();
    ASSERT_TRUE(open);
    EXPECT_TRUE(open->Type(220, "1.25"));
    FormWinClose(form, 52);
    EXPECT_EQ(recorder.events, (Events{0, 54, 77, 11, 15, 77, 5, 29}));
    FormWinClose(form, 52); // its owner did not notice
    EXPECT_FALSE(open->IsOpen());
}

TEST_F(Forms, AFormThatTheDeskLeavesOpenIsCancelled) {
    EXPECT_EQ(Run(32624, [](FormDriver&) {}), 52);
    EXPECT_EQ(recorder.events.back(), FormEvent::Last);
}

} // namespace
