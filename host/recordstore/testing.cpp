#include "host/recordstore/testing.h"

#include "host/recordstore/element.h"
#include "host/small/statereset.h"

#include <map>
#include <optional>
#include <set>
#include <utility>

namespace {
struct TestState {
    std::set<std::pair<std::int32_t, std::int32_t>> refusedActions;
    std::function<std::int32_t(const CAbstractEdListElement&)> fault;
    std::optional<std::map<std::pair<std::int32_t, std::int32_t>, std::int32_t>> writes;
};

TestState& State() {
    static TestState state;
    return state;
}
} // namespace

void ListTests::SetFault(std::function<std::int32_t(const CAbstractEdListElement&)> fault) {
    State().fault = std::move(fault);
}

void ListTests::RefusePermission(std::int32_t listType, std::int32_t action) {
    State().refusedActions.insert({listType, action});
}

bool ListTests::IsPermitted(std::int32_t listType, std::int32_t action) {
    return !State().refusedActions.contains({listType, action});
}

void ListTests::CountWrites() { State().writes.emplace(); }

std::int32_t ListTests::Writes(std::int32_t listType, std::int32_t record) {
    const auto& writes = State().writes;
    if (!writes) return 0;
    const auto found = writes->find({listType, record});
    return found == writes->end() ? 0 : found->second;
}

void ListTests::Reset() { State() = {}; }

std::int32_t ListTests::Fault(const CAbstractEdListElement& element) {
    return State().fault ? State().fault(element) : 0;
}

void ListTests::Written(const CAbstractEdListElement& element) {
    if (State().writes) ++(*State().writes)[{element.GetListType(), element.GetRecNum()}];
}

const StateReset stateReset(ListTests::Reset);
