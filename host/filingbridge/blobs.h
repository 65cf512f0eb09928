#pragma once
// Named byte strings of the company file. Queries find them by name.
#include "host/corekit/tstring.h"

#include <cstdint>

#pragma GCC visibility push(default)

// Results below 0 are failures. Names have up to 39 characters.
class BlobUnprotectedStorage {
public:
    static std::int32_t Save(Util::TString name, std::int32_t size, const void* data); // or replaces the old one
    static std::int32_t GetSize(Util::TString name, std::uint64_t& size);
    static std::int32_t GetData(Util::TString name, std::uint64_t& size, void* buffer); // in: room, out: bytes read
    static std::int32_t Delete(Util::TString name); // one that isn't there is no failure

    // Text of the date of the latest paycheck action, "" when there was none.
    static Util::TString ReadLatestPaycheckActionDateFromBlob();
};

#pragma GCC visibility pop
