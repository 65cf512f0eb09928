#pragma once
// The settings file that all copies of a company share: those with the same user ID at the service. Through it, a copy
// notices that it is out of date.
#include "api.h"

#include <cstdint>

std::int32_t PSReadSharedInfo(std::int16_t item, const char* key, char* out, std::int32_t size); // characters read
bool PSWriteSharedInfo(std::int16_t item, const char* key, const char* value);
void PSWriteLocalNextIDs();
PAYROLL_API bool IsPSTokenOutOfSynch();
// Whether another copy has given paychecks IDs that this one does not know. That also tells a restored backup after the
// end of direct deposit, which empties the token.
PAYROLL_API bool OtherCopyHasNewerPaychecks();
PAYROLL_API void PSWarnOutOfSyncToken();
