#pragma once
// Information about the computer, with defaults that a test can replace.
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#pragma GCC visibility push(default)

bool InternetGetConnectedState();
void SetConnected(bool connected);

struct MemoryStatus {
    std::uint64_t total = 0; // bytes
    std::uint64_t free = 0;
};
MemoryStatus GlobalMemoryStatus();
void SetMemoryStatus(std::optional<MemoryStatus> memory); // nullopt restores the real values

struct SystemInfo {
    std::uint32_t processors = 1;
};
SystemInfo GetSystemInfo();

// The names in one of the two printer lists, "devices" and "PrinterPorts".
std::vector<std::string> Printers(const std::string& list);
void SetPrinters(const std::string& list, std::vector<std::string> names);

// The registry is empty until it is filled. Keys and names are case-insensitive.
std::optional<std::string> RegistryValue(const char* key); // its default value
std::vector<std::string> RegistrySubkeys(const char* key); // names, in insertion order
void SetRegistryValue(const std::string& key, const std::string& value);

// Returns the major version of the program file at this path, or -1 if it is unreadable.
std::int32_t ProductMajorVersion(const char* path);
void SetProductMajorVersion(const std::string& path, std::int32_t version);

// A result below 32 means that nothing was started.
enum ExecResult : std::uint32_t { ExecFileNotFound = 2, ExecNoPrinter = 31, ExecStarted = 33 };

// Starts no program: the desk shows the file that the command names. Returns an ExecResult.
std::uint32_t WinExec(const char* command, std::uint32_t show);
void SetWinExecResult(std::optional<std::uint32_t> result);
std::vector<std::string> StartedCommands();

void ResetMachine();

#pragma GCC visibility pop
