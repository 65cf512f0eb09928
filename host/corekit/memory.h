#pragma once
// The host layer's allocator, for formatted texts, string blocks and work areas.
#include <cstdint>
#include <string_view>

#pragma GCC visibility push(default)

namespace Util {

class IMemoryManager {
public:
    virtual ~IMemoryManager() = default;
    virtual void* Allocate(std::uint64_t size) = 0;            // null on failure
    virtual void Free(void* block) = 0;                        // accepts null
    virtual bool Resize(void*& block, std::uint64_t size) = 0; // on failure the block is unchanged
};

IMemoryManager* GetMemoryManager(); // never null

// Returns a zero-terminated copy, to be released with Free; throws std::bad_alloc. RefuseAllocate does not affect it.
char* AllocateText(std::string_view text);

// The blocks of TString.
void* TStringAllocatorMemAllocate(std::uint64_t& size); // exactly that size; throws std::bad_alloc
void TStringAllocatorMemRelease(void* block, std::uint64_t size);

// For tests.
std::int64_t OpenBlocks();                    // allocated and not yet freed
void RefuseAllocate(std::int32_t times = -1); // the next `times` Allocate calls fail; -1 = all, 0 = none

} // namespace Util

#pragma GCC visibility pop
