#include "host/hostbase/errors.h"

#include "host/corekit/log.h"
#include "host/desk/desk.h"
#include "host/small/statereset.h"

#include <utility>

namespace {

constexpr std::int32_t outOfMemory = 8;

std::vector<ReportedError>& Reported() {
    static std::vector<ReportedError> errors;
    return errors;
}

void Report(const ReportedError& error, const Util::SourceContext& where, bool show) {
    constexpr std::size_t maxKept = 1000;
    if (Reported().size() < maxKept) Reported().push_back(error);
    const std::string text = Util::FormatText("Error %d (%d, %d)", error.error, error.detail, error.number);
    Log::Plain(error.fatal ? Util::LogFatal : Util::LogError, text, where);
    if (!show) return;
    Box box;
    box.kind = BoxKind::Stop;
    box.icon = IconWarning;
    box.text = "An unexpected problem stopped this operation. Try again; if it fails again, report this: " + text;
    box.place = where.function;
    GetDesk().Message(box);
}

} // namespace

void ErrorHandler(std::int32_t error, const Util::SourceContext& where, std::int32_t detail, std::int32_t number,
                  std::int32_t, std::int32_t showKind) {
    Report({error, detail, number, false}, where, showKind == LogAndShowError);
}

void FatalErrorHandler(std::int32_t error, const Util::SourceContext& where, std::int32_t detail, std::int32_t number) {
    Report({error, detail, number, true}, where, true);
}

void MemFailAbort() { Report({outOfMemory, 0, 0, true}, Util::SourceContext(HERE), true); }

std::vector<ReportedError> TakeReportedErrors() { return std::exchange(Reported(), {}); }

const StateReset stateReset([] { Reported().clear(); });
