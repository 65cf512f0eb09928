#pragma once
// What the program can do, by the word after ./run.
#include <span>
#include <stdexcept>
#include <string>
#include <vector>

using Words = std::vector<std::string>;

// The user asked for something that there is not; the program says why and ends with 2.
struct UsageError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// The error for a query that failed; `what` is such as "The payroll".
std::runtime_error ReadFailure(const std::string& what);

struct Command {
    const char* name;
    const char* arguments;
    const char* help;
    int (*run)(const Words& arguments);
    bool main = false; // what ./run does without a word
};

std::span<const Command> Commands();
// The words with the name of their step in front.
Words WithStep(Words words);
// The command that the first word names. Throws UsageError for an unknown one.
const Command& FindCommand(const Words& words);

class TerminalDesk;
TerminalDesk& Terminal(); // the desk of this program

int ResetState(const Words& arguments);
