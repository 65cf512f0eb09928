#include "host/storehost/rollback.h"

#include "host/storehost/companyfile.h"
#include "host/storehost/database.h"

#include <utility>

namespace {
struct Pending {
    std::int32_t depth; // of the host transaction whose rollback runs the action; ascends along the list
    std::weak_ptr<std::function<void()>> action;
};

std::vector<Pending>& PendingActions() {
    static auto& actions = *new std::vector<Pending>; // outlives every static object that closes the file
    return actions;
}

// Removes the actions of that depth and deeper, and passes each one whose owner still exists to `use`.
template <class Use>
void TakeActions(std::int32_t depth, Use use) {
    std::vector<Pending>& pending = PendingActions();
    while (!pending.empty() && pending.back().depth >= depth) {
        const auto action = pending.back().action.lock();
        pending.pop_back();
        if (action) use(std::exchange(*action, nullptr));
    }
}
} // namespace

bool RollbackActions::AreNeeded() { return ActiveDatabase() && ActiveDatabase()->depth > 0; }

void RollbackActions::Add(std::function<void()> action) {
    if (!AreNeeded()) return;
    while (!m_actions.empty() && !*m_actions.back()) m_actions.pop_back(); // of transactions that have ended
    m_actions.push_back(std::make_shared<std::function<void()>>(std::move(action)));
    PendingActions().push_back({ActiveDatabase()->depth, m_actions.back()});
}

void CommitRollbackActions(std::int32_t depth) {
    if (depth == 1) return TakeActions(depth, [](const auto&) {});
    std::vector<Pending>& pending = PendingActions();
    for (auto entry = pending.rbegin(); entry != pending.rend() && entry->depth == depth; ++entry) --entry->depth;
}

void RunRollbackActions(std::int32_t depth) {
    TakeActions(depth, [](const auto& action) { action(); });
}
