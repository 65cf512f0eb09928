#include "host/windows/machine.h"

#include "host/desk/desk.h"
#include "host/small/statereset.h"
#include "host/windows/characters.h"
#include "host/windows/paths.h"

#include <algorithm>
#include <fstream>
#include <map>
#include <thread>

namespace {

struct State {
    bool connected = true;
    std::optional<MemoryStatus> memory;
    std::map<std::string, std::vector<std::string>> printers;
    std::vector<std::pair<std::string, std::string>> registry; // full key, its default value
    std::map<std::string, std::int32_t> versions;
    std::optional<std::uint32_t> startResult;
    std::vector<std::string> started;
};
State& Machine() {
    static State state;
    return state;
}

MemoryStatus ReadMemory() {
    std::ifstream file("/proc/meminfo");
    MemoryStatus memory;
    std::string name;
    std::uint64_t kilobytes = 0;
    for (std::string unit; file >> name >> kilobytes && std::getline(file, unit);) {
        if (name == "MemTotal:") memory.total = kilobytes * 1024;
        if (name == "MemAvailable:") memory.free = kilobytes * 1024;
    }
    return memory;
}

// The document is the last quoted text; the program before it may be quoted too.
std::string DocumentOf(const std::string& command) {
    const auto end = command.rfind('"');
    if (end == std::string::npos || end == 0) return {};
    const auto begin = command.rfind('"', end - 1);
    return begin == std::string::npos ? "" : command.substr(begin + 1, end - begin - 1);
}

bool HasPrinter() {
    return std::any_of(
        Machine().printers.begin(), Machine().printers.end(), [](const auto& list) { return !list.second.empty(); });
}

} // namespace

bool InternetGetConnectedState() { return Machine().connected; }

void SetConnected(bool connected) { Machine().connected = connected; }

MemoryStatus GlobalMemoryStatus() { return Machine().memory ? *Machine().memory : ReadMemory(); }

void SetMemoryStatus(std::optional<MemoryStatus> memory) { Machine().memory = memory; }

SystemInfo GetSystemInfo() { return {std::max(1u, std::thread::hardware_concurrency())}; }

std::vector<std::string> Printers(const std::string& list) {
    const auto found = Machine().printers.find(LowerCase(list));
    return found == Machine().printers.end() ? std::vector<std::string>() : found->second;
}

void SetPrinters(const std::string& list, std::vector<std::string> names) {
    Machine().printers[LowerCase(list)] = std::move(names);
}

std::optional<std::string> RegistryValue(const char* key) {
    const std::string wanted = LowerCase(key ? key : "");
    for (const auto& [name, value] : Machine().registry)
        if (LowerCase(name) == wanted) return value;
    return {};
}

std::vector<std::string> RegistrySubkeys(const char* key) {
    const std::string above = LowerCase(key ? key : "") + '\\';
    std::vector<std::string> names;
    for (const auto& [name, value] : Machine().registry) {
        if (!LowerCase(name).starts_with(above)) continue;
        std::string below = name.substr(above.size(), name.find('\\', above.size()) - above.size());
        const auto same = [&](const std::string& other) { return LowerCase(other) == LowerCase(below); };
        if (std::none_of(names.begin(), names.end(), same)) names.push_back(std::move(below));
    }
    return names;
}

void SetRegistryValue(const std::string& key, const std::string& value) {
    std::erase_if(Machine().registry, [&](const auto& entry) { return LowerCase(entry.first) == LowerCase(key); });
    Machine().registry.emplace_back(key, value);
}

std::int32_t ProductMajorVersion(const char* path) {
    const auto found = Machine().versions.find(LowerCase(path ? path : ""));
    return found == Machine().versions.end() ? -1 : found->second;
}

void SetProductMajorVersion(const std::string& path, std::int32_t version) {
    Machine().versions[LowerCase(path)] = version;
}

std::uint32_t WinExec(const char* command, std::uint32_t) {
    const std::string line = command ? command : "";
    Machine().started.push_back(line);
    if (Machine().startResult) return *Machine().startResult;
    const std::string document = DocumentOf(line);
    if (!IsFile(document.c_str())) return ExecFileNotFound;
    if (line.starts_with("write /p ") && !HasPrinter()) return ExecNoPrinter;
    Values values{{"command", line}, {"path", document}};
    GetDesk().Dialog("show_file", values);
    return ExecStarted;
}

void SetWinExecResult(std::optional<std::uint32_t> result) { Machine().startResult = result; }

std::vector<std::string> StartedCommands() { return Machine().started; }

void ResetMachine() { Machine() = {}; }

const StateReset stateReset(ResetMachine);
