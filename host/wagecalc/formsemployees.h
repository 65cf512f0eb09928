#pragma once
// The employees of one batch of tax forms.
#include "host/corekit/tstring.h"

#include <cstdint>
#include <vector>

#pragma GCC visibility push(default)

using ElfList = std::vector<std::int32_t>; // record numbers

// Returns the employees, inactive ones too, in the order of "Last, First M" without regard to case. Unless `filter` is
// 0 these are only the names from `from` up to the last one that begins with `to`.
ElfList GetFormsEmployeeElflist(std::uint8_t filter, Util::TextView from, Util::TextView to);
std::int32_t ElfListGetCount(const ElfList& list);
std::int32_t ElfListGetRecNum(const ElfList& list, std::int32_t index); // 0 if the index is out of range

#pragma GCC visibility pop
