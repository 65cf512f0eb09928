#pragma once
// The program's commands, selected by the first argument of ./run.
#include "app/host/failures.h"

#include <cstddef>
#include <stdexcept>
#include <string>
#include <vector>

using host::ReadFailure;

using Arguments = std::vector<std::string>;

// Invalid command line; the program prints the reason and exits with code 2.
struct UsageError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// A step gets its arguments without the company, and returns the program's exit code.
using Step = int(const Arguments& arguments, const std::string& company);

struct Command {
    const char* name;
    const char* arguments;
    const char* summary; // for the list of all steps, where it has 24 columns
    const char* details; // for the step's usage message, in lines of at most 80 columns
    Step* run;
    std::size_t mostArguments = 0;  // without the company
    const char* company = "bakery"; // unless the last argument names one; null if the step takes none
};

// Returns the arguments with the command's name in front.
Arguments WithStep(Arguments args);
// Returns the command that the first argument names. Throws UsageError for an unknown one.
const Command& FindCommand(const Arguments& args);
// Returns the company that the command is for, and removes it from the arguments if they name it.
std::string TakeCompany(const Command& command, Arguments& arguments);

class TerminalDesk;
TerminalDesk& Terminal(); // the desk of this program

// Whether the person has pressed Ctrl-C or ended the input. That is no decision, so nothing is written, sent or paid
// after it. Throws if the script has failed.
bool IsCancelled();

// The steps. The table in commands.cpp says what they do.
Step SetUpAccount;                                          // account.cpp
Step RunCheckup;                                            // checkup.cpp
Step CorrectTaxes;                                          // correct.cpp
Step DumpCompany;                                           // dump.cpp
Step PayTaxes, FileForm, SynchroniseEFile, ResetEFileToken; // efile.cpp
Step EditEmployees;                                         // employees.cpp
Step Enrol, OpenAccountPage;                                // enrol.cpp
Step GetUpdates;                                            // getupdates.cpp
Step ShowMessages;                                          // messages.cpp
Step WritePayroll;                                          // pay.cpp
Step ListPaychecks, VoidPaycheck, DeletePaycheck;           // paychecks.cpp
Step PayVendors;                                            // payvendors.cpp
Step RunHostCommand;                                        // runcommand.cpp
Step SendNewest, UpdateFromService;                         // send.cpp
Step ShowCompany;                                           // show.cpp
Step SignUpForTaxService;                                   // signup.cpp
Step ShowStatus, ChangeFeature;                             // status.cpp
Step ShowTotals;                                            // totals.cpp
Step VerifyCompany;                                         // verify.cpp
Step WorkOnWorkersComp;                                     // workerscomp.cpp
Step PrintWorkflowMessage;                                  // workflow.cpp
