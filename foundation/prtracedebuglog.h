#pragma once
// Trace lines about the state of the payroll service, which support finds in the log by their prefix.
//
//     PrTraceDebugLog(true, HERE, "Reset LocalEmployeeID, current=%ld, new=%ld", current, next);
#include "host/corekit/log.h"

#include <cstdint>

// The flag has no effect.
template <class... Arguments>
void PrTraceDebugLog(bool /*enabled*/, const char* file, std::int32_t line, const char* function, const char* signature,
                     const char* format, const Arguments&... arguments) {
    Log::Plain(Util::LogTrace, "MORRO_TRACE: " + Util::FormatText(format, arguments...),
               Util::SourceContext(file, line, function, signature));
}
