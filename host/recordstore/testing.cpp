#include "host/recordstore/testing.h"

#include "host/recordstore/element.h"
#include "host/small/statereset.h"

#include <map>
#include <optional>
#include <set>
#include <utility>

namespace {
struct Watch {
    std::set<std::pair<std::int32_t, std::int32_t>> refusedActions;
    std::function<std::int32_t(const CAbstractEdListElement&)> fault;
    std::optional<std::map<std::pair<std::int32_t, std::int32_t>, std::int32_t>> writes;
};

Watch& Watching() {
    static Watch watch;
    return watch;
}
} // namespace

void ListTests::SetFault(std::function<std::int32_t(const CAbstractEdListElement&)> fault) {
    Watching().fault = std::move(fault);
}

void ListTests::RefusePermission(std::int32_t listType, std::int32_t action) {
    Watching().refusedActions.insert({listType, action});
}

bool ListTests::IsPermitted(std::int32_t listType, std::int32_t action) {
    return !Watching().refusedActions.contains({listType, action});
}

void ListTests::CountWrites() { Watching().writes.emplace(); }

std::int32_t ListTests::Writes(std::int32_t listType, std::int32_t record) {
    const auto& writes = Watching().writes;
    if (!writes) return 0;
    const auto found = writes->find({listType, record});
    return found == writes->end() ? 0 : found->second;
}

void ListTests::Reset() { Watching() = {}; }

std::int32_t ListTests::Fault(const CAbstractEdListElement& element) {
    return Watching().fault ? Watching().fault(element) : 0;
}

void ListTests::Written(const CAbstractEdListElement& element) {
    if (Watching().writes) ++(*Watching().writes)[{element.GetListType(), element.GetRecNum()}];
}

const StateReset stateReset(ListTests::Reset);
