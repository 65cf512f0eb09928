#include "app/terminaldesk.h"

#include "app/output.h"
#include "app/terminal/actions.h"
#include "app/terminal/display.h"
#include "app/terminal/editors.h"
#include "app/terminal/words.h"
#include "host/corekit/scopedvalue.h"
#include "host/dialogkit/modeless.h"
#include "host/recordstore/lists.h"
#include "host/windows/html.h"
#include "host/windows/http.h"

#include <algorithm>
#include <iostream>
#include <stdexcept>
#include <string_view>
#include <utility>

namespace {

// How a script names the box.
std::string NameOf(const Box& box) {
    return "box " + (box.list ? std::to_string(box.list) + "/" : "") + std::to_string(box.entry);
}

// The button that a line such as "2", "no" or "press No" selects.
std::optional<std::int32_t> FindButton(const Box& box, std::string line) {
    if (line.empty()) return box.defaultButton;
    if (std::string rest = line; LowerCase(terminal::TakeWord(rest)) == "press") line = rest;
    if (const std::optional<std::int32_t> number = terminal::ToNumber(line))
        return *number >= 1 && *number <= std::ssize(box.buttons) ? std::optional(*number - 1) : std::nullopt;
    if (const std::optional<std::int32_t> named = terminal::FindName(box.buttons, line, true)) return named;
    const std::string word = LowerCase(line);
    return word == "cancel" || word == "esc" ? std::optional(box.cancelButton) : std::nullopt;
}

// The answer when nobody is there.
std::int32_t AnswerAlone(const Box& box, TextId agreed) {
    const std::int32_t button = agreed && box.list == agreed.list && box.entry == agreed.entry ? 0 : box.defaultButton;
    const auto fallback = static_cast<std::size_t>(button);
    const std::string answer = fallback < box.buttons.size() ? box.buttons[fallback] : "";
    if (answer == "Get Help" || terminal::Interrupted()) return box.cancelButton; // no user is present to read help
    std::cout << "  -> " << answer << "\n";
    return button;
}

} // namespace

void TerminalDesk::CheckScript() const {
    if (!m_answers.Failure().empty()) throw std::runtime_error(m_answers.Failure());
}

void TerminalDesk::EndScript() {
    m_answers.End();
    CheckScript();
}

bool TerminalDesk::MustStop() const {
    return terminal::Interrupted() || !m_answers.Failure().empty() || (m_cancelsWork && IsCancelled());
}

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
    m_textsShown.emplace(box.list, box.entry);
    if (m_cancelling && box.buttons.size() > 1) return box.cancelButton;
    EndLine();
    const auto plain = [&box](const std::string& text) { return box.html ? HtmlToPlainText(text) : text; };
    if (!box.caption.empty()) std::cout << "[" << plain(box.caption) << "] ";
    const std::string text = WithConnectionProblem(plain(box.text));
    std::cout << text << "\n";
    if (box.kind != BoxKind::Information) LogShownText(Util::LogWarning, text);
    if (box.buttons.size() < 2) {
        if (!m_cancelling) m_answers.Notice(NameOf(box));
        return 0;
    }
    if (m_answers.Open(NameOf(box))) return AskForButton(box);
    return IsAnybodyThere() ? box.cancelButton : AnswerAlone(box, m_agreed);
}

std::int32_t TerminalDesk::AskForButton(const Box& box) {
    std::string prompt;
    for (std::size_t i = 0; i < box.buttons.size(); ++i) prompt += "  " + std::to_string(i + 1) + " " + box.buttons[i];
    prompt += "  (Enter = " + std::to_string(box.defaultButton + 1) + ") ";
    while (const std::optional<std::string> line = m_answers.Line(NameOf(box), prompt)) {
        if (const std::optional<std::int32_t> button = FindButton(box, *line)) return *button;
        m_answers.Refuse("Answer with the number or the name of a button.");
    }
    return box.cancelButton;
}

void TerminalDesk::Form(FormDriver& form) {
    if (Work(form, nullptr)) return;
    const ScopedValue cancelling(m_cancelling, true); // the close box may ask whether to save, with yes as its default
    form.Press(FormButton::Cancel);
    if (form.IsOpen()) form.CloseBox();
}

void TerminalDesk::Wizard(WizardDriver& wizard) {
    m_panesShown.insert(wizard.Pane());
    if (Work(wizard, &wizard)) return;
    const ScopedValue cancelling(m_cancelling, true);
    const std::int32_t before = wizard.PanesShown();
    wizard.Esc(); // not every pane has a Cancel button
    if (wizard.IsOpen() && wizard.PanesShown() != before) wizard.CloseBox();
}

// Carries out lines until the window has closed or shows another pane. Returns false if it is to be cancelled.
bool TerminalDesk::Work(FormDriver& form, WizardDriver* wizard) {
    if (m_cancelling || !form.IsVisible()) return false;
    EndLine();
    ++m_formsShown;
    terminal::PrintWindow(form, wizard);
    const std::string name =
        wizard ? "pane " + std::to_string(wizard->Pane()) : "form " + std::to_string(form.Number());
    if (!m_answers.OpenOrCancel(name)) return false;
    if (m_input.IsTerminal() && !std::exchange(m_helpOffered, true))
        std::cout << "Type help to see what you can do here. Ctrl-C cancels the window.\n";
    const std::int32_t panesShown = wizard ? wizard->PanesShown() : 0;
    const auto isFinished = [&] { return !form.IsOpen() || (wizard && wizard->PanesShown() != panesShown); };
    while (!isFinished()) {
        const std::optional<std::string> line = m_answers.Line(name, name + "> ");
        if (!line) return false;
        const Before before{terminal::ViewOf(form), form.Selected(), m_answers.WindowsOpened(), m_formsShown};
        const terminal::ActionResult result = terminal::DoLine(form, wizard, *line);
        EndLine();
        if (!result.refusal.empty()) m_answers.Refuse(result.refusal);
        if (!isFinished() && !result.onlyShown) ShowEffect(form, wizard, before, !result.refusal.empty());
    }
    return true;
}

void TerminalDesk::ShowEffect(const FormDriver& form, const WizardDriver* wizard, const Before& before, bool refused) {
    if (m_formsShown != before.formsShown) return terminal::PrintWindow(form, wizard); // another form was on top
    const terminal::View after = terminal::ViewOf(form);
    if (terminal::PrintChanges(before.view, after)) return;
    const bool warned = m_answers.WindowsOpened() != before.windowsOpened;
    if (warned && form.Selected() != before.selected && form.IsShown(form.Selected()))
        std::cout << "See " << terminal::NameOf(form, form.Selected()) << ".\n";
    if (!warned && !refused) std::cout << "Nothing has changed in this window.\n";
}

void TerminalDesk::Changed(FormDriver& form) {
    if (MustStop() && form.Press(FormButton::Cancel)) terminal::ClearInterrupt();
    for (const std::int16_t object : form.Objects()) {
        if (form.IsShown(object) && form.Kind(object) == ObjectKind::Label && !form.Text(object).empty()) {
            ShowStep(form.Text(object));
            return;
        }
    }
}

void TerminalDesk::Page(PageDriver& page) {
    EndLine();
    if (m_cancelling || !m_answers.Failure().empty()) return page.Close();
    m_lastPageEnd = terminal::ShowPage(page, m_answers, m_signIn);
    m_shownProblem = HttpClient::LastProblem(); // the page viewer has printed it
}

bool TerminalDesk::Working(const Progress& progress) {
    const auto percent = [&] { return std::to_string(std::int64_t{progress.done} * 100 / progress.total) + "%"; };
    if (progress.total <= 0) ShowStep(progress.caption);
    else if (progress.done < progress.total) ShowStep(progress.caption + " " + percent());
    else EndLine(); // what is printed next may not pass through the desk
    if (!progress.canCancel || !MustStop()) return true;
    terminal::ClearInterrupt();
    return false;
}

bool TerminalDesk::Dialog(const std::string& name, Values& values) {
    EndLine();
    if (!m_answers.Failure().empty()) return false;
    if (name == "pin") return AskForPin(values);
    if (name == "show_file") return terminal::ShowFile(values["command"], values["path"]);
    if (m_cancelling) return false;
    if (name == "agency_sign_in") return terminal::AskForAgencySignIn(m_answers, values);
    if (name == "employee_taxes") return terminal::EditEmployeeTaxes(m_answers, values);
    if (name == "employee_deposit") return terminal::EditEmployeeDeposit(m_answers, values);
    if (name == "ytd_setup") return terminal::EnterEarlierPay(m_answers);
    if (name == "list editor" && values["list"] == std::to_string(nameList))
        return terminal::EditEmployeeList(m_answers);
    std::cout << "The dialog \"" << name << "\" is not available at the terminal, so it is cancelled.\n";
    return false;
}

bool TerminalDesk::AskForPin(Values& values) {
    if (m_pin) {
        values["pin"] = *m_pin;
        return true;
    }
    if (!m_input.IsTerminal()) {
        std::cout << "The PIN can only be typed at a terminal. Run this step again without redirecting its input.\n";
        return false;
    }
    const std::string hint = m_pinHint.empty() ? "" : " (" + m_pinHint + ")";
    std::string typed = m_input.ReadSecret("PIN of the payroll service" + hint + ": ").value_or("");
    if (typed.empty()) {
        std::cout << "Cancelled.\n";
        terminal::ClearInterrupt();
        return false;
    }
    values["pin"] = typed;
    std::ranges::fill(typed, '\0');
    return true;
}

std::span<const WindowInfo> TerminalDesk::OpenWindows() {
    m_windows = ModelessWindows();
    return m_windows;
}

bool TerminalDesk::CloseWindows(const std::set<std::int32_t>& kinds) {
    CloseModelessWindows(kinds);
    return true;
}
