#pragma once
// Configuration that the application's vendor sets remotely: a tree of texts by section, subsection and key. It is
// empty until the program or a test fills it.
#include <cstdint>
#include <string>
#include <vector>

#pragma GCC visibility push(default)

namespace FileSystem {

class DCE {
public:
    // `out` is unchanged if the key is missing. May throw a standard exception.
    static void GetValue(std::string key, std::string& out);
    static void GetValue(std::string section, std::string key, std::string& out);
    static void GetValue(std::string section, std::string subsection, std::string key, std::string& out);
    // For a subsection that has keys, `out` gets some non-empty text.
    static void GetValue2(std::string section, std::string key, std::string& out);
    static void GetValue3(std::string section, std::string subsection, std::string key, std::string& out);
};

// The path has up to three parts: section, subsection and key.
void SetRemoteValue(const std::vector<std::string>& path, const std::string& value);
void ClearRemoteValues();                      // also cancels FailRemoteReads
void FailRemoteReads(std::int32_t times = -1); // for tests: the next `times` reads throw; -1 = all, 0 = none

} // namespace FileSystem

#pragma GCC visibility pop
