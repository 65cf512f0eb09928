#include "host/corekit/ops.h"

#include "host/small/statereset.h"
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

State& TheState() {
    static State& state = *new State; // static objects write lines until the very end
    return state;
}

std::atomic<std::int32_t> sinkCount = 0;
std::atomic<bool> verifyResult = false;

// Returns a file's name without folder and extension: "marker" for "sync/marker.cpp".
std::string BareName(std::string_view file) {
    file.remove_prefix(file.find_last_of("/\\") + 1);
    return std::string(file.substr(0, file.rfind('.')));
}

// Removes the marks that g++ and clang put into a signature for unnamed namespaces and classes.
std::string WithoutUnnamedScopes(std::string signature) {
    for (const std::string_view scope : {"{anonymous}::", "(anonymous namespace)::", "(anonymous class)::"}) {
        for (std::size_t at = 0; (at = signature.find(scope, at)) != signature.npos;) signature.erase(at, scope.size());
    }
    return signature;
}

// "bool Wizard::Pane::Leave(int)" names Wizard::Pane::Leave. A lambda's signature names the function around it.
std::string NameIn(std::string_view signature) {
    std::int32_t depth = 0;
    std::size_t start = 0;
    for (std::size_t i = 0; i < signature.size(); ++i) {
        const char character = signature[i];
        const std::string_view name = signature.substr(start, i - start);
        if (depth == 0 && (name == std::string_view("operator") || name.ends_with("::operator"))) {
            // The operator's symbol may itself be a bracket.
            return std::string(signature.substr(start, signature.find('(', i + 1) - start));
        }
        if (character == '<') ++depth;
        else if (character == '>') --depth;
        else if (depth > 0) continue;
        else if (character == '(') return std::string(name);
        else if (character == ' ' || character == '*' || character == '&') start = i + 1;
    }
    return {};
}

// Returns the qualified name from the signature, unless `place` names a different function.
std::string FunctionAt(const SourceContext& place) {
    const std::string given = place.function;
    const std::string qualified = NameIn(WithoutUnnamedScopes(place.signature));
    return given.empty() || given == "operator()" || qualified.ends_with("::" + given) ? qualified : given;
}

void Send(const LogLine& line) {
    const std::lock_guard lock(TheState().guard);
    const auto sinks = TheState().sinks; // a sink may be removed during the calls
    for (const auto& [number, callback] : sinks)
        if (TheState().sinks.contains(number)) callback(line);
}

LogLine LineAt(std::int32_t level, std::int32_t eventType, const SourceContext& place, std::string text) {
    return {level, eventType, BareName(place.file), place.line, FunctionAt(place), std::move(text), {}};
}

} // namespace

bool Ops::Message::HasSinks() { return sinkCount > 0; }

void Ops::Message::Write(std::string text) const { Send(LineAt(m_level, m_eventType, m_place, std::move(text))); }

bool Ops::Verify(const char* expression, const char* file, std::int32_t line, const char* function,
                 const char* signature) {
    if (sinkCount > 0) {
        const std::string check = expression ? expression : "";
        LogLine report = LineAt(LogError, LogEventType, {file, line, function, signature}, "Check failed: " + check);
        report.check = check;
        Send(report);
    }
    return verifyResult;
}

void Ops::SetVerifyResult(bool goOn) { verifyResult = goOn; }

Ops& GetOps() {
    static Ops ops;
    return ops;
}

LogSink::LogSink(std::function<void(const LogLine&)> callback) {
    const std::lock_guard lock(TheState().guard);
    m_number = ++TheState().last;
    TheState().sinks.emplace(m_number, std::move(callback));
    ++sinkCount;
}

LogSink::~LogSink() {
    const std::lock_guard lock(TheState().guard);
    TheState().sinks.erase(m_number);
    --sinkCount;
}

void LogCapture::Record(const LogLine& line) {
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
    const std::lock_guard lock(TheState().guard);
    TheState().file.reset();
    if (path.empty()) return true;
    const std::int32_t number = open(path.c_str(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0600);
    if (number < 0) return false;
    const std::shared_ptr<const std::int32_t> file(new std::int32_t(number), [](const std::int32_t* open) {
        close(*open);
        delete open;
    });
    TheState().file = std::make_unique<LogSink>([file, level](const LogLine& line) {
        if (line.level < level) return;
        const SystemTime now = GetSystemTime();
        const std::string text = FormatText(
            "%04d-%02d-%02d %02d:%02d:%02d.%03dZ %d %s:%d %s: %s\n", now.year, now.month, now.day, now.hour, now.minute,
            now.second, now.millisecond, line.level, line.file, line.line, line.function, line.text);
        // Each line is a single write, so that processes can share the file. A failed write (full disk) is ignored.
        [[maybe_unused]] const auto written = write(*file, text.data(), text.size());
    });
    return true;
}

} // namespace Util

const StateReset stateReset([] {
    Util::verifyResult = false;
    Util::TheState().file.reset();
});
