#include "host/corekit/log.h"

#include "host/windows/clock.h"

#include <fcntl.h>
#include <unistd.h>
#include <algorithm>
#include <atomic>
#include <map>
#include <memory>
#include <mutex>

namespace Util {

namespace {

struct State {
    std::recursive_mutex guard; // a sink may write lines of its own
    std::map<std::int64_t, std::function<void(const LogLine&)>> sinks;
    std::int64_t last = 0;
    std::unique_ptr<LogSink> file;
};

State& Log() {
    static State& state = *new State; // static objects write lines until the very end
    return state;
}

std::atomic<std::int32_t> sinkCount = 0;
std::atomic<bool> verifyAnswer = false;

// "/home/me/sync/marker.cpp" is "marker".
std::string BareName(std::string_view file) {
    file.remove_prefix(file.find_last_of("/\\") + 1);
    return std::string(file.substr(0, file.rfind('.')));
}

// "bool Wizard::Pane::Leave(int)" names Wizard::Pane::Leave.
std::string NameIn(std::string_view signature) {
    std::int32_t depth = 0;
    std::size_t start = 0;
    for (std::size_t i = 0; i < signature.size(); ++i) {
        const char letter = signature[i];
        if (letter == '<') ++depth;
        else if (letter == '>') --depth;
        else if (depth > 0) continue;
        else if (letter == '(') return std::string(signature.substr(start, i - start));
        else if (letter == ' ' || letter == '*' || letter == '&') start = i + 1;
    }
    return {};
}

std::string FunctionAt(const SourceContext& place) {
    const std::string function = place.function;
    std::string whole = NameIn(place.signature);
    constexpr std::string_view hidden = "{anonymous}::";
    if (whole.starts_with(hidden)) whole.erase(0, hidden.size());
    return whole.ends_with("::" + function) || function == "operator()" ? whole : function;
}

void Send(const LogLine& line) {
    const std::lock_guard lock(Log().guard);
    const auto sinks = Log().sinks; // one may go while it is told
    for (const auto& [number, take] : sinks)
        if (Log().sinks.contains(number)) take(line);
}

LogLine LineAt(std::int32_t level, std::int32_t eventType, const SourceContext& place, std::string text) {
    return {level, eventType, BareName(place.file), place.line, FunctionAt(place), std::move(text), {}};
}

} // namespace

bool Ops::Message::IsHeard() { return sinkCount > 0; }

void Ops::Message::Write(std::string text) const { Send(LineAt(m_level, m_eventType, m_place, std::move(text))); }

bool Ops::Verify(const char* expression, const char* file, std::int32_t line, const char* function,
                 const char* signature) {
    if (sinkCount > 0) {
        const std::string check = expression ? expression : "";
        LogLine report = LineAt(LogError, 5, {file, line, function, signature}, "Check failed: " + check);
        report.check = check;
        Send(report);
    }
    return verifyAnswer;
}

void Ops::SetVerifyAnswer(bool goOn) { verifyAnswer = goOn; }

Ops& GetOps() {
    static Ops ops;
    return ops;
}

LogSink::LogSink(std::function<void(const LogLine&)> take) {
    const std::lock_guard lock(Log().guard);
    m_number = ++Log().last;
    Log().sinks.emplace(m_number, std::move(take));
    ++sinkCount;
}

LogSink::~LogSink() {
    const std::lock_guard lock(Log().guard);
    Log().sinks.erase(m_number);
    --sinkCount;
}

void LogCapture::Take(const LogLine& line) {
    if (!line.check.empty()) checks.push_back(line.check);
    lines.push_back(line);
}

bool LogCapture::Has(std::string_view part) const {
    return std::any_of(
        lines.begin(), lines.end(), [part](const LogLine& line) { return line.text.find(part) != std::string::npos; });
}

std::int64_t LogCapture::Count(std::int32_t level) const {
    return std::count_if(lines.begin(), lines.end(), [level](const LogLine& line) { return line.level == level; });
}

bool LogToFile(const std::string& path, std::int32_t level) {
    const std::lock_guard lock(Log().guard);
    Log().file.reset();
    if (path.empty()) return true;
    const std::int32_t number = open(path.c_str(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0600);
    if (number < 0) return false;
    const std::shared_ptr<const std::int32_t> file(new std::int32_t(number), [](const std::int32_t* open) {
        close(*open);
        delete open;
    });
    Log().file = std::make_unique<LogSink>([file, level](const LogLine& line) {
        if (line.level < level) return;
        const SystemTime now = GetSystemTime();
        const std::string text = FormatText(
            "%04d-%02d-%02d %02d:%02d:%02d.%03d %d %s:%d %s: %s\n", now.year, now.month, now.day, now.hour, now.minute,
            now.second, now.millisecond, line.level, line.file, line.line, line.function, line.text);
        // One write a line, so that processes can share the file. A full disk stops no work.
        [[maybe_unused]] const auto written = write(*file, text.data(), text.size());
    });
    return true;
}

} // namespace Util
