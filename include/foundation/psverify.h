#pragma once
// Checks of the company's payroll service data, and the prompts that fix it.
class CAccnt;

// Prompts for the account that the payroll service draws from. Returns true if the user chose one.
inline bool PSPromptForLiability(CAccnt* /*account*/) { return false; }
