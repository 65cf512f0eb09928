#include "host/storehost/readahead.h"

#include "host/storehost/rowcolumns.h"

#include <algorithm>

ReadAhead::Walk& ReadAhead::Find(std::uint32_t after, std::string_view where) {
    auto walk = std::find_if(
        m_walks.begin(), m_walks.end(), [&](const Walk& known) { return known.at == after && known.where == where; });
    const bool isNew = walk == m_walks.end() || after == 0;
    if (isNew && m_walks.size() < mostWalks) {
        m_walks.emplace_back().room = m_room.make(most);
        walk = m_walks.end() - 1;
    } else if (walk == m_walks.end()) {
        --walk;
    }
    if (isNew) {
        walk->where = where;
        walk->at = after;
        walk->version = 0;
        walk->wanted = 1;
    }
    std::rotate(m_walks.begin(), walk, walk + 1);
    return m_walks.front();
}

void ReadAhead::MakePlaces() {
    m_places.resize(most);
    m_copies = m_room.make(most);
}

const void* ReadAhead::Fetch(Database& database, const TableCore& table, const std::string& select,
                             std::uint32_t record) {
    if (m_places.empty()) MakePlaces();
    const Place& place = m_places[record % most];
    const std::uint64_t version = database.Version();
    const bool follows = record > m_asked && record - m_asked <= closest;
    m_asked = record;
    if (place.record == record && place.version == version) return CopyAt(record);

    const bool newest = database.SeesNewest();
    const bool inVain = place.record == record; // read ahead, and then somebody changed the file
    m_inOrder = follows && newest && !inVain ? std::min(m_inOrder * 4, most) : 1;
    // Within `most` numbers no two records share a place.
    Call call(database, select + (m_inOrder == 1 ? " = ?" : " BETWEEN ? AND ? ORDER BY rec LIMIT ?"));
    call.Number(1, record);
    if (m_inOrder > 1) {
        call.Number(2, std::int64_t{record} + static_cast<std::int64_t>(most) - 1);
        call.Number(3, static_cast<std::int64_t>(m_inOrder));
    }
    bool found = false;
    try {
        while (call.Step()) {
            const auto number = static_cast<std::uint32_t>(sqlite3_column_int64(call.Handle(), 0));
            m_places[number % most] = {number, 0}; // not good while it is being read
            ReadRecord(call.Handle(), table, number, CopyAt(number));
            if (newest) m_places[number % most].version = version;
            found |= number == record;
        }
    } catch (const StoreError&) {
        if (!found) throw; // else whoever asks for the damaged one meets the fault
    }
    return found ? CopyAt(record) : nullptr;
}

void ReadAhead::Refill(Database& database, const TableCore& table, const std::string& select, Walk& walk) const {
    const std::string condition = walk.where.empty() ? "" : " AND (" + walk.where + ")";
    const std::uint64_t version = database.SeesNewest() ? database.Version() : 0;
    const std::size_t wanted = version == 0 ? 1 : walk.wanted;
    walk.numbers.clear();
    walk.next = 0;
    walk.version = 0;
    walk.atEnd = false;
    Call call(database, select + " > ?" + condition + " ORDER BY rec LIMIT ?");
    call.Number(1, walk.at);
    call.Number(2, static_cast<std::int64_t>(wanted));
    try {
        while (walk.numbers.size() < wanted) {
            walk.atEnd = !call.Step();
            if (walk.atEnd) break;
            const auto record = static_cast<std::uint32_t>(sqlite3_column_int64(call.Handle(), 0));
            ReadRecord(call.Handle(), table, record, RecordAt(walk, walk.numbers.size()));
            walk.numbers.push_back(record);
        }
        walk.wanted = std::min(wanted * 4, most);
    } catch (const StoreError&) {
        if (walk.numbers.empty()) throw; // else the walk meets the fault when it has come there
        walk.wanted = 1;
    }
    walk.version = version;
}
