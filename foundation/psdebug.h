#pragma once
// Developer switches in the data settings file.

bool PSDebugFlag(const char* key, bool whenAbsent); // counts in test mode only
void PSSetDebugUserID();                            // a user ID for a service record without one, in test mode
