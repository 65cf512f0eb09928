#include "host/small/statereset.h"

#include <utility>
#include <vector>

namespace {

// Created on first use and never destroyed, because static objects come and go in any order.
std::vector<const StateReset*>& Registered() {
    static auto& resets = *new std::vector<const StateReset*>;
    return resets;
}

} // namespace

StateReset::StateReset(std::function<void()> reset, Stage stage) : m_reset(std::move(reset)), m_stage(stage) {
    Registered().push_back(this);
}

StateReset::StateReset(std::function<void()> reset, std::function<void()> save) : StateReset(std::move(reset)) {
    m_save = std::move(save);
}

StateReset::~StateReset() { std::erase(Registered(), this); }

void StateReset::SaveLoadTimeValues() {
    for (const StateReset* reset : Registered()) {
        if (reset->m_save) reset->m_save();
    }
}

void StateReset::RunAll() {
    for (const Stage stage : {DestroyObjects, ResetValues}) {
        for (const StateReset* reset : Registered()) {
            if (reset->m_stage == stage) reset->m_reset();
        }
    }
}
