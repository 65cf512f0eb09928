#pragma once
// The place that all copies of a company share: a folder beside the company file, with a settings file in it.
#include "host/corekit/tstring.h"

#include <cstdint>

#pragma GCC visibility push(default)

class CSharedInfo {
public:
    explicit CSharedInfo(std::int32_t kind = 2, const void* = nullptr);

    // The folder may not exist yet: the caller creates it. A company file in memory has a temporary one of its own,
    // removed when it closes. "" while no file is open.
    Util::TString GetFolder() const { return m_folder; }
    Util::TString GetIniPath() const;

private:
    Util::TString m_folder;
};

#pragma GCC visibility pop
