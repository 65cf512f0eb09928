#pragma once
// The desk on a terminal: boxes, forms and wizards are printed and worked with typed lines (terminal/actions.h), and
// progress is one updating line. Input that is not a terminal is a script of the same lines (terminal/answers.h). If
// that input is empty, nobody is there: questions take their default, and forms and wizards are cancelled.
#include "app/terminal/answers.h"
#include "app/terminal/display.h"
#include "app/terminal/input.h"
#include "app/terminal/pages.h"
#include "host/desk/desk.h"
#include "host/desk/resourceids.h"

#include <unistd.h>

#include <optional>
#include <set>
#include <string>
#include <utility>

class TerminalDesk : public Desk {
public:
    explicit TerminalDesk(int input = STDIN_FILENO) : m_input(input), m_answers(m_input) {}

    std::int32_t Message(const Box& box) override;
    void Form(FormDriver& form) override;
    void Changed(FormDriver& form) override;
    void Wizard(WizardDriver& wizard) override;
    void Page(PageDriver& page) override;
    bool Working(const Progress& progress) override;
    bool Dialog(const std::string& name, Values& values) override;
    std::span<const WindowInfo> OpenWindows() override;
    bool CloseWindows(const std::set<std::int32_t>& kinds) override;

    // Ends the line that shows running work, so that other text starts on its own.
    void EndLine();

    // Whether a user or a script provides input. Waits for the first line or the end of a redirected input.
    bool IsAnybodyThere() { return m_answers.IsAnybodyThere(); }
    // Whether the person has pressed Ctrl-C or ended the input, which is no decision.
    bool IsCancelled() const { return terminal::EverInterrupted() || m_answers.HasLeftUnanswered(); }
    // Throws if the script has failed. From then on every window is cancelled, so a step calls this before it takes a
    // cancelled window for the user's decision, or goes on to change something.
    void CheckScript() const;
    // The same at the end of the run, where a line that is left over is a failure too.
    void EndScript();

    // What this run has shown so far, for steps whose library call returns no result.
    bool HasShown(TextId text) const { return m_textsShown.contains({text.list, text.entry}); }
    bool HasShown(MessageId message) const { return m_textsShown.contains({0, message.number}); }
    bool HasShownForm() const { return m_formsShown > 0; } // or a wizard
    bool HasShownPane(std::int16_t pane) const { return m_panesShown.contains(pane); }

    // With nobody there, this question is answered with its first button, in place of its default.
    void AgreeAlone(TextId question) { m_agreed = question; }
    // From now on, whoever cancels a question also cancels the work that asks it.
    void CancelWorkWithQuestions() { m_cancelsWork = true; }
    // This PIN is used without asking.
    void SupplyPin(const std::string& pin) { m_pin = pin; }
    // Sets a hint for the PIN prompt.
    void HintPin(const std::string& hint) { m_pinHint = hint; }

    // Pages of this server, and of no other, are requested with the header.
    void SignIn(const terminal::PageSignIn& signIn) { m_signIn = signIn; }
    terminal::PageEnd LastPageEnd() const { return m_lastPageEnd; }

private:
    // The state before a line is carried out.
    struct Before {
        terminal::View view;
        std::int16_t selected;
        std::int32_t windowsOpened;
        std::int32_t formsShown;
    };

    bool MustStop() const;
    void ShowStep(const std::string& text);
    std::string WithConnectionProblem(const std::string& text);
    std::int32_t AskForButton(const Box& box);
    bool AskForPin(Values& values);
    bool Work(FormDriver& form, WizardDriver* wizard);
    void ShowEffect(const FormDriver& form, const WizardDriver* wizard, const Before& before, bool refused);

    terminal::Input m_input;
    terminal::Answers m_answers;
    std::string m_shown;
    std::optional<std::string> m_pin;
    std::string m_pinHint;
    TextId m_agreed;
    std::string m_shownProblem;
    terminal::PageSignIn m_signIn;
    terminal::PageEnd m_lastPageEnd = terminal::PageEnd::NotOpened;
    std::vector<WindowInfo> m_windows;
    std::set<std::pair<std::int32_t, std::int32_t>> m_textsShown; // list and entry
    std::int32_t m_formsShown = 0;
    std::set<std::int16_t> m_panesShown;
    bool m_helpOffered = false;
    bool m_cancelsWork = false;
    bool m_cancelling = false; // a window is being cancelled, and so is whatever that opens
};
