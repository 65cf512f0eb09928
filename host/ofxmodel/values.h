#pragma once
// The values of one OFX object, by ascending tag. The upload of a year has half a million objects, so the values of
// each share one small block of memory, which for most objects is part of the object.
#include <cstdint>
#include <cstring>
#include <string_view>
#include <utility>

#pragma GCC visibility push(default)

struct OEValue {
    std::uint16_t tag = 0;
    bool plain = false;    // set for an amount that is not in dollars
    std::string_view text; // valid until the object's values change
};

class OEValues {
public:
    OEValues() {} // leaves the block's bytes as they are
    OEValues(OEValues&& other) noexcept { *this = std::move(other); }
    OEValues& operator=(OEValues&& other) noexcept;
    ~OEValues();

    struct Iterator {
        const OEValues* values;
        std::uint32_t index;

        OEValue operator*() const { return (*values)[index]; }
        void operator++() { ++index; }
        bool operator==(const Iterator&) const = default;
    };
    Iterator begin() const { return {this, 0}; }
    Iterator end() const { return {this, m_count}; }

    std::uint32_t Count() const { return m_count; }
    OEValue operator[](std::uint32_t index) const {
        const Entry& entry = EntryAt(index);
        const std::uint32_t start = StartOf(index);
        return {entry.tag, entry.plain != 0, {Block() + start, entry.end - start}};
    }

    bool Has(std::uint32_t tag) const;
    std::uint32_t CountOf(std::uint32_t tag) const;
    OEValue Find(std::uint32_t tag, std::uint32_t index = 0) const; // a missing value has tag 0 and no text

    // The text of a new value must not be that of another value of the same object.
    void Add(const OEValue& value); // after the others with its tag
    void Put(const OEValue& value); // in place of the first with its tag
    void Reserve(std::size_t count, std::size_t characters);
    template <class Test>
    void EraseIf(Test test) {
        for (std::uint32_t index = m_count; index-- > 0;) {
            if (test((*this)[index])) Erase(index);
        }
    }

private:
    // The block holds the texts from its start, one after the other, and their entries from its end backwards.
    struct [[gnu::packed]] Entry {
        std::uint16_t tag : 15;
        std::uint16_t plain : 1;
        std::uint32_t end; // of its text
    };
    Entry& EntryAt(std::uint32_t index) const { return *(reinterpret_cast<Entry*>(Block() + m_capacity) - 1 - index); }
    std::uint32_t StartOf(std::uint32_t index) const { return index == 0 ? 0 : EntryAt(index - 1).end; }
    std::uint32_t FirstFrom(std::uint32_t tag) const; // the index of the first value with that tag or a higher one
    void Insert(std::uint32_t index, const OEValue& value);
    void Erase(std::uint32_t index);
    void FreeBlock();

    static constexpr std::uint32_t ownCapacity = 76; // enough for a tax line, the most frequent object

    // The values start in m_own. A larger block comes from the pool, and m_own then holds its address.
    bool IsOwnBlock() const { return m_capacity == ownCapacity; }
    char* Block() const {
        char* block = const_cast<char*>(m_own);
        if (!IsOwnBlock()) std::memcpy(&block, m_own, sizeof block);
        return block;
    }

    std::uint32_t m_capacity = ownCapacity; // of the block, in bytes
    std::uint32_t m_count = 0;
    char m_own[ownCapacity];
};

#pragma GCC visibility pop
