#pragma once
// Where the lines for a window come from: a person at the terminal, a script on the input, or nobody if that is empty.
//
// A script names each window before the lines for it: "box 10175/438", "form 32510", "pane 200", "page",
// "dialog ytd_setup". After a window that opened on top of another, the lower one may be named again. Empty lines and
// lines that begin with "#" are skipped. Once a script has failed, it gives no more lines.
#include "app/terminal/input.h"

#include <cstdint>
#include <optional>
#include <string>

namespace terminal {

class Answers {
public:
    explicit Answers(Input input) : m_input(input) {}

    // Whether there is a person or a script. Waits for the first line or the end of a redirected input.
    bool IsAnybodyThere();
    // Called when a window opens. Returns whether there is input for it. A script that does not expect it fails.
    bool Open(const std::string& window);
    // The same, and prints that the window is cancelled if nobody is there.
    bool OpenOrCancel(const std::string& window, const char* outcome = "this window is cancelled");
    // Like Open, for a window that needs no answer, and therefore does not wait for a script to begin.
    void Notice(const std::string& window);
    // The next line for the open window; nothing if it is to be cancelled.
    std::optional<std::string> Line(const std::string& window, const std::string& prompt);
    // The same for a password, which is neither shown nor quoted in a failure.
    std::optional<std::string> SecretLine(const std::string& window, const std::string& prompt);
    // The last line could not be carried out. A person is told why and may try again; a script fails.
    void Refuse(const std::string& why);
    // The run is over: a script fails if it has lines left.
    void End();

    const std::string& Failure() const { return m_failure; } // empty unless the script has failed
    std::int32_t WindowsOpened() const { return m_windowsOpened; }
    bool HasLeftUnanswered() const { return m_leftUnanswered; } // only a person can; a script fails

private:
    bool HasScriptBegun();
    const std::optional<std::string>& Peek();
    std::optional<std::string> ScriptLine(const std::string& window);
    std::string Quoted() const;
    void Fail(const std::string& why);

    Input m_input;
    std::optional<std::string> m_next; // read, but not used yet
    std::string m_lastRead;
    std::int32_t m_lineNumber = 0;
    bool m_ended = false;
    bool m_leftUnanswered = false;
    std::string m_front; // the window that the script named last
    std::int32_t m_windowsOpened = 0;
    std::string m_failure;
};

} // namespace terminal
