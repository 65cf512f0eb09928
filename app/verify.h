#pragma once
#include "app/commands.h"

// Checks the company's payroll service data and repairs what can be repaired. Fails if a problem is left.
int VerifyCompany(const Arguments& arguments);
