#pragma once
// A check for use inside a larger condition: `if (!Log::Check(item != nullptr, "pPayItem") || ...)`.
#include "host/corekit/log.h"

namespace Log {

// Returns `passed`, and reports a failed check at the caller's place.
inline bool Check(bool passed, const char* expression, Place place = {}) {
    if (!passed) CheckFailed(expression, place);
    return passed;
}

} // namespace Log
