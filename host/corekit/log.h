#pragma once
// Logging and checks. Every call records the file, line and function of its caller.
//
//     Log::Error("PS_ERROR: Couldn't find payroll item %d\n", id);
//     Log::Plain(Util::LogTrace, reply); // text from outside is never a format
//     if (!queue) {
//         Log::CheckFailed("pQueue != NULL");
//         return false;
//     }
//     try {
//         ...
//     } catch (...) {
//         Log::Exception("Sending failed: %s", "Sending failed");
//     }
//
// Formats are those of Util::FormatText. A helper that logs for its caller takes the format as a Log::Format, or has a
// last parameter `Log::Place place = {}` and passes it on: `Log::Error({"%s is locked", place}, name)`.
#include "host/corekit/ops.h"

#include <cstdint>
#include <exception>
#include <source_location>

#pragma GCC visibility push(default)

namespace Log {

// The place that a log line reports. A default-constructed one is the place where it was constructed.
struct Place : Util::SourceContext {
    Place(std::source_location caller = std::source_location::current())
        : SourceContext(caller.file_name(), static_cast<std::int32_t>(caller.line()), "", caller.function_name()) {}
    Place(const Util::SourceContext& context) : SourceContext(context) {}
};

// A format and the place where it was written.
struct Format {
    Format(const char* text, Place place = {}) : text(text), place(place) {}

    const char* text;
    Place place;
};

namespace Internal {

inline Util::Ops::Message Line(Util::LogLevel level, const Place& place) {
    const std::int32_t eventType = level == Util::LogTrace ? Util::TraceEventType : Util::LogEventType;
    return Util::GetOps().MessageFunctor(level, eventType, place.file, place.line, place.function, place.signature);
}

} // namespace Internal

// --- lines

// For a level that is known only at run time.
template <class... Arguments>
void Write(Util::LogLevel level, Format format, const Arguments&... arguments) {
    Internal::Line(level, format.place)(format.text, arguments...);
}

template <class... Arguments>
void Trace(Format format, const Arguments&... arguments) {
    Write(Util::LogTrace, format, arguments...);
}

template <class... Arguments>
void Detail(Format format, const Arguments&... arguments) {
    Write(Util::LogDetail, format, arguments...);
}

template <class... Arguments>
void Information(Format format, const Arguments&... arguments) {
    Write(Util::LogInformation, format, arguments...);
}

template <class... Arguments>
void Warning(Format format, const Arguments&... arguments) {
    Write(Util::LogWarning, format, arguments...);
}

template <class... Arguments>
void Error(Format format, const Arguments&... arguments) {
    Write(Util::LogError, format, arguments...);
}

template <class... Arguments>
void Severe(Format format, const Arguments&... arguments) {
    Write(Util::LogSevere, format, arguments...);
}

// Only logs; the program goes on.
template <class... Arguments>
void Fatal(Format format, const Arguments&... arguments) {
    Write(Util::LogFatal, format, arguments...);
}

// Logs the text as it is: a "%" in it has no meaning.
inline void Plain(Util::LogLevel level, Util::TextView text, Place place = {}) {
    Internal::Line(level, place).Plain(text);
}

// --- checks

// Reports that the expression was false. Returns whether the host wants the caller to go on, which is false unless a
// test has set it.
inline bool CheckFailed(const char* expression, Place place = {}) {
    return Util::Ops::Verify(expression, place.file, place.line, place.function, place.signature);
}

// Reports a failed check and also logs it at the fatal level.
inline void CannotContinue(const char* expression, Place place = {}) {
    CheckFailed(expression, place);
    Fatal({"Cannot Continue--check for %s failed.", place}, expression);
}

// --- exceptions; call these inside a catch block

// Logs the exception that is being handled as an error. A std::exception is logged with `format`, which gets its what()
// after the arguments. Any other exception is logged with `otherFormat`, which gets only the arguments.
template <class... Arguments>
void Exception(Format format, const char* otherFormat, const Arguments&... arguments) {
    try {
        throw;
    } catch (const std::exception& exception) {
        Error(format, arguments..., exception.what());
    } catch (...) {
        Error({otherFormat, format.place}, arguments...);
    }
}

// Exception() with the two wordings that many operations share.
inline void UnexpectedError(const char* operation, Place place = {}) {
    Exception({"%s: Unexpected Error. Exception: %s", place}, "%s: Unexpected Error. ", operation);
}

inline void EncounteredException(const char* operation, Place place = {}) {
    Exception({"%s encountered exception: %s", place}, "%s encountered exception", operation);
}

} // namespace Log

#pragma GCC visibility pop
