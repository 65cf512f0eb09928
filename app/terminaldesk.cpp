#include "app/terminaldesk.h"

#include "app/output.h"
#include "host/corekit/scopedvalue.h"
#include "host/windows/http.h"

#include <poll.h>
#include <signal.h>
#include <termios.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <iostream>
#include <string_view>
#include <utility>

namespace {

constexpr char cannotAsk[] = "This cannot be filled in at the terminal, so it is cancelled.\n";

constexpr int interruptedExitCode = 128 + SIGINT;
constexpr int pollMilliseconds = 100;

volatile sig_atomic_t interrupted = 0;

void OnInterrupt(int) {
    if (interrupted) _exit(interruptedExitCode);
    interrupted = 1;
}

// Returns false after Ctrl-C. Polls, because a signal that arrives just before the wait would not end it.
bool WaitForTyping() {
    pollfd typing{STDIN_FILENO, POLLIN, 0};
    while (!interrupted) {
        if (poll(&typing, 1, pollMilliseconds) > 0) return true;
    }
    return false;
}

// Reads a line without echo; returns false if cancelled. Echo is turned off before the prompt appears, so that fast
// typing is hidden too.
bool ReadHidden(const std::string& prompt, std::string& line) {
    termios shown{};
    tcgetattr(STDIN_FILENO, &shown);
    termios hidden = shown;
    hidden.c_lflag &= ~static_cast<tcflag_t>(ECHO);
    tcsetattr(STDIN_FILENO, TCSAFLUSH, &hidden);
    std::cout << prompt << std::flush;
    char typed = 0;
    ssize_t count = 0;
    while (WaitForTyping() && (count = read(STDIN_FILENO, &typed, 1)) == 1 && typed != '\n') line += typed;
    tcsetattr(STDIN_FILENO, TCSAFLUSH, &shown);
    std::cout << "\n";
    return !interrupted && count == 1 && !line.empty();
}

} // namespace

void CatchInterrupts() {
    struct sigaction action = {};
    action.sa_handler = OnInterrupt; // without SA_RESTART, so that a waiting prompt ends too
    sigaction(SIGINT, &action, nullptr);
}

void TerminalDesk::AnswerAlone(const std::string& pin) {
    m_alone = true;
    m_pin = pin;
}

bool TerminalDesk::CanAsk() const { return !m_alone && isatty(STDIN_FILENO) != 0; }

void TerminalDesk::EndLine() {
    if (m_shown.empty()) return;
    if (isatty(STDERR_FILENO) != 0) ClearLine();
    m_shown.clear();
}

// Overwrites the progress line; without a terminal nothing is shown.
void TerminalDesk::ShowStep(const std::string& text) {
    if (text == m_shown) return;
    m_shown = text;
    if (isatty(STDERR_FILENO) == 0) return;
    ClearLine();
    std::cerr << text << std::flush;
}

// Adds what is wrong with the connection, once: the library says only that there is none, and to try again later.
std::string TerminalDesk::WithConnectionProblem(const std::string& text) {
    constexpr std::pair<std::string_view, std::string_view> lasting[] = {
        {"The certificate of the server is not trusted.",
         "Check the address in PAYROLL_SERVICE and the date of this computer."},
        {"The address is not a secure one.", "PAYROLL_SERVICE must begin with https://."},
    };
    const std::string& problem = HttpClient::LastProblem();
    if (problem == m_shownProblem) return text;
    m_shownProblem = problem;
    if (problem.empty()) return text;
    const std::size_t advice = std::min(text.find(" Try again"), text.size());
    const std::string combined = text.substr(0, advice) + " " + problem;
    for (const auto& [cause, remedy] : lasting) {
        if (problem == cause) return combined + " " + std::string(remedy); // waiting would not help
    }
    return combined + text.substr(advice);
}

std::int32_t TerminalDesk::Message(const Box& box) {
    if (m_cancelling && box.buttons.size() > 1) return box.cancelButton;
    EndLine();
    if (!box.caption.empty()) std::cout << "[" << box.caption << "] ";
    const std::string text = WithConnectionProblem(box.text);
    std::cout << text << "\n";
    if (box.kind != BoxKind::Information) LogShownText(Util::LogWarning, text);
    if (box.buttons.size() < 2) return 0;
    return CanAsk() ? AskForButton(box) : AnswerFor(box);
}

std::int32_t TerminalDesk::AskForButton(const Box& box) {
    for (;;) {
        for (std::size_t i = 0; i < box.buttons.size(); ++i) std::cout << "  " << i + 1 << " " << box.buttons[i];
        std::cout << "  (Enter = " << box.defaultButton + 1 << ") " << std::flush;
        std::string line;
        if (!WaitForTyping() || !std::getline(std::cin, line)) {
            std::cout << "\n";
            return box.cancelButton;
        }
        if (line.empty()) return box.defaultButton;
        const std::size_t choice = std::strtoul(line.c_str(), nullptr, 10);
        if (choice >= 1 && choice <= box.buttons.size()) return static_cast<std::int32_t>(choice - 1);
    }
}

std::int32_t TerminalDesk::AnswerFor(const Box& box) {
    const auto fallback = static_cast<std::size_t>(box.defaultButton);
    const std::string answer = fallback < box.buttons.size() ? box.buttons[fallback] : "";
    if (answer == "Get Help") return box.cancelButton; // no user is present to read it
    std::cout << "  -> " << answer << "\n";
    return box.defaultButton;
}

void TerminalDesk::Form(FormDriver& form) {
    EndLine();
    std::cout << form.Title() << "\n";
    for (const std::int16_t object : form.Objects()) {
        if (form.IsShown(object) && form.Kind(object) == ObjectKind::Label)
            std::cout << "  " << form.Text(object) << "\n";
    }
    std::cout << cannotAsk;
    const ScopedValue cancelling(m_cancelling, true); // the close box may ask whether to save, with yes as its default
    form.Press(FormButton::Cancel);
    if (form.IsOpen()) form.CloseBox();
}

void TerminalDesk::Changed(FormDriver& form) {
    if (interrupted && form.Press(FormButton::Cancel)) interrupted = 0;
    for (const std::int16_t object : form.Objects()) {
        if (form.IsShown(object) && form.Kind(object) == ObjectKind::Label && !form.Text(object).empty()) {
            ShowStep(form.Text(object));
            return;
        }
    }
}

void TerminalDesk::Wizard(WizardDriver& wizard) {
    EndLine();
    std::cout << wizard.Title() << "\n" << cannotAsk;
    wizard.Esc(); // not every pane has a Cancel button
}

// The address can hold personal data, so only what follows from its host is shown.
void TerminalDesk::Page(PageDriver& page) {
    EndLine();
    const std::string address = page.Address();
    const std::size_t end =
        address.find_first_of("/?#", address.find("://") == std::string::npos ? 0 : address.find("://") + 3);
    std::cout << "A page of " << address.substr(0, end) << " cannot be shown at the terminal: " << page.Title() << "\n";
    page.Close();
}

bool TerminalDesk::Working(const Progress& progress) {
    std::string text = progress.caption;
    if (progress.total > 0) {
        const std::int64_t done = std::min(progress.done, progress.total);
        text += " " + std::to_string(done * 100 / progress.total) + "%";
    }
    ShowStep(text);
    return !interrupted;
}

bool TerminalDesk::Dialog(const std::string& name, Values& values) {
    EndLine();
    if (name != "pin") {
        std::cout << "The dialog \"" << name << "\" is not available at the terminal, so it is cancelled.\n";
        return false;
    }
    if (m_alone) {
        values["pin"] = m_pin;
        return true;
    }
    if (!CanAsk()) {
        std::cout << "The PIN can only be typed at a terminal. Run this step again without redirecting its input.\n";
        return false;
    }
    std::string typed;
    const bool given =
        ReadHidden("PIN of the payroll service" + (m_pinHint.empty() ? "" : " (" + m_pinHint + ")") + ": ", typed);
    if (given) values["pin"] = typed;
    else std::cout << "Cancelled.\n";
    std::ranges::fill(typed, '\0');
    return given;
}
