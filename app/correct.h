#pragma once
#include "app/commands.h"

// Books the differences between the year's recorded and expected taxes and wage bases, and shows what was booked.
// Fails if an employee could not be corrected.
int CorrectTaxes(const Arguments& arguments);
