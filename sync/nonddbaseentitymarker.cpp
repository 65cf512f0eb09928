#include "sync/nonddbaseentitymarker.h"

#include "host/storehost/failedreads.h"
#include "host/storehost/transactionguards.h"
#include "service/payrollstatus.h"

#include <algorithm>

bool NonDDBaseEntityMarker::EmployeesFillABatch() {
    return std::cmp_greater_equal(
        PayrollStatus::GetEmployeesMarkedToSend(), NonDDStateHelper::GetInstance().GetEmployeeMarkingThreshold());
}

bool NonDDBaseEntityMarker::IsApplicable() const {
    const ReadWatch reads; // a state that cannot be read looks like NOT_STARTED, which would discard the progress
    const NonDDState state = NonDDStateHelper::GetInstance().GetNonDDState();
    return !reads.Failed() && std::ranges::count(m_applicableStates, state) != 0;
}

bool NonDDBaseEntityMarker::MarkEntitiesIfApplicable() { return IsApplicable() && MarkEntities(); }

void NonDDBaseEntityMarker::UpdateState() {
    const ReadWatch reads;
    if (!IsApplicable() || !IsMarkingComplete() || reads.Failed()) return;
    RollbackOnExit transaction; // if it fails, the next send tries again
    if (!transaction || !NonDDStateHelper::GetInstance().SetNonDDState(m_nextState)) return;
    if (OnMarkingComplete() && !reads.Failed()) static_cast<void>(transaction.Commit());
}
