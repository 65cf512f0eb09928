#include "host/corekit/memory.h"

#include "host/corekit/tstring.h"
#include "host/small/statereset.h"

#include <atomic>
#include <cstdlib>
#include <cstring>
#include <new>

namespace Util {

namespace {

std::atomic<std::int64_t> openBlocks = 0;
std::atomic<std::int32_t> refusals = 0;

void* AllocateBlock(std::uint64_t size) {
    void* block = std::malloc(size ? size : 1);
    if (block) openBlocks.fetch_add(1, std::memory_order_relaxed);
    return block;
}

void FreeBlock(void* block) {
    if (!block) return;
    openBlocks.fetch_sub(1, std::memory_order_relaxed);
    std::free(block);
}

class MemoryManager final : public IMemoryManager {
public:
    void* Allocate(std::uint64_t size) override {
        if (refusals == 0) return AllocateBlock(size);
        if (refusals > 0) --refusals;
        return nullptr;
    }
    void Free(void* block) override { FreeBlock(block); }
    bool Resize(void*& block, std::uint64_t size) override {
        if (!block) return (block = AllocateBlock(size)) != nullptr;
        void* moved = std::realloc(block, size ? size : 1);
        if (!moved) return false;
        block = moved;
        return true;
    }
};

} // namespace

IMemoryManager* GetMemoryManager() {
    static MemoryManager& manager = *new MemoryManager; // strings are freed until the very end of the process
    return &manager;
}

char* AllocateText(std::string_view text) {
    auto* copy = static_cast<char*>(AllocateBlock(text.size() + 1));
    if (!copy) throw std::bad_alloc();
    if (!text.empty()) std::memcpy(copy, text.data(), text.size());
    copy[text.size()] = 0;
    return copy;
}

std::int64_t OpenBlocks() { return openBlocks; }

void RefuseAllocate(std::int32_t times) { refusals = times; }

void* TStringAllocatorMemAllocate(std::uint64_t& size) {
    void* block = AllocateBlock(size);
    if (!block) throw std::bad_alloc();
    return block;
}

void TStringAllocatorMemRelease(void* block, std::uint64_t) { FreeBlock(block); }

} // namespace Util

const StateReset stateReset([] { Util::refusals = 0; });
