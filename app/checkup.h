#pragma once
#include "app/commands.h"

// Shows the payroll checkup, and then lists the taxes of this year that differ from the tax table.
int RunCheckup(const Arguments& arguments);
