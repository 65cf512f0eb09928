/*
 * Takes the payroll mode for the menus from WageTests.
 */
#include "host/wagecalc/payrollcds.h"

#include "host/wagecalc/testing.h"

std::int32_t PayrollCDS::GetPayrollMenuState() const { return WageTests::PayrollMenuState(); }
