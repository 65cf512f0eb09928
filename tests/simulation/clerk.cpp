#include "tests/simulation/clerk.h"

#include <regex>
#include <sstream>
#include <string_view>

namespace {

const std::string leave = "\x03"; // Ctrl-C

// The lines for a window, one for each time it asks.
struct Habit {
    const char* prompt; // its beginning
    std::vector<std::string> lines;
};

const Habit habits[] = {
    {"  1 ", {"1", "1", "1", "1", "", ""}}, // a question; then its default
    {"page", {"1", "close"}},
    {"User", {"lantern-clerk"}},
    {"Password", {"heron-4711"}},
    {"Remember", {"yes"}},
    {"form 32510", {"tick 29747", "press OK", "tick 29747", "press OK"}}, // a change of a sent paycheck
    {"form 32511", {"type 32502 yes", "press OK"}},                       // late payments
    {"form 11471", {"tick 114", "press 51"}},
    {"pane", {"next", "finish"}},
    {"form", {"press OK", "press 51"}},
    {"dialog", {"ok"}},
};

// What stays on the screen: progress lines are cleared.
std::string WithoutProgress(const std::string& output) {
    constexpr std::string_view clear = "\x1b[K";
    std::string text;
    std::istringstream lines(output);
    for (std::string line; std::getline(lines, line);) {
        if (const std::size_t cleared = line.rfind(clear); cleared != line.npos) line.erase(0, cleared + clear.size());
        std::erase(line, '\r');
        text += line + (lines.eof() ? "" : "\n");
    }
    return text;
}

// Returns the prompt that the output ends with, or "".
std::string PromptAtEndOf(const std::string& shown) {
    const std::string line = WithoutProgress(shown.substr(shown.rfind('\n') + 1));
    static const std::regex prompt("((form|pane|page|dialog|box)[^>]*> |  1 .*\\(Enter = \\d+\\) |"
                                   "(PIN of the payroll service|User|Password)[^:]*: |Remember.* )");
    return std::regex_match(line, prompt) ? line : "";
}

} // namespace

std::string Clerk::Reply(const std::string& prompt) {
    if (prompt.starts_with("PIN")) return Pin();
    const std::size_t times = m_asked[prompt]++;
    for (const Habit& habit : habits) {
        if (prompt.starts_with(habit.prompt)) return times < habit.lines.size() ? habit.lines[times] : leave;
    }
    return leave;
}

Outcome Clerk::Do(const Arguments& step, const std::string& service) {
    m_typed.clear();
    m_asked.clear();
    Start(step, service);
    while (const std::optional<std::string> prompt = WaitFor(PromptAtEndOf)) {
        const std::string line = Reply(*prompt);
        m_typed.push_back(line == leave ? "Ctrl-C" : prompt->starts_with("PIN") ? "the PIN" : line);
        Type(line == leave ? line : line + "\n");
    }
    Outcome outcome;
    outcome.code = End();
    outcome.text = WithoutProgress(shown);
    return outcome;
}
