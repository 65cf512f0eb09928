#pragma once
// The host's log facility. Code logs and checks through host/corekit/log.h, which calls it.
// Each line goes to all current sinks; without a sink nothing is formatted.
#include "host/corekit/format.h"
#include "host/corekit/sourcecontext.h"
#include "host/corekit/tstring.h"

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#pragma GCC visibility push(default)

namespace Util {

enum LogLevel : std::int32_t {
    LogTrace = 0,
    LogDetail = 1,
    LogInformation = 2,
    LogWarning = 3,
    LogError = 4,
    LogSevere = 5,
    LogFatal = 6,
};

constexpr std::int32_t LogEventType = 5;   // of every level but LogTrace
constexpr std::int32_t TraceEventType = 6; // of LogTrace

struct LogLine {
    std::int32_t level = 0;
    std::int32_t eventType = 0;
    std::string file; // the source file's bare name, "payrollwizard"
    std::int32_t line = 0;
    std::string function; // with its class, if the signature has one
    std::string text;     // as it was written, blanks and line ends included
    std::string check;    // the expression, when Verify reported one
};

class Ops {
public:
    class Message {
    public:
        Message(std::int32_t level, std::int32_t eventType, const SourceContext& place)
            : m_level(level), m_eventType(eventType), m_place(place) {}
        template <class... Arguments>
        void operator()(const char* format, const Arguments&... arguments) const {
            if (HasSinks()) Write(FormatText(format, arguments...));
        }
        // Logs external text, which must never be used as a format.
        void Plain(TextView text) const {
            if (HasSinks()) Write(std::string(text));
        }

    private:
        static bool HasSinks();
        void Write(std::string text) const;

        std::int32_t m_level;
        std::int32_t m_eventType;
        SourceContext m_place;
    };

    Message MessageFunctor(std::int32_t level, std::int32_t eventType, const char* file, std::int32_t line,
                           const char* function, const char* signature) {
        return {level, eventType, SourceContext(file, line, function, signature)};
    }

    // Reports a failed check. Returns false if the caller should give up.
    static bool Verify(const char* expression, const char* file, std::int32_t line, const char* function,
                       const char* signature);
    static void SetVerifyResult(bool goOn); // for tests; false unless set
};

Ops& GetOps();

// Receives every log line during its lifetime.
class LogSink {
public:
    explicit LogSink(std::function<void(const LogLine&)> callback);
    ~LogSink();
    LogSink(const LogSink&) = delete;
    LogSink& operator=(const LogSink&) = delete;

private:
    std::int64_t m_number;
};

// For tests: records the lines logged during its lifetime.
class LogCapture {
public:
    std::vector<LogLine> lines;
    std::vector<std::string> checks; // expressions that Verify reported

    bool Has(std::string_view part) const; // whether any line contains this text
    std::int64_t Count(std::int32_t level) const;

private:
    LogSink m_sink{[this](const LogLine& line) { Record(line); }};
    void Record(const LogLine& line);
};

// Appends every line of at least this level to the file at this native path; "" stops it. Returns false if the file
// cannot be opened.
bool LogToFile(const std::string& path, std::int32_t level = LogTrace);

} // namespace Util

#pragma GCC visibility pop
