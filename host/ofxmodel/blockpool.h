#pragma once
// Memory for OFX objects and their values. The upload of a year consists of a million small blocks. Taking them from a
// few large chunks saves most of the cost of malloc and free, and lets the system use huge pages.
#include <array>
#include <cstddef>
#include <mutex>

#pragma GCC visibility push(default)

namespace ofx {

class BlockPool {
public:
    static constexpr std::size_t Alignment = 8;

    constexpr BlockPool() = default;
    BlockPool(const BlockPool&) = delete;
    BlockPool& operator=(const BlockPool&) = delete;

    void* Allocate(std::size_t size); // throws std::bad_alloc
    // Takes the size that was allocated. With the last block, all chunks but the first are returned to the system.
    void Free(void* block, std::size_t size);

private:
    static constexpr std::size_t largestBlock = 512; // larger ones come from the heap

    struct Link {
        Link* next;
    };
    void AddChunk();
    void StartOver();
    void CutFrom(Link* chunk);

    std::mutex m_mutex;
    std::array<Link*, largestBlock / Alignment + 1> m_freed{}; // by size
    Link* m_chunks = nullptr;                                  // the newest first
    char* m_next = nullptr;                                    // the unused part of the newest chunk
    std::size_t m_left = 0;
    std::size_t m_blocksInUse = 0;
};

// Both use the pool of the process.
void* AllocateBlock(std::size_t size);
void FreeBlock(void* block, std::size_t size);

// Lets a standard container take its memory from the pool.
template <class T>
struct PoolAllocator {
    using value_type = T;

    PoolAllocator() = default;
    template <class Other>
    PoolAllocator(const PoolAllocator<Other>&) {}

    T* allocate(std::size_t count) { return static_cast<T*>(AllocateBlock(count * sizeof(T))); }
    void deallocate(T* block, std::size_t count) { FreeBlock(block, count * sizeof(T)); }
    bool operator==(const PoolAllocator&) const = default;
};

// Asks the system to back the memory with huge pages. These need far fewer page faults.
void PreferHugePages(void* memory, std::size_t size);

} // namespace ofx

#pragma GCC visibility pop
