#include "host/storehost/refuse.h"

#include "host/small/statereset.h"
#include "host/storehost/storefailures.h"

#include <vector>

namespace {
struct Refusal {
    StoreOperation operation;
    StoreTarget target;
    std::int32_t times;
    std::int32_t status;
    std::int32_t skip;
};

std::vector<Refusal>& Refusals() {
    static std::vector<Refusal> refusals;
    return refusals;
}

bool Matches(const StoreTarget& wanted, const StoreTarget& target) {
    return (wanted.table.empty() || wanted.table == target.table) &&
           (wanted.record == 0 || wanted.record == target.record) &&
           (wanted.lock == LockKind{} || wanted.lock == target.lock) &&
           (wanted.group == 0 || wanted.group == target.group);
}

// A FailureWatch must see these like real failures. A refused read is reported by its caller, and a lock that another
// user holds is no failure of the file.
bool CountsAsFailure(StoreOperation operation) {
    return operation == StoreOperation::Write || operation == StoreOperation::Begin || operation == StoreOperation::End;
}
} // namespace

void Refuse(StoreOperation operation, const StoreTarget& target, std::int32_t times, std::int32_t status,
            std::int32_t skip) {
    if (times != 0) Refusals().push_back({operation, target, times, status, skip});
}

void ClearRefusals() { Refusals().clear(); }

std::int32_t IsRefused(StoreOperation operation, const StoreTarget& target) {
    auto& refusals = Refusals();
    for (auto refusal = refusals.begin(); refusal != refusals.end(); ++refusal) {
        if (refusal->operation != operation || !Matches(refusal->target, target)) continue;
        if (refusal->skip > 0) {
            --refusal->skip;
            continue;
        }
        const std::int32_t status = refusal->status;
        if (refusal->times > 0 && --refusal->times == 0) refusals.erase(refusal);
        if (CountsAsFailure(operation)) CountStoreFailure();
        return status;
    }
    return 0;
}

bool HasRefusals() { return !Refusals().empty(); }

const StateReset stateReset(ClearRefusals);
