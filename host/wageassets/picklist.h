#pragma once
// Pick lists: texts with a number each, in the order in which the user sees them.
#include "host/desk/types.h"

#include <cstdint>
#include <span>
#include <string>
#include <utility>
#include <vector>

#pragma GCC visibility push(default)

// A single block, to be freed with Util::GetMemoryManager(). The texts are stored after the items.
struct PickListTag {
    struct Item {
        std::int32_t id;
        const char* text;
    };
    std::int32_t count = 0;
    Item* items = nullptr;

    std::span<const Item> Items() const { return {items, static_cast<std::size_t>(count)}; }
};

using PickListEntries = std::vector<std::pair<std::int32_t, std::string>>;

// Returns null if the allocation fails.
PickListTag* NewPickList(const PickListEntries& entries);

#pragma GCC visibility pop
