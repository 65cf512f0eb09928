#pragma once
// Facts about the computer. Plain data with sensible values that a test can replace.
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
void SetMemoryStatus(std::optional<MemoryStatus> memory); // nothing = the machine's own

struct SystemInfo {
    std::uint32_t processors = 1;
};
SystemInfo GetSystemInfo();

// The names in one of the two printer lists, "devices" and "PrinterPorts".
std::vector<std::string> Printers(const std::string& list);
void SetPrinters(const std::string& list, std::vector<std::string> names);

// The registry holds nothing unless it was filled. Keys and names compare without regard to case.
std::optional<std::string> RegistryValue(const char* key); // its default value
std::vector<std::string> RegistrySubkeys(const char* key); // names, in the order they were put
void SetRegistryValue(const std::string& key, const std::string& value);

// Of the program file at this path; -1 = unreadable.
std::int32_t ProductMajorVersion(const char* path);
void SetProductMajorVersion(const std::string& path, std::int32_t version);

// Starts no program: the desk shows the file that the command names. 33 = shown; below 32 = not started: 2 the file
// is missing, 31 there is no printer.
std::uint32_t WinExec(const char* command, std::uint32_t show);
void SetWinExecAnswer(std::optional<std::uint32_t> answer);
std::vector<std::string> StartedCommands();

void ResetMachine();

#pragma GCC visibility pop
