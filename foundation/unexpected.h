#pragma once
// Work that may fail and must not stop its caller. What it throws goes to the log, under the operation's name.
#include "host/corekit/log.h"

#include <exception>
#include <string>

//     LogExceptions("Track", {HERE}, [&] { ... });
template <class Work>
void LogExceptions(const char* operation, const Util::SourceContext& place, Work work) {
    const Util::Ops::Message error(Util::LogError, 5, place);
    try {
        work();
    } catch (const std::exception& exception) {
        error("%s: Unexpected Error. Exception: %s", operation, exception.what());
    } catch (...) {
        error("%s: Unexpected Error. ", operation);
    }
}

// The same in other words: `format` takes the text of a standard exception, `other` stands for any other one.
template <class Work>
void LogExceptionsAs(const char* format, const char* other, const Util::SourceContext& place, Work work) {
    const Util::Ops::Message error(Util::LogError, 5, place);
    try {
        work();
    } catch (const std::exception& exception) {
        error(format, exception.what());
    } catch (...) {
        error(other);
    }
}

template <class Work>
void LogEncountered(const std::string& operation, const Util::SourceContext& place, Work work) {
    const std::string other = operation + " encountered exception";
    LogExceptionsAs((other + ": %s").c_str(), other.c_str(), place, work);
}
