#include "host/storehost/readahead.h"

#include "host/storehost/rowcolumns.h"

#include <algorithm>

ReadAhead::Walk& ReadAhead::Find(std::uint32_t after, std::string_view where) {
    auto walk = std::find_if(
        m_walks.begin(), m_walks.end(), [&](const Walk& known) { return known.at == after && known.where == where; });
    const bool isNew = walk == m_walks.end() || after == 0;
    if (isNew && m_walks.size() < maxWalks) {
        m_walks.emplace_back().buffer = m_allocator.make(capacity);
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

void ReadAhead::AllocateSlots() {
    m_slots.resize(capacity);
    m_copies = m_allocator.make(capacity);
}

const void* ReadAhead::Fetch(Database& database, const TableCore& table, const std::string& select,
                             std::uint32_t record) {
    if (m_slots.empty()) AllocateSlots();
    const Slot& slot = m_slots[record % capacity];
    const std::uint64_t version = database.Version();
    const bool follows = record > m_lastFetched && record - m_lastFetched <= maxGap;
    m_lastFetched = record;
    if (slot.record == record && slot.version == version) return CopyAt(record);

    const bool newest = database.SeesNewest();
    const bool wasted = slot.record == record; // was read ahead, but the file has changed since
    m_inOrder = follows && newest && !wasted ? std::min(m_inOrder * 4, capacity) : 1;
    // Records whose numbers differ by less than `capacity` never share a slot.
    Call call(database, select + (m_inOrder == 1 ? "rec = ?" : "rec BETWEEN ? AND ? ORDER BY rec LIMIT ?"));
    call.Number(1, record);
    if (m_inOrder > 1) {
        call.Number(2, std::int64_t{record} + static_cast<std::int64_t>(capacity) - 1);
        call.Number(3, static_cast<std::int64_t>(m_inOrder));
    }
    bool found = false;
    try {
        while (call.Step()) {
            const auto number = static_cast<std::uint32_t>(sqlite3_column_int64(call.Handle(), 0));
            m_slots[number % capacity] = {number, 0}; // invalid while it is being read
            ReadRecord(call.Handle(), table, number, CopyAt(number));
            if (newest) m_slots[number % capacity].version = version;
            found |= number == record;
        }
    } catch (const StoreError&) {
        if (!found) throw; // otherwise the error is thrown when the damaged record itself is fetched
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
    Call call(database, select + "rec > ?" + condition + " ORDER BY rec LIMIT ?");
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
        walk.wanted = std::min(wanted * 4, capacity);
    } catch (const StoreError&) {
        if (walk.numbers.empty()) throw; // otherwise the error is thrown when the walk reaches that record
        walk.wanted = 1;
    }
    walk.version = version;
}
