#include "app/terminal/answers.h"

#include "app/terminal/words.h"

#include <iostream>
#include <utility>

namespace terminal {

namespace {

// The window that a line names, or nothing for any other line.
std::optional<std::string> NamedWindow(std::string line) {
    const std::string kind = LowerCase(TakeWord(line));
    if (kind == "page" && line.empty()) return kind;
    if (kind != "box" && kind != "form" && kind != "pane" && kind != "dialog") return std::nullopt;
    return kind + " " + line;
}

} // namespace

const std::optional<std::string>& Answers::Peek() {
    while (!m_next && !m_ended) {
        const std::optional<std::string> line = m_input.ReadLine();
        if (!line) {
            m_ended = true;
            if (Interrupted()) Fail("Cancelled.");
            break;
        }
        ++m_lineNumber;
        const std::string text = Trimmed(*line);
        if (!text.empty() && !text.starts_with('#')) m_next = m_lastRead = text;
    }
    return m_next;
}

bool Answers::IsAnybodyThere() {
    return m_input.IsTerminal() || !m_lastRead.empty() || Peek().has_value() || !m_failure.empty();
}

// An input that stays open and silent, as under some build servers, must not block a run that asks nothing.
bool Answers::HasScriptBegun() {
    if (m_input.IsTerminal()) return false;
    return !m_lastRead.empty() || (!Interrupted() && m_input.IsReady() && Peek().has_value());
}

bool Answers::Open(const std::string& window) {
    ++m_windowsOpened;
    if (m_input.IsTerminal()) return true;
    if (!IsAnybodyThere() || !m_failure.empty()) return false;
    if (!Peek()) Fail("The input has no lines for " + window + ".");
    else if (NamedWindow(*m_next) != window) Fail(Quoted() + " does not fit: " + window + " has opened.");
    if (!m_failure.empty()) std::cout << "(The input does not expect " << window << " here.)\n";
    m_next.reset();
    m_front = window;
    return m_failure.empty();
}

bool Answers::OpenOrCancel(const std::string& window, const char* outcome) {
    if (Open(window)) return true;
    if (!IsAnybodyThere()) std::cout << "Nobody is there to answer, so " << outcome << ".\n";
    return false;
}

void Answers::Notice(const std::string& window) {
    if (HasScriptBegun()) Open(window);
    else ++m_windowsOpened;
}

std::optional<std::string> Answers::Line(const std::string& window, const std::string& prompt) {
    if (!m_input.IsTerminal()) {
        std::optional<std::string> line = ScriptLine(window);
        if (line) std::cout << prompt << *line << "\n";
        return line;
    }
    std::cout << prompt << std::flush;
    if (const std::optional<std::string> line = m_input.ReadLine()) return Trimmed(*line);
    std::cout << "\n";
    ClearInterrupt();
    m_leftUnanswered = true;
    return std::nullopt;
}

std::optional<std::string> Answers::SecretLine(const std::string& window, const std::string& prompt) {
    if (m_input.IsTerminal()) {
        std::optional<std::string> line = m_input.ReadSecret(prompt);
        if (!line) ClearInterrupt();
        return line;
    }
    if (Peek()) m_lastRead = "(hidden)";
    std::cout << prompt << "(hidden)\n";
    return ScriptLine(window);
}

std::optional<std::string> Answers::ScriptLine(const std::string& window) {
    if (!m_failure.empty()) return std::nullopt;
    if (std::exchange(m_front, window) != window && Peek() && NamedWindow(*m_next) == window) m_next.reset();
    if (!Peek()) Fail("The input ended while " + window + " was still open.");
    else if (NamedWindow(*m_next)) Fail(Quoted() + " does not fit: " + window + " is still open.");
    return m_failure.empty() ? std::exchange(m_next, std::nullopt) : std::nullopt;
}

void Answers::Refuse(const std::string& why) {
    if (m_input.IsTerminal()) std::cout << "Refused: " << why << "\n";
    else Fail("Refused: " + why + " The input was read up to line " + std::to_string(m_lineNumber) + ".");
}

void Answers::End() {
    if (m_failure.empty() && HasScriptBegun() && Peek()) Fail(Quoted() + " was left over: no window asked for it.");
}

std::string Answers::Quoted() const {
    constexpr std::size_t maxBytes = 60;
    return "Line " + std::to_string(m_lineNumber) + " of the input, \"" + m_lastRead.substr(0, maxBytes) + "\",";
}

void Answers::Fail(const std::string& why) {
    if (m_failure.empty()) m_failure = why;
}

} // namespace terminal
