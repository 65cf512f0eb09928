#pragma once
#include "app/commands.h"

class CWizPayDiag;

// Books the differences between the year's recorded and expected taxes and wage bases, and shows what was booked.
// Fails if an employee could not be corrected.
int CorrectTaxes(const Arguments& arguments);

std::runtime_error NoTaxTable();

// Names the employees whom the last verification could not correct or check. Returns whether there are any.
bool PrintLeftOver(const CWizPayDiag& checkup);
