#pragma once
// The W-2 tracking types of payroll items, as a pick list.
#include "host/wageassets/picklist.h"

#include <cstdint>
#include <memory>

#pragma GCC visibility push(default)

class CW2TrackTypeList {
public:
    static constexpr std::int16_t anyItemType = -1;

    // Returns null if the allocation fails. The list is the same for all arguments, and may outlive this object.
    std::shared_ptr<PickListTag> BuildW2TrackingPickList(std::int16_t itemType, bool) const;
};

#pragma GCC visibility pop
