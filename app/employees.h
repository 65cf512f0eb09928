#pragma once
// The step that opens the application's windows for the data of employees.
#include "app/commands.h"

// Opens the list of employees, or the window that the first argument names: "accounts" for their bank accounts,
// "earlier-pay" for pay that the company file lacks.
int EditEmployees(const Arguments& arguments);
