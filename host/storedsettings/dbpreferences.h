#pragma once
// Named texts in the company file, for the company and for each of its users. A name that was never written fails to
// read; a stored empty text succeeds. Names compare exactly. Without an open file every call fails.
#include "host/corekit/status.h"
#include "host/corekit/tstring.h"

#include <string>

#pragma GCC visibility push(default)

class DBPreferences {
public:
    // A failed read leaves `out` as it was.
    static Util::Status GetCompanyDBPreference(Util::TextView name, Util::TString& out);
    static Util::Status GetCompanyDBPreference(Util::TextView name, std::string& out);
    static Util::Status SetCompanyDBPreference(Util::TextView name, Util::TextView text);

    // The same for the user who opened the file.
    static Util::Status GetUserDBPreference(Util::TextView name, Util::TString& out);
    static Util::Status SetUserDBPreference(Util::TextView name, Util::TextView text);
};

#pragma GCC visibility pop
