#include "host/journalengine/change.h"

#include "host/hostbase/clocktime.h"
#include "host/hostbase/locks.h"
#include "host/journalengine/store.h"
#include "host/windows/results.h"

#include <algorithm>

namespace {
TargType* FindLine(TransTag& trans, std::uint32_t number) {
    for (std::int32_t i = 0; i <= trans.GetNumTargets(); ++i) {
        if (trans.GetTarget(i)->GetRecNum() == number) return trans.GetTarget(i);
    }
    return nullptr;
}

// Payroll service marks are set on thousands of transactions at a time. No other data depends on them, so the lines
// need not be read.
bool OnlyMarksDiffer(const TransRecord& before, TransRecord now) {
    now.payrollServiceID = before.payrollServiceID;
    now.onService = before.onService;
    now.onlineState = before.onlineState;
    now.payrollEverSent = before.payrollEverSent;
    return TransTable().Equal(before, now);
}

// A line and its header, with both the changed values and the values as they were read.
class LineChange {
public:
    bool Read(std::uint32_t number, TViewType view) {
        if (!line.Read(number, 0, view)) return false;
        m_head = line.Head();
        m_fields = line.Fields();
        return true;
    }

    bool Store() {
        const bool sameLine = LineTable().Equal(m_fields, line.Fields());
        if (!sameLine || !OnlyMarksDiffer(m_head, line.Head())) return StoreWhole();
        line.Head().modTime = std::max(GetVXSystemTime(), m_head.modTime + 1);
        return TransTable().Update(line.GetMasterRecNum(), m_head, line.Head());
    }

    TargType line{1, 0, 0};

private:
    bool StoreWhole() const {
        TransTag trans;
        if (!TransTag::ReadTrans(line.GetMasterRecNum(), &trans)) return false;
        TargType* stored = FindLine(trans, line.GetRecNum());
        if (!stored) return false;
        stored->Head() = TransTable().Merge(m_head, line.Head(), stored->Head());
        stored->Fields() = LineTable().Merge(m_fields, line.Fields(), stored->Fields());
        return StoreTrans(trans) != 0;
    }

    TransRecord m_head;
    LineRecord m_fields;
};
} // namespace

struct CTargChange::State {
    LockHold lock;
    LineChange change;
};

CTargChange::CTargChange(std::int32_t) {}
CTargChange::~CTargChange() = default;

TargType* CTargChange::StartExclusiveMode(std::uint32_t line, TViewType view) {
    m_state.reset();
    const std::uint32_t trans = TargNumToMasterNum(line, view);
    if (trans == 0) return nullptr;
    auto state = std::make_unique<State>();
    state->lock = TakeTransLock(trans, nullptr);
    if (!state->lock || !state->change.Read(line, view)) return nullptr;
    m_state = std::move(state);
    return &m_state->change.line;
}

bool CTargChange::EndWithoutRippleOnAccnts() {
    const std::unique_ptr<State> state = std::move(m_state);
    return state && state->change.Store();
}

std::int32_t CTargChange::ExecuteChangeUnit(TargLock* held, std::unique_ptr<TargChangeUnit> unit) {
    LineChange change;
    if (!held || !unit || !change.Read(held->line, held->view)) return E_FAIL;
    return unit->Execute(&change.line) && change.Store() ? 0 : E_FAIL;
}
