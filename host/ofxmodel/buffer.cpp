#include "host/ofxmodel/buffer.h"

#include "host/ofxmodel/blockpool.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <new>
#include <string>

namespace {

// A buffer that outgrows the first size gets the second at once. malloc maps a block of that size separately, so its
// pages cost nothing until they are used, and growing leaves no copies of the text in the heap.
constexpr std::uint64_t largestInHeap = 2 << 20, smallestMapped = 64 << 20;

} // namespace

void OEBuffer::Free::operator()(char* data) const { std::free(data); }

OEBuffer::OEBuffer(std::uint32_t initial, std::uint32_t growth) : m_growth(growth) {
    if (initial) Enlarge(initial);
}

void OEBuffer::Enlarge(std::uint32_t more) {
    const std::uint64_t needed = std::uint64_t{m_start} + m_length + more;
    if (needed > UINT32_MAX) throw std::bad_alloc();
    std::uint64_t wanted = std::max({needed, std::uint64_t{m_size} + m_growth, std::uint64_t{m_size} * 3 / 2});
    if (wanted > largestInHeap) wanted = std::max(wanted, smallestMapped);
    const auto size = static_cast<std::uint32_t>(std::min<std::uint64_t>(wanted, UINT32_MAX));
    char* const data = static_cast<char*>(std::realloc(m_data.get(), size));
    if (!data) throw std::bad_alloc();
    static_cast<void>(m_data.release());
    m_data.reset(data);
    m_size = size;
    if (size >= smallestMapped) ofx::PreferHugePages(data, size);
}

void OEBuffer::Append(const void* data, std::uint32_t size) {
    if (!size) return;
    std::memcpy(Reserve(size), data, size);
    m_length += size;
}

std::uint32_t OEBuffer::Read(std::uint32_t offset, void* out, std::uint32_t size) const {
    if (offset >= m_length) return 0;
    const std::uint32_t given = std::min(size, m_length - offset);
    std::memcpy(out, GetData() + offset, given);
    return given;
}

void OEBuffer::RemoveFront(std::uint32_t size) {
    const std::uint32_t removed = std::min(size, m_length);
    m_start += removed;
    m_length -= removed;
}

void OEBuffer::Replace(const void* data, std::uint32_t size) {
    const std::string copy(static_cast<const char*>(data), size);
    m_start = m_length = 0;
    Append(copy.data(), size);
}
