#pragma once
// Work that may fail and must not stop its caller. What it throws goes to the log, under the operation's name.
#include "host/corekit/log.h"

#include <exception>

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
