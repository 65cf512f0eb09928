#include "host/wageassets/picklist.h"

#include "host/corekit/memory.h"

#include <cstring>
#include <new>

PickListTag* NewPickList(const PickListEntries& entries) {
    std::size_t size = sizeof(PickListTag) + entries.size() * sizeof(PickListTag::Item);
    for (const auto& [id, text] : entries) size += text.size() + 1;
    auto* block = static_cast<char*>(Util::GetMemoryManager()->Allocate(size));
    if (!block) return nullptr;

    auto* list = new (block) PickListTag;
    list->count = static_cast<std::int32_t>(entries.size());
    list->items = new (block + sizeof(PickListTag)) PickListTag::Item[entries.size()];
    char* text = block + sizeof(PickListTag) + entries.size() * sizeof(PickListTag::Item);
    for (std::size_t i = 0; i < entries.size(); ++i) {
        list->items[i] = {entries[i].first, text};
        std::memcpy(text, entries[i].second.c_str(), entries[i].second.size() + 1);
        text += entries[i].second.size() + 1;
    }
    return list;
}
