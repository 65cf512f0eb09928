#pragma once
// The program's commands, selected by the first argument of ./run.
#include "app/host/readfailure.h"

#include <stdexcept>
#include <string>
#include <vector>

using host::ReadFailure;

using Arguments = std::vector<std::string>;

// Invalid command line; the program prints the reason and exits with code 2.
struct UsageError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// Returns the company of a step that takes no other argument. Throws UsageError if there are more.
std::string OnlyCompany(const std::string& step, const Arguments& arguments, const char* byDefault = "bakery");
// Returns the company that the last argument names, if it names one. The others may be wrong.
std::string CompanyAtEnd(const Arguments& arguments, const char* byDefault = "bakery");

struct Command {
    const char* name;
    const char* arguments;
    const char* summary; // for the list of all steps, where it has 24 columns
    const char* details; // for the step's usage message, in lines of at most 80 columns
    int (*run)(const Arguments& arguments);
};

// Returns the arguments with the command's name in front.
Arguments WithStep(Arguments args);
// Returns the command that the first argument names. Throws UsageError for an unknown one.
const Command& FindCommand(const Arguments& args);

class TerminalDesk;
TerminalDesk& Terminal(); // the desk of this program

// Whether the person has pressed Ctrl-C or ended the input. That is no decision, so nothing is written, sent or paid
// after it. Throws if the script has failed.
bool IsCancelled();

int ResetState(const Arguments& arguments);
