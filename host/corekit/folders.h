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

    // Returns the folder with a trailing backslash, or "". The default is the application's folder, or for Temporary
    // the temporary folder.
    TString GetDirectoryFromId(std::int32_t id) const;
    // Returns the path unchanged; nothing is redirected.
    TString GetRedirectedFileWithSourceInfo(const TString& path, const char* file, std::int32_t line) const;
};

// For the program and for tests. A null folder restores the default.
void SetFolder(std::int32_t id, const char* folder);

} // namespace Util

#pragma GCC visibility pop
