#include "host/storehost/readahead.h"

#include "host/storehost/rowcolumns.h"

#include <algorithm>

ReadAhead::Walk& ReadAhead::Find(std::uint32_t after, std::string_view where) {
    auto walk = std::find_if(walks_.begin(), walks_.end(),
                             [&](const Walk& known) { return known.at == after && known.where == where; });
    const bool isNew = walk == walks_.end() || after == 0;
    if (isNew && walks_.size() < mostWalks) {
        walks_.emplace_back().room = room_.make(most);
        walk = walks_.end() - 1;
    } else if (walk == walks_.end()) {
        --walk;
    }
    if (isNew) {
        walk->where = where;
        walk->at = after;
        walk->version = 0;
        walk->wanted = 1;
    }
    std::rotate(walks_.begin(), walk, walk + 1);
    return walks_.front();
}

void ReadAhead::MakePlaces() {
    places_.resize(most);
    copies_ = room_.make(most);
}

const void* ReadAhead::Fetch(Database& database, const TableCore& table, const std::string& select,
                             std::uint32_t record) {
    if (places_.empty()) MakePlaces();
    const Place& place = places_[record % most];
    const std::uint64_t version = database.Version();
    const bool follows = record > asked_ && record - asked_ <= closest;
    asked_ = record;
    if (place.record == record && place.version == version) return CopyAt(record);

    const bool newest = database.SeesNewest();
    const bool inVain = place.record == record;   // read ahead, and then somebody changed the file
    inOrder_ = follows && newest && !inVain ? std::min(inOrder_ * 4, most) : 1;
    // Within `most` numbers no two records share a place.
    Call call(database, select + (inOrder_ == 1 ? " = ?" : " BETWEEN ? AND ? ORDER BY rec LIMIT ?"));
    call.Number(1, record);
    if (inOrder_ > 1) {
        call.Number(2, std::int64_t{record} + static_cast<std::int64_t>(most) - 1);
        call.Number(3, static_cast<std::int64_t>(inOrder_));
    }
    bool found = false;
    try {
        while (call.Step()) {
            const auto number = static_cast<std::uint32_t>(sqlite3_column_int64(call.Handle(), 0));
            places_[number % most] = {number, 0};   // not good while it is being read
            ReadRecord(call.Handle(), table, number, CopyAt(number));
            if (newest) places_[number % most].version = version;
            found |= number == record;
        }
    } catch (const StoreError&) {
        if (!found) throw;   // else whoever asks for the damaged one meets the fault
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
        if (walk.numbers.empty()) throw;   // else the walk meets the fault when it has come there
        walk.wanted = 1;
    }
    walk.version = version;
}
