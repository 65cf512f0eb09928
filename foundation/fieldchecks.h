#pragma once
// Checks of texts that the user has entered, for the edit rules and the wizards.

// Returns true for null and for a text of only spaces, tabs and line feeds.
bool IsStringBlank(const char* text);

// Checks the company's account number at a state agency: apart from spaces, hyphens and periods it must have 5 to 15
// characters, of which at most 3 are not digits. Null counts as valid.
bool IsValidStateIDFormat(const char* text);
