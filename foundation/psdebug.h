#pragma once
// Developer switches in the data settings file.

bool PSDebugFlag(const char* key, bool whenAbsent); // returns `whenAbsent` outside test mode
void PSSetDebugUserID();                            // in test mode, sets a user ID if the service record has none
