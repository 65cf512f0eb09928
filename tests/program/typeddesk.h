#pragma once
// The program's desk inside the test's own process, with its input given beforehand and its output kept.
//
//     TypedDesk desk(TypedDesk::Piped, "form 32400\ntype 32402 1234\npress 51\n");
#include "app/terminaldesk.h"
#include "tests/program/program.h"

#include <iostream>
#include <sstream>
#include <string>

class TypedDesk {
public:
    enum Way { Piped, Typed }; // as a script, or by a person at a terminal

    static constexpr char endOfInput[] = "\x04"; // Ctrl-D

    TypedDesk(Way way, const std::string& lines)
        : m_input(way == Piped ? PipeWith(lines) : TerminalWith(lines)), desk(m_input) {}
    ~TypedDesk() {
        std::cout.rdbuf(m_former);
        close(m_input);
        if (m_keyboard >= 0) close(m_keyboard);
    }
    TypedDesk(const TypedDesk&) = delete;
    TypedDesk& operator=(const TypedDesk&) = delete;

    std::string Shown() const { return m_shown.str(); }
    // Ends the script and returns why it failed; empty if it did not.
    std::string Failure() {
        try {
            desk.EndScript();
            return "";
        } catch (const std::runtime_error& error) {
            return error.what();
        }
    }

private:
    // Ctrl-D follows the lines a few times, so that a desk that asks too often does not wait for ever.
    int TerminalWith(const std::string& lines) {
        int terminal = -1;
        EXPECT_EQ(openpty(&m_keyboard, &terminal, nullptr, nullptr, nullptr), 0);
        const std::string keys = lines + std::string(8, *endOfInput);
        EXPECT_EQ(write(m_keyboard, keys.data(), keys.size()), std::ssize(keys));
        return terminal;
    }

    int m_keyboard = -1;
    int m_input;
    std::ostringstream m_shown;
    std::streambuf* m_former = std::cout.rdbuf(m_shown.rdbuf());

public:
    TerminalDesk desk;

private:
    DeskInUse m_used{desk};
};
