#include "host/journalengine/change.h"

#include "host/hostbase/locks.h"
#include "host/journalengine/faults.h"

struct CTargChange::State {
    LockHold lock;
    TransTag trans;
};

namespace {
TargType* FindLine(TransTag& trans, std::uint32_t number) {
    for (std::int32_t i = 0; i <= trans.GetNumTargets(); ++i) {
        if (trans.GetTarget(i)->GetRecNum() == number) return trans.GetTarget(i);
    }
    return nullptr;
}
} // namespace

CTargChange::CTargChange(std::int32_t) {}
CTargChange::~CTargChange() = default;

TargType* CTargChange::StartExclusiveMode(std::uint32_t line, TViewType view) {
    state_.reset();
    const std::uint32_t trans = TargNumToMasterNum(line, view);
    if (trans == 0) return nullptr;
    auto state = std::make_unique<State>();
    state->lock = TakeTransLock(trans, nullptr);
    if (!state->lock || !TransTag::ReadTrans(trans, &state->trans)) return nullptr;
    TargType* found = FindLine(state->trans, line);
    if (found) state_ = std::move(state);
    return found;
}

bool CTargChange::EndWithoutRippleOnAccnts() {
    const std::unique_ptr<State> state = std::move(state_);
    return state && StoreTrans(state->trans) != 0;
}

std::int32_t CTargChange::ExecuteChangeUnit(TargLock* held, std::unique_ptr<TargChangeUnit> unit) {
    if (!held || !unit) return operationFailed;
    TransTag trans;
    const std::uint32_t number = TargNumToMasterNum(held->line, held->view);
    if (number == 0 || !TransTag::ReadTrans(number, &trans)) return operationFailed;
    TargType* line = FindLine(trans, held->line);
    return line && unit->Execute(line) && StoreTrans(trans) != 0 ? 0 : operationFailed;
}
