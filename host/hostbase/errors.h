#pragma once
// Errors that the application reports by number. Every report is logged, some are shown, and the caller continues.
#include "host/corekit/sourcecontext.h"

#include <cstdint>
#include <vector>

#pragma GCC visibility push(default)

enum ErrorShowKind : std::int32_t { LogErrorOnly = 0, LogAndShowError = 1 };

// `showKind` is an ErrorShowKind.
void ErrorHandler(std::int32_t error, const Util::SourceContext& where, std::int32_t detail, std::int32_t number,
                  std::int32_t abortKind, std::int32_t showKind);
void FatalErrorHandler(std::int32_t error, const Util::SourceContext& where, std::int32_t detail, std::int32_t number);
void MemFailAbort();

// For tests: TakeReportedErrors returns the errors reported since its last call.
struct ReportedError {
    std::int32_t error = 0;
    std::int32_t detail = 0;
    std::int32_t number = 0;
    bool fatal = false;
};
std::vector<ReportedError> TakeReportedErrors();

#pragma GCC visibility pop
