#pragma once
#include "app/commands.h"

// Checks the employees' data and the payroll service data, and repairs what it can. Fails if a problem is left.
int VerifyCompany(const Arguments& arguments);
