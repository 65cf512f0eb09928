#pragma once
// The application's dialogs at the terminal. They return false if they were cancelled.
#include "app/terminal/answers.h"
#include "host/desk/desk.h"

namespace terminal {

// These edit the values of VXPEditEmpTaxes and VXPEditEmpDirectDeposit, which check them.
bool EditEmployeeTaxes(Answers& answers, Values& values);
bool EditEmployeeDeposit(Answers& answers, Values& values);

// These list the employees, and save each change when its own dialog is accepted.
bool EditEmployeeList(Answers& answers);
bool EnterEarlierPay(Answers& answers);

// Takes three lines: the user, the password, and whether to remember them.
bool AskForAgencySignIn(Answers& answers, Values& values);

// Prints a text file, and returns false if it cannot be read. Of any other document only its place is printed.
bool ShowFile(const std::string& command, const std::string& path);

} // namespace terminal
