#pragma once
// Reading one record costs a look-up in the file, most of it for asking whether another process has changed
// something. So walks read some records ahead, and so do loads by number when they come in ascending order; each
// table also remembers some records that were loaded. All are good as long as nobody has changed the file since.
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
        std::uint32_t at = 0;      // the record handed out last
        std::uint64_t version = 0; // of the file, when the numbers were read; 0 = they are not good again
        std::vector<std::uint32_t> numbers;
        std::size_t next = 0;       // of them
        bool atEnd = false;         // no records follow them
        std::size_t wanted = 1;     // how many to read the next time: few for a walk that soon stops
        std::shared_ptr<void> room; // for `most` records
    };

    explicit ReadAhead(RecordRoom room) : m_room(room) {}

    // The walk that stands there, else a new one in place of the one not used for longest.
    Walk& Find(std::uint32_t after, std::string_view where);
    // Reads the records that follow the walk's place, of the table's own "SELECT ... WHERE rec".
    void Refill(Database& database, const TableCore& table, const std::string& select, Walk& walk) const;
    void* RecordAt(const Walk& walk, std::size_t index) const {
        return static_cast<char*>(walk.room.get()) + index * m_room.size;
    }

    static constexpr std::size_t most = 64;

    // A copy of the record, null when there is none; good until the next call.
    const void* Fetch(Database& database, const TableCore& table, const std::string& select, std::uint32_t record);

private:
    static constexpr std::size_t mostWalks = 4; // over one table at a time
    static constexpr std::uint32_t closest = 4; // further apart, most of what is read ahead would be in vain

    struct Place {
        std::uint32_t record = 0;
        std::uint64_t version = 0; // of the file, when it was read
    };
    void MakePlaces();
    void* CopyAt(std::uint32_t record) const {
        return static_cast<char*>(m_copies.get()) + record % most * m_room.size;
    }

    RecordRoom m_room;
    std::vector<Walk> m_walks; // the one used last stands first

    std::vector<Place> m_places; // of record n: number n % most
    std::shared_ptr<void> m_copies;
    std::uint32_t m_asked = 0; // the record fetched last
    std::size_t m_inOrder = 1; // how many to read when the next one asked for lies a little behind it
};
