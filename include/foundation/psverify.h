#pragma once
// Checks of the company's payroll service data, and the questions that mend it.
class CAccnt;

// Asks for the account that the payroll service draws from; true = the user chose one.
inline bool PSPromptForLiability(CAccnt* /*account*/) { return false; }
