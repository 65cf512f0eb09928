#pragma once
// The step that writes a new payroll and sends it.
#include "app/commands.h"

int WritePayroll(const Arguments& arguments);
