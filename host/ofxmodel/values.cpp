#include "host/ofxmodel/values.h"

#include "host/ofxmodel/blockpool.h"

#include <algorithm>
#include <new>
#include <ranges>

OEValues& OEValues::operator=(OEValues&& other) noexcept {
    if (this == &other) return *this;
    FreeBlock();
    std::memcpy(m_own, other.m_own, sizeof m_own);
    m_capacity = std::exchange(other.m_capacity, ownCapacity);
    m_count = std::exchange(other.m_count, 0);
    return *this;
}

OEValues::~OEValues() { FreeBlock(); }

void OEValues::FreeBlock() {
    if (!IsOwnBlock()) ofx::FreeBlock(Block(), m_capacity);
}

std::uint32_t OEValues::FirstFrom(std::uint32_t tag) const {
    const auto isBefore = [&](std::uint32_t index) { return EntryAt(index).tag < tag; };
    if (m_count == 0 || isBefore(m_count - 1)) return m_count;
    return *std::ranges::partition_point(std::views::iota(0u, m_count), isBefore);
}

bool OEValues::Has(std::uint32_t tag) const {
    const std::uint32_t first = FirstFrom(tag);
    return first < m_count && EntryAt(first).tag == tag;
}

std::uint32_t OEValues::CountOf(std::uint32_t tag) const { return FirstFrom(tag + 1) - FirstFrom(tag); }

OEValue OEValues::Find(std::uint32_t tag, std::uint32_t index) const {
    const std::uint32_t first = FirstFrom(tag);
    return index < m_count - first && EntryAt(first + index).tag == tag ? (*this)[first + index] : OEValue();
}

void OEValues::Add(const OEValue& value) { Insert(FirstFrom(value.tag + 1u), value); }

void OEValues::Put(const OEValue& value) {
    const std::uint32_t first = FirstFrom(value.tag);
    if (first < m_count && EntryAt(first).tag == value.tag) Erase(first);
    Insert(first, value);
}

void OEValues::Reserve(std::size_t count, std::size_t characters) {
    const std::size_t capacity = count * sizeof(Entry) + characters;
    if (capacity <= m_capacity) return;
    if (capacity > UINT32_MAX) throw std::bad_alloc();
    char* const block = static_cast<char*>(ofx::AllocateBlock(capacity));
    if (m_count != 0) {
        const std::size_t entries = m_count * sizeof(Entry);
        std::memcpy(block, Block(), StartOf(m_count));
        std::memcpy(block + capacity - entries, Block() + m_capacity - entries, entries);
    }
    FreeBlock();
    std::memcpy(m_own, &block, sizeof block);
    m_capacity = static_cast<std::uint32_t>(capacity);
}

void OEValues::Insert(std::uint32_t index, const OEValue& value) {
    const std::uint32_t start = StartOf(index), used = StartOf(m_count);
    const std::size_t needed = used + value.text.size() + (m_count + 1) * sizeof(Entry);
    if (needed > m_capacity) Reserve(0, std::max(needed, std::size_t{m_capacity} * 3 / 2));
    const auto length = static_cast<std::uint32_t>(value.text.size());
    char* const text = Block() + start;
    if (start < used) std::memmove(text + length, text, used - start);
    value.text.copy(text, length);
    for (std::uint32_t later = m_count++; later > index; --later) {
        EntryAt(later) = EntryAt(later - 1);
        EntryAt(later).end += length;
    }
    EntryAt(index) = {value.tag, value.plain, start + length};
}

void OEValues::Erase(std::uint32_t index) {
    const std::uint32_t start = StartOf(index), end = EntryAt(index).end;
    std::memmove(Block() + start, Block() + end, StartOf(m_count) - end);
    for (--m_count; index < m_count; ++index) {
        EntryAt(index) = EntryAt(index + 1);
        EntryAt(index).end -= end - start;
    }
}
