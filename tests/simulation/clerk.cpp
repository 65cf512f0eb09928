#include "tests/simulation/clerk.h"

#include "tests/program/signupscript.h"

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
    {"pane 19908", {"next", "type 18205 MY COMPANY", "next"}}, // the panes of the sign-up; it refuses some names
    {"pane 19974", {"tick 18355", "next"}},
    {"pane 19910", {"choose 18309", "next"}},
    {"pane 19911", {"choose 18220", "next"}},
    {"pane 19916", {"press 18302", "next"}},
    {"pane 20014", {"press 18422", "next"}},
    {"pane 20012", {"choose 18417", "next"}},
    {"pane 19964", {"press 18299", "next"}}, // some taxes are too low, as after a void
    {"pane 20000", {"choose 18414", "next"}},
    {"pane 19991", {"choose 182", "next"}},
    {"pane 19957", {"press 18303", "cancel"}},
    {"pane 19959", {"cancel"}}, // not sent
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

// For the panes of the sign-up that ask for the amounts of a quarter, as the step "totals" prints them. The pane of a
// state's tax shows its name, which may have changed.
std::string Clerk::NextAmount(const std::string& window) {
    static const std::regex heading(R"((Federal|State) Amounts of Quarter (\d) ==\n  (.*)\n(?:  Enter .*\n)?  (\d+) )");
    const std::string text = WithoutProgress(window);
    if (std::smatch pane; std::regex_search(text, pane, heading)) {
        const std::string totals = Run({"totals", today.substr(0, 4), pane[2], m_company}).text;
        m_amounts.clear();
        m_amounts.str(pane[1] == "Federal" ? SignUpScript::FederalAmounts(totals)
                                           : SignUpScript::Type(std::stoi(pane[4]), totals, pane[3]) + "next\n");
    }
    std::string line = leave;
    while (std::getline(m_amounts, line) && line.starts_with("pane")) {
    }
    return m_amounts ? line : leave;
}

std::string Clerk::Reply(const std::string& prompt, const std::string& window) {
    constexpr std::size_t mostLines = 300;
    if (m_typed.size() > mostLines) return leave;
    if (prompt.starts_with("PIN")) return Pin();
    // A wizard can show the same pane for each of several taxes, items or quarters.
    if (prompt.starts_with("pane") && window.find("== ") != window.npos) m_asked.clear();
    if (window.find("use another filing method?") != window.npos) return "2";
    if (prompt.starts_with("pane 19927") || prompt.starts_with("pane 19985")) return NextAmount(window);
    const std::size_t times = m_asked[prompt]++;
    for (const Habit& habit : habits) {
        if (prompt.starts_with(habit.prompt)) return times < habit.lines.size() ? habit.lines[times] : leave;
    }
    return leave;
}

Outcome Clerk::Do(const Arguments& step, const std::string& service) {
    m_company = step.back();
    m_typed.clear();
    m_asked.clear();
    Start(step, service);
    std::size_t read = 0;
    while (const std::optional<std::string> prompt = WaitFor(PromptAtEndOf)) {
        const std::string line = Reply(*prompt, shown.substr(std::exchange(read, shown.size())));
        m_typed.push_back(line == leave ? "Ctrl-C" : prompt->starts_with("PIN") ? "the PIN" : line);
        Type(line == leave ? line : line + "\n");
    }
    Outcome outcome;
    outcome.code = End();
    outcome.text = WithoutProgress(shown);
    ExpectCommandsToName(CompanyOf(step), outcome.text);
    return outcome;
}
