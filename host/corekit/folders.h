#pragma once
// The folders that the application names by number.
#include "host/corekit/tstring.h"

#include <cstdint>
#include <string>

#pragma GCC visibility push(default)

namespace Util {

class ReDirectFile {
public:
    enum Folder : std::int32_t {
        Catalogue = 0,  // base of the services catalogue
        Components = 1, // base of the payroll component folder
        Temporary = 9,  // may be empty
    };

    static ReDirectFile& GetReDirectFileInstance();

    // With a backslash at the end, or empty. Folders that were not set: the application's own, and the temporary one.
    TString GetDirectoryFromId(std::int32_t id) const;
    // Nothing is redirected: the path as given.
    TString GetRedirectedFileWithSourceInfo(const TString& path, const char* file, std::int32_t line) const;
};

// For the program and for tests; without a folder the usual one again.
void SetFolder(std::int32_t id, const char* folder);

} // namespace Util

#pragma GCC visibility pop
