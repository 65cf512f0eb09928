#pragma once
// The values that the maker of the application sets from afar, a tree of texts: section, subsection, key. It is
// empty until the program or a test fills it.
#include <cstdint>
#include <string>
#include <vector>

#pragma GCC visibility push(default)

namespace FileSystem {

class DCE {
public:
    // `out` stays as it was for a key that is not there. May throw a standard exception.
    static void GetValue(std::string key, std::string& out);
    static void GetValue(std::string section, std::string key, std::string& out);
    static void GetValue(std::string section, std::string subsection, std::string key, std::string& out);
    // For a subsection that holds keys, some text that is not empty.
    static void GetValue2(std::string section, std::string key, std::string& out);
    static void GetValue3(std::string section, std::string subsection, std::string key, std::string& out);
};

// The path is section, subsection and key, as many of them as there are.
void SetRemoteValue(const std::vector<std::string>& path, const std::string& value);
void ClearRemoteValues();                      // and reads no longer fail
void FailRemoteReads(std::int32_t times = -1); // for tests: so many reads throw; -1 all, 0 none

} // namespace FileSystem

#pragma GCC visibility pop
