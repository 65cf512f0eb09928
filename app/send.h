#pragma once
// Sends the open company's pending payroll and prints the outcome. A late payroll is recreated with a new date, unless
// the user confirms the old one.
#include <string>

class Connection;

// Returns the exit code of the program. `company` is the name that the user gave.
int SendWaiting(const Connection& connection, const std::string& company);

// Call this before writing a new payroll. Returns false if that must wait, and has then told the user why.
bool SendEarlierPayroll();

// Serves the command with which the library has the waiting paychecks sent. It connects if the step has not.
void ServeSendCommand(const std::string& company);
