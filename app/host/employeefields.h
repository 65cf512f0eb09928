#pragma once
// The checks for required fields and job titles that run before an employee is saved. Each applies only while its
// remote switch is on.
#include "app/host/edits.h"

namespace host {

// Shows what is missing or invalid, and returns whether the employee may be saved all the same.
EditResult CheckEmployeeFields(CPayrollEmployee& employee);

} // namespace host
