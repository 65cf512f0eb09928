#pragma once
// Sending what waits in the open company. Both functions first write a late payroll anew, and say how the send went.
#include "app/commands.h"

#include <string>

class Connection;

// Returns the exit code of the program. `company` is the name that the user gave.
int SendWaiting(const Connection& connection, const std::string& company);

// Before a new payroll. False = a payroll still waits, or the company file is older than what the service has.
bool SendEarlierPayroll();

// The steps "send" and "update".
int SendNewest(const Words& arguments);
int UpdateFromService(const Words& arguments);
