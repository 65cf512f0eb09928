/*
 * Loads a pick list from a module's resources and looks up its items by position or id, treating a
 * null list as an empty one.
 */
#include "host/dialogkit/picklists.h"

#include "host/hostbase/texts.h"
#include "host/wageassets/resources.h"

#include <algorithm>

PickListTag* PickListIDLoadResource(std::int16_t list, Module module) {
    const PickListEntries entries = ResourcePickList(module, list);
    return entries.empty() ? nullptr : NewPickList(entries);
}

std::int32_t PickListGetItemCount(const PickListTag* list) { return list ? list->count : 0; }

// A position out of range gives 0, as does a null list, whose count is 0.
std::int32_t PickListGetItemID(const PickListTag* list, std::int32_t position) {
    return position >= 0 && position < PickListGetItemCount(list) ? list->items[position].id : 0;
}

void PickListGetText(const PickListTag* list, std::int32_t id, char* out, std::int32_t size) {
    if (!out || size <= 0) return;
    const char* text = "";
    if (list)
        for (const PickListTag::Item& item : list->Items())
            if (item.id == id) text = item.text;
    CopyText(out, static_cast<std::uint32_t>(size), text);
}
