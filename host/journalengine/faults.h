#pragma once
// For tests: operations on transactions that the company file's own refusals don't reach, and what is still open.
#include "host/windows/results.h"

#include <cstdint>
#include <string>
#include <string_view>

#pragma GCC visibility push(default)

// The next call of that operation fails with that result, or makes nothing: "NewTrans", "AllocTEdit", "GetTCrit",
// "PreValidateTrans", "TEditGetInternalLocks", "FinishTransForLiabAdjust", "NewPayLine", "AddLine", or a setter.
void RefuseNext(const std::string& operation, std::int32_t result = E_FAIL);
void ClearRefusedNext();
// For the owners of operations: 0 = go on, else the result. Counts as used.
std::int32_t TakeRefusal(std::string_view operation);

// Buffers, criteria, lists and transaction objects that were made and not yet freed.
std::int32_t OpenBuffers();
void CountBuffer(std::int32_t change);

#pragma GCC visibility pop
