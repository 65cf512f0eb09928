#pragma once
// A source location, attached to every log line, check, message box and error report. HERE expands to file, line,
// function and signature, for message boxes and error reports. The functions of host/corekit/log.h find their caller's
// location themselves.
#include <cstdint>

#define HERE __FILE__, __LINE__, __func__, __PRETTY_FUNCTION__

#pragma GCC visibility push(default)

namespace Util {

struct SourceContext {
    constexpr SourceContext() = default;
    // The strings are not copied and must outlive this object, as literals do.
    constexpr SourceContext(const char* file, std::int32_t line, const char* function, const char* signature)
        : file(file ? file : ""),
          line(line),
          function(function ? function : ""),
          signature(signature ? signature : "") {}

    const char* file = "";
    std::int32_t line = 0;
    const char* function = "";
    const char* signature = "";
};

} // namespace Util

#pragma GCC visibility pop
