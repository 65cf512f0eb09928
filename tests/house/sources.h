#pragma once
// The source files of this repository, for the tests that check them.
#include <filesystem>
#include <set>
#include <string>
#include <vector>

inline const std::filesystem::path top = SOURCE_FOLDER;

// From the lowest to the highest: a subsystem may include the headers of those before it.
inline const std::vector<std::string> subsystems = {
    "foundation", "service", "exchange", "mapping", "sync", "webservices", "updates", "rules", "efile", "wizards"};

// The folders of the library, and `others`.
std::vector<std::string> LibraryAnd(std::vector<std::string> others);

// The C++ files in and below these folders. Finding none fails the test.
std::vector<std::filesystem::path> Sources(const std::vector<std::string>& folders);

std::string NameOf(const std::filesystem::path& path); // relative to `top`
std::string Read(const std::filesystem::path& path);
