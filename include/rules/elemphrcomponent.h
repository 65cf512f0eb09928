#pragma once
// Describes the fields of an employee's HR data to the host's data dictionary, which reads and writes them.
#include "api.h"

PAYROLL_API void HrRegisterEmployeeComponent(); // the host calls it once
