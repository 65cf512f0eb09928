#include "host/ofxmodel/blockpool.h"

#include <sys/mman.h>
#include <unistd.h>
#include <algorithm>
#include <cstdint>
#include <new>
#include <utility>

namespace ofx {

namespace {

// The first chunk is enough for an ordinary exchange. The pages of a chunk cost nothing until they are used.
constexpr std::size_t firstChunkSize = 2 << 20, laterChunkSize = 32 << 20;

// The address sanitizer finds leaks and overruns only in blocks from the heap.
#ifdef __SANITIZE_ADDRESS__
constexpr bool pooled = false;
#else
constexpr bool pooled = true;
#endif

constinit BlockPool processPool; // has no destructor, so static objects can still free their blocks at exit

std::size_t UnitsOf(std::size_t size) {
    return (std::max(size, std::size_t{1}) + BlockPool::Alignment - 1) / BlockPool::Alignment;
}

} // namespace

void* BlockPool::Allocate(std::size_t size) {
    if (size > largestBlock) return ::operator new(size);
    const std::size_t units = UnitsOf(size), bytes = units * Alignment;
    const std::lock_guard lock(m_mutex);
    if (Link*& freed = m_freed[units]) {
        ++m_blocksInUse;
        return std::exchange(freed, freed->next);
    }
    if (bytes > m_left) AddChunk();
    ++m_blocksInUse;
    m_left -= bytes;
    return std::exchange(m_next, m_next + bytes);
}

void BlockPool::Free(void* block, std::size_t size) {
    if (size > largestBlock) return ::operator delete(block);
    const std::lock_guard lock(m_mutex);
    Link*& freed = m_freed[UnitsOf(size)];
    freed = new (block) Link{freed};
    if (--m_blocksInUse == 0) StartOver();
}

void BlockPool::AddChunk() {
    const std::size_t size = m_chunks ? laterChunkSize : firstChunkSize;
    void* const chunk = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (chunk == MAP_FAILED) throw std::bad_alloc();
    if (m_chunks) PreferHugePages(chunk, size);
    m_chunks = new (chunk) Link{m_chunks};
    CutFrom(m_chunks);
}

void BlockPool::StartOver() {
    while (m_chunks->next) munmap(std::exchange(m_chunks, m_chunks->next), laterChunkSize);
    m_freed.fill(nullptr);
    CutFrom(m_chunks);
}

void BlockPool::CutFrom(Link* chunk) {
    m_next = reinterpret_cast<char*>(chunk + 1);
    m_left = (chunk->next ? laterChunkSize : firstChunkSize) - sizeof(Link);
}

void* AllocateBlock(std::size_t size) { return pooled ? processPool.Allocate(size) : ::operator new(size); }

void FreeBlock(void* block, std::size_t size) {
    if (pooled) processPool.Free(block, size);
    else ::operator delete(block);
}

// A refusal is harmless: the memory keeps its small pages. The advice covers every page that the memory touches, since
// advice for a part of a mapping splits it, and realloc could then no longer move it without copying.
void PreferHugePages(void* memory, std::size_t size) {
    const auto start = reinterpret_cast<std::uintptr_t>(memory);
    const std::uintptr_t intoPage = start % static_cast<std::uintptr_t>(getpagesize());
    madvise(reinterpret_cast<void*>(start - intoPage), size + intoPage, MADV_HUGEPAGE);
}

} // namespace ofx
