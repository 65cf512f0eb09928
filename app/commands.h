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

class TerminalDesk;
TerminalDesk& Terminal(); // the desk of this program

int ShowCompany(const Words& arguments);
int ShowStatus(const Words& arguments);
int ChangeFeature(const Words& arguments);
int SendNewest(const Words& arguments);
int WritePayroll(const Words& arguments);
int UpdateFromService(const Words& arguments);
int ResetState(const Words& arguments);
