#pragma once
// Resets process-wide state between two tests. A module that has such state registers its reset with a static object
// at the end of its source file:
//
//     const StateReset stateReset([] { cache.clear(); });
//
// The test programs run all resets after every test; the application never runs them. No reset is needed for state
// that a scope guard restores, for counts of open resources, or for registries that only grow (record tables, lists).
#include <functional>
#include <memory>
#include <optional>

#pragma GCC visibility push(default)

class StateReset {
public:
    // The stages run in this order. Within a stage the order is not defined.
    enum Stage {
        DestroyObjects, // for objects whose destructors call other modules, and so may change their state
        ResetValues,
    };

    explicit StateReset(std::function<void()> reset, Stage stage = ResetValues);
    ~StateReset();
    StateReset(const StateReset&) = delete;
    StateReset& operator=(const StateReset&) = delete;

    // For state that static objects fill while the libraries load, and that a test may overwrite: the reset restores
    // the value that it had before the first test.
    template <class T>
    static StateReset ToLoadTimeValue(T& state) {
        const auto saved = std::make_shared<std::optional<T>>();
        return StateReset([&state, saved] { state = saved->value(); }, [&state, saved] { *saved = state; });
    }

    static void SaveLoadTimeValues(); // once, after the libraries have loaded and before the first RunAll
    static void RunAll();

private:
    StateReset(std::function<void()> reset, std::function<void()> save);

    std::function<void()> m_reset;
    std::function<void()> m_save;
    Stage m_stage;
};

#pragma GCC visibility pop
