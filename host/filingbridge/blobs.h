#pragma once
// Named byte strings of the company file. Queries find them by name.
#include "host/corekit/tstring.h"

#include <cstdint>

#pragma GCC visibility push(default)

// Results below 0 are failures. Names have up to 39 characters.
class BlobUnprotectedStorage {
public:
    static std::int32_t Save(Util::TString name, std::int32_t size, const void* data); // replaces an existing blob
    static std::int32_t GetSize(Util::TString name, std::uint64_t& size);
    // `size` is the buffer's capacity on entry, and the number of bytes read on return.
    static std::int32_t GetData(Util::TString name, std::uint64_t& size, void* buffer);
    static std::int32_t Delete(Util::TString name); // deleting a missing blob succeeds
    // The number of successful saves in this process. It shows whether a call without a result has stored its blob.
    static std::uint64_t SaveCount();

    // Text of the date of the latest paycheck action, "" when there was none.
    static Util::TString ReadLatestPaycheckActionDateFromBlob();
};

#pragma GCC visibility pop
