#pragma once
// Developer switches in the data settings file.
#include <string>

// Returns a key of the section "PayrollService", also outside test mode.
std::string DeveloperSetting(const char* key, const char* whenAbsent = "");

bool PSDebugFlag(const char* key, bool whenAbsent); // returns `whenAbsent` outside test mode
void PSSetDebugUserID();                            // in test mode, sets a user ID if the service record has none
