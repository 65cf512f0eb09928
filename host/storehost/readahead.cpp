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

ReadAhead::Place& ReadAhead::PlaceOf(std::uint32_t record) {
    if (places_.empty()) {
        places_.resize(most);
        copies_ = room_.make(most);
        for (std::size_t i = 0; i < most; ++i) places_[i].copy = static_cast<char*>(copies_.get()) + i * room_.size;
    }
    return places_[record % most];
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
