#pragma once
// Keeps an object in step with the company file when a host transaction is rolled back. An object that notes "this is
// stored now" adds the action that reverses the note:
//
//     m_stored = true;
//     m_onRollback.Add([this] { m_stored = false; });
//
// A rollback runs the actions that were added since its transaction began, the latest first. They are dropped when the
// outermost transaction commits, and with their owner. An action changes memory only and does not throw.
#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

#pragma GCC visibility push(default)

class RollbackActions {
public:
    RollbackActions() = default;
    RollbackActions(const RollbackActions&) = delete; // the actions refer to their owner
    RollbackActions& operator=(const RollbackActions&) = delete;

    // Whether a host transaction is open. Without one a write is final, and Add does nothing.
    static bool AreNeeded();
    void Add(std::function<void()> action);
    void Clear() { m_actions.clear(); } // the owner now represents another record

private:
    std::vector<std::shared_ptr<std::function<void()>>> m_actions;
};

#pragma GCC visibility pop

// For CompanyFile: the host transaction at that depth, 1 for the outermost, has been committed or rolled back.
void CommitRollbackActions(std::int32_t depth);
void RunRollbackActions(std::int32_t depth);
