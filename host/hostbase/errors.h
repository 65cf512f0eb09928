#pragma once
// Errors that the application reports by number. Every report is logged, some are shown, and the caller goes on.
#include "host/corekit/sourcecontext.h"

#include <cstdint>
#include <vector>

#pragma GCC visibility push(default)

// showKind 1 also shows a message.
void ErrorHandler(std::int32_t error, const Util::SourceContext& where, std::int32_t detail, std::int32_t number,
                  std::int32_t abortKind, std::int32_t showKind);
void FatalErrorHandler(std::int32_t error, const Util::SourceContext& where, std::int32_t detail, std::int32_t number);
void MemFailAbort();

// For tests: what was reported since the last call.
struct ReportedError {
    std::int32_t error = 0;
    std::int32_t detail = 0;
    std::int32_t number = 0;
    bool fatal = false;
};
std::vector<ReportedError> TakeReportedErrors();

#pragma GCC visibility pop
