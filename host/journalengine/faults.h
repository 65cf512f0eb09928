#pragma once
// For tests: makes transaction operations fail that the company file's own refusals don't cover, and counts open
// buffers.
#include "host/windows/results.h"

#include <cstdint>
#include <string>
#include <string_view>

#pragma GCC visibility push(default)

// Makes the next call of that operation fail with that result or return null. Operations: "NewTrans", "AllocTEdit",
// "GetTCrit", "CreateTxList", "PreValidateTrans", "TEditGetInternalLocks", "FinishTransForLiabAdjust", "NewPayLine",
// "AddLine", "CreateSubcategory", or the name of a setter.
void RefuseNext(const std::string& operation, std::int32_t result = E_FAIL);
void ClearRefusedNext();
// Called by the operations: consumes a pending refusal and returns its result, or returns 0 if there is none.
std::int32_t TakeRefusal(std::string_view operation);

// Returns the number of buffers, criteria, lists and transaction objects that were created and not yet freed.
std::int32_t OpenBuffers();
void CountBuffer(std::int32_t change);

#pragma GCC visibility pop
