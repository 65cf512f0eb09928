#pragma once
// The checks for required fields and job titles that run before an employee is saved or a form is filed. Each applies
// only while its remote switch is on.
#include "app/host/edits.h"
#include "host/hostbase/enums.h"

namespace host {

// Shows what is missing or invalid, and returns whether the employee may be saved all the same.
EditResult CheckEmployeeFields(CPayrollEmployee& employee);

// Asks if the state requires job titles on this form and some are missing. The user may leave them for later.
bool WantsToAddJobTitles(const std::string& form, VxEnumerations::StateType state, DateType32 periodStart,
                         DateType32 periodEnd);

} // namespace host
