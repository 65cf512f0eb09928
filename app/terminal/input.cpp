#include "app/terminal/input.h"

#include <poll.h>
#include <signal.h>
#include <termios.h>
#include <unistd.h>

#include <cerrno>
#include <iostream>

namespace terminal {

namespace {

constexpr int interruptedExitCode = 128 + SIGINT;
constexpr int pollMilliseconds = 100;
constexpr std::size_t maxLineBytes = 65536; // more than any field holds

volatile sig_atomic_t interrupted = 0;
volatile sig_atomic_t everInterrupted = 0;
volatile sig_atomic_t hungUp = 0;

void OnInterrupt(int) {
    if (interrupted) _exit(interruptedExitCode);
    interrupted = 1;
    everInterrupted = 1;
}

// Closing a terminal can send this signal more than once, so a second one must not end the program.
void OnHangup(int) {
    hungUp = 1;
    everInterrupted = 1;
}

class EchoOff {
public:
    explicit EchoOff(int descriptor) : m_descriptor(descriptor) {
        if (tcgetattr(descriptor, &m_former) != 0) return;
        termios hidden = m_former;
        hidden.c_lflag &= ~static_cast<tcflag_t>(ECHO);
        m_off = tcsetattr(descriptor, TCSAFLUSH, &hidden) == 0;
    }
    ~EchoOff() {
        if (m_off) tcsetattr(m_descriptor, TCSAFLUSH, &m_former);
    }
    EchoOff(const EchoOff&) = delete;
    EchoOff& operator=(const EchoOff&) = delete;

    explicit operator bool() const { return m_off; }

private:
    int m_descriptor;
    termios m_former{};
    bool m_off = false;
};

} // namespace

void CatchInterrupts() {
    struct sigaction action = {};
    action.sa_handler = OnInterrupt; // without SA_RESTART, so that a waiting prompt ends too
    sigaction(SIGINT, &action, nullptr);
    struct sigaction former = {};
    sigaction(SIGHUP, nullptr, &former);
    if (former.sa_handler == SIG_IGN) return; // as under nohup
    action.sa_handler = OnHangup;
    sigaction(SIGHUP, &action, nullptr);
}

bool Interrupted() { return interrupted != 0 || hungUp != 0; }

bool EverInterrupted() { return everInterrupted != 0; }

void ClearInterrupt() { interrupted = 0; }

Input::Input(int descriptor) : m_descriptor(descriptor), m_isTerminal(isatty(descriptor) != 0) {}

bool Input::IsReady() const { return Poll(0); }

bool Input::Poll(int milliseconds) const {
    pollfd input{m_descriptor, POLLIN, 0};
    return poll(&input, 1, milliseconds) > 0;
}

std::optional<std::string> Input::ReadLine() const {
    std::string line;
    while (line.size() < maxLineBytes) {
        if (Interrupted()) return std::nullopt;
        if (!Poll(pollMilliseconds)) continue; // a signal that arrives just before a blocking read would not end it
        char byte = 0;
        const ssize_t count = read(m_descriptor, &byte, 1);
        if (count < 0 && errno == EINTR) continue;
        // The last line of a file needs no line feed.
        if (count <= 0) return line.empty() || IsTerminal() ? std::nullopt : std::optional(line);
        if (byte == '\n') break;
        line += byte;
    }
    return line;
}

std::optional<std::string> Input::ReadSecret(const std::string& prompt) const {
    const EchoOff hidden(m_descriptor); // before the prompt appears, so that fast typing is hidden too
    if (!hidden) return std::nullopt;
    std::cout << prompt << std::flush;
    std::optional<std::string> secret = ReadLine();
    std::cout << "\n";
    return secret;
}

} // namespace terminal
