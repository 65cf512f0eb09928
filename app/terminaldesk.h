#pragma once
// The desk on a terminal: message boxes are printed, questions are answered by typing, and progress is one updating
// line. If the input is not a terminal, a question takes its default. Forms and wizards are cancelled.
#include "host/desk/desk.h"

#include <string>

class TerminalDesk : public Desk {
public:
    std::int32_t Message(const Box& box) override;
    void Form(FormDriver& form) override;
    void Changed(FormDriver& form) override;
    void Wizard(WizardDriver& wizard) override;
    void Page(PageDriver& page) override;
    bool Working(const Progress& progress) override;
    bool Dialog(const std::string& name, Values& values) override;

    // Ends the line that shows running work, so that other text starts on its own.
    void EndLine();

    // Switches to unattended mode: questions take their default, and this PIN is used.
    void AnswerAlone(const std::string& pin);
    // Sets a hint for the PIN prompt.
    void HintPin(const std::string& hint) { m_pinHint = hint; }

private:
    void ShowStep(const std::string& text);
    bool CanAsk() const;
    std::int32_t AskForButton(const Box& box);
    static std::int32_t AnswerFor(const Box& box);
    std::string WithConnectionProblem(const std::string& text);

    std::string m_shown;
    std::string m_pin;
    std::string m_pinHint;
    std::string m_shownProblem;
    bool m_alone = false;
    bool m_cancelling = false; // a form is being cancelled, and so are its questions
};

// Ctrl-C cancels what runs, as the cancel button of a window would; a second one ends the program.
void CatchInterrupts();
