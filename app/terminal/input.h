#pragma once
// The program's only reader of its input. It has no buffer, so a prompt never takes what is meant for a later one.
#include <optional>
#include <string>

namespace terminal {

// Ctrl-C cancels what runs, as the cancel button of a window would; a second one before that ends the program. When the
// terminal is closed, everything that follows is cancelled too.
void CatchInterrupts();
bool Interrupted();
void ClearInterrupt();  // once it has cancelled something
bool EverInterrupted(); // also if it has been cleared since

class Input {
public:
    explicit Input(int descriptor);

    bool IsTerminal() const { return m_isTerminal; } // also after it was closed, when nobody can decide any more
    bool IsReady() const;                            // whether a read would return without waiting
    // Returns nothing at the end of the input or after Ctrl-C.
    std::optional<std::string> ReadLine() const;
    // Prints the prompt and reads a line from the terminal without echo.
    std::optional<std::string> ReadSecret(const std::string& prompt) const;

private:
    bool Poll(int milliseconds) const;

    int m_descriptor;
    bool m_isTerminal;
};

} // namespace terminal
