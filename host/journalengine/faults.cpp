#include "host/journalengine/faults.h"

#include "host/small/statereset.h"

#include <utility>
#include <vector>

namespace {
std::vector<std::pair<std::string, std::int32_t>>& Refusals() {
    static std::vector<std::pair<std::string, std::int32_t>> refusals;
    return refusals;
}

std::int32_t openBuffers = 0;
} // namespace

void RefuseNext(const std::string& operation, std::int32_t result) { Refusals().emplace_back(operation, result); }

void ClearRefusedNext() { Refusals().clear(); }

std::int32_t TakeRefusal(std::string_view operation) {
    auto& refusals = Refusals();
    for (auto refusal = refusals.begin(); refusal != refusals.end(); ++refusal) {
        if (refusal->first != operation) continue;
        const std::int32_t result = refusal->second;
        refusals.erase(refusal);
        return result;
    }
    return 0;
}

std::int32_t OpenBuffers() { return openBuffers; }

void CountBuffer(std::int32_t change) { openBuffers += change; }

const StateReset stateReset(ClearRefusedNext);
