#pragma once
#include <stdexcept>

class CWizPayDiag;

std::runtime_error NoTaxTable();

// Names the employees whom the last verification could not correct or check. Returns whether there are any.
bool PrintLeftOver(const CWizPayDiag& checkup);
