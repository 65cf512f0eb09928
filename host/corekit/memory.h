#pragma once
// The memory that this layer hands out and takes back: formatted texts, blocks of strings, work areas.
#include <cstdint>
#include <string_view>

#pragma GCC visibility push(default)

namespace Util {

class IMemoryManager {
public:
    virtual ~IMemoryManager() = default;
    virtual void* Allocate(std::uint64_t size) = 0;            // null when refused
    virtual void Free(void* block) = 0;                        // null is fine
    virtual bool Resize(void*& block, std::uint64_t size) = 0; // false = the block is as it was
};

IMemoryManager* GetMemoryManager(); // never null

// A zero-terminated copy that Free takes back; throws std::bad_alloc. Refusals don't count here.
char* GiveText(std::string_view text);

// The blocks of TString.
void* TStringAllocatorMemAllocate(std::uint64_t& size); // exactly that size; throws std::bad_alloc
void TStringAllocatorMemRelease(void* block, std::uint64_t size);

// For tests.
std::int64_t OpenBlocks();                    // given out and not freed yet
void RefuseAllocate(std::int32_t times = -1); // the next `times` calls of Allocate answer null; -1 all, 0 none

} // namespace Util

#pragma GCC visibility pop
