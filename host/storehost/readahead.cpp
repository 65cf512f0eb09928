#include "host/storehost/readahead.h"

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
