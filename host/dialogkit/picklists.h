#pragma once
// Reading the pick lists of the resources.
#include "host/desk/types.h"
#include "host/wageassets/picklist.h"

#include <cstdint>

#pragma GCC visibility push(default)

// Returns null for an unknown list. The caller frees the list through the memory manager.
PickListTag* PickListIDLoadResource(std::int16_t list, Module module);
std::int32_t PickListGetItemCount(const PickListTag* list);
std::int32_t PickListGetItemID(const PickListTag* list, std::int32_t position);               // from 0
void PickListGetText(const PickListTag* list, std::int32_t id, char* out, std::int32_t size); // "" for an unknown id

#pragma GCC visibility pop
