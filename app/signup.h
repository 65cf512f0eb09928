#pragma once
// The step "sign-up": the wizard that hands a company's payroll taxes over to the payroll service.
#include "app/commands.h"

int SignUpForTaxService(const Arguments& arguments);

// Returns true, and says so, if the company has applied for both services and has neither yet. A failed first upload
// leaves the year's paychecks marked, and an ordinary send would take them for new payroll.
bool WaitsForSignUp(const std::string& company);
