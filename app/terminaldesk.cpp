#include "app/terminaldesk.h"

#include <unistd.h>

#include <cstdlib>
#include <iostream>

namespace {

bool IsTerminal() {
    return isatty(STDIN_FILENO) != 0;
}

}

void TerminalDesk::EndLine() {
    if (shown_.empty()) return;
    if (isatty(STDERR_FILENO) != 0) std::cerr << "\r\033[K";
    shown_.clear();
}

// One line that is written over; without a terminal each new text gets a line of its own.
void TerminalDesk::ShowStep(const std::string& text) {
    if (text == shown_) return;
    if (isatty(STDERR_FILENO) != 0) std::cerr << "\r\033[K" << text << std::flush;
    shown_ = text;
}

std::int32_t TerminalDesk::Message(const Box& box) {
    EndLine();
    if (!box.caption.empty()) std::cout << "[" << box.caption << "] ";
    std::cout << box.text << "\n";
    if (box.buttons.size() < 2) return 0;
    const auto fallback = static_cast<std::size_t>(box.defaultButton);
    if (!IsTerminal()) {
        std::cout << "  -> " << (fallback < box.buttons.size() ? box.buttons[fallback] : "") << "\n";
        return box.defaultButton;
    }
    for (;;) {
        for (std::size_t i = 0; i < box.buttons.size(); ++i) std::cout << "  " << i + 1 << " " << box.buttons[i];
        std::cout << "  (Enter = " << fallback + 1 << ") " << std::flush;
        std::string line;
        if (!std::getline(std::cin, line)) return box.cancelButton;
        if (line.empty()) return box.defaultButton;
        const std::size_t choice = std::strtoul(line.c_str(), nullptr, 10);
        if (choice >= 1 && choice <= box.buttons.size()) return static_cast<std::int32_t>(choice - 1);
    }
}

void TerminalDesk::Form(FormDriver& form) {
    EndLine();
    std::cout << form.Title() << "\n";
    for (const std::int16_t object : form.Objects()) {
        if (form.IsShown(object) && form.Kind(object) == ObjectKind::Label) std::cout << "  " << form.Text(object) << "\n";
    }
    while (form.IsOpen() && !form.Press(51) && !form.Press(52) && !form.CloseBox()) break;
}

void TerminalDesk::Changed(FormDriver& form) {
    for (const std::int16_t object : form.Objects()) {
        if (form.IsShown(object) && form.Kind(object) == ObjectKind::Label && !form.Text(object).empty()) {
            ShowStep(form.Text(object));
            return;
        }
    }
}

void TerminalDesk::Wizard(WizardDriver& wizard) {
    EndLine();
    std::cout << wizard.Title() << "\n";
    wizard.Cancel();
}

// The address can hold personal data, so only what follows from its host is shown.
void TerminalDesk::Page(PageDriver& page) {
    EndLine();
    const std::string address = page.Address();
    const std::size_t end = address.find_first_of("/?#", address.find("://") == std::string::npos ? 0 : address.find("://") + 3);
    std::cout << "A page of " << address.substr(0, end) << " opens in your browser: " << page.Title() << "\n";
    page.Close();
}

bool TerminalDesk::Working(const Progress& progress) {
    std::string text = progress.caption;
    if (progress.total > 0) {
        const std::int64_t done = std::min(progress.done, progress.total);
        text += " " + std::to_string(done * 100 / progress.total) + "%";
    }
    ShowStep(text);
    return true;
}

bool TerminalDesk::Dialog(const std::string& name, Values& values) {
    EndLine();
    if (name != "pin") return false;
    if (!IsTerminal()) return false;
    // Typed without being shown.
    char* typed = getpass("PIN of the payroll service: ");
    if (!typed || *typed == '\0') return false;
    values["pin"] = typed;
    for (char* at = typed; *at != '\0'; ++at) *at = '\0';
    return true;
}
