#pragma once
// The step "sign-up": the wizard that hands a company's payroll taxes over to the payroll service.
#include "app/commands.h"

int SignUpForTaxService(const Arguments& arguments);
