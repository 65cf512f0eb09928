#pragma once
// Reading one record costs a look-up in the file, mostly to check whether another process has changed something. So
// walks read some records ahead, and so do loads by number in ascending order. Each table also caches some loaded
// records. Cached records are valid until the file changes.
#include "host/storehost/recordtable.h"

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

class Database;

class ReadAhead {
public:
    struct Walk {
        std::string where;
        std::uint32_t at = 0;      // the record returned last
        std::uint64_t version = 0; // of the file when `numbers` was read; 0 if they must be read again
        std::vector<std::uint32_t> numbers;
        std::size_t next = 0;         // index into `numbers`
        bool atEnd = false;           // no records follow `numbers`
        std::size_t wanted = 1;       // size of the next batch; it starts small, since many walks stop early
        std::shared_ptr<void> buffer; // for `capacity` records
    };

    explicit ReadAhead(RecordAllocator allocator) : m_allocator(allocator) {}

    // Returns the walk at that position, or else a new one, which replaces the least recently used.
    Walk& Find(std::uint32_t after, std::string_view where);
    // Reads the records after the walk's position. `select` is the table's "SELECT ... WHERE ".
    void Refill(Database& database, const TableCore& table, const std::string& select, Walk& walk) const;
    void* RecordAt(const Walk& walk, std::size_t index) const {
        return static_cast<char*>(walk.buffer.get()) + index * m_allocator.size;
    }

    static constexpr std::size_t capacity = 64;

    // Returns a copy of the record that is valid until the next call, or null if there is no such record.
    const void* Fetch(Database& database, const TableCore& table, const std::string& select, std::uint32_t record);

private:
    static constexpr std::size_t maxWalks = 4; // over one table at a time
    static constexpr std::uint32_t maxGap = 4; // with larger gaps, most of the read-ahead would be wasted

    struct Slot {
        std::uint32_t record = 0;
        std::uint64_t version = 0; // of the file, when it was read
    };
    void AllocateSlots();
    void* CopyAt(std::uint32_t record) const {
        return static_cast<char*>(m_copies.get()) + record % capacity * m_allocator.size;
    }

    RecordAllocator m_allocator;
    std::vector<Walk> m_walks; // most recently used first

    std::vector<Slot> m_slots; // record n uses slot n % capacity
    std::shared_ptr<void> m_copies;
    std::uint32_t m_lastFetched = 0; // the record fetched last
    std::size_t m_inOrder = 1;       // batch size while records are fetched in ascending order
};
