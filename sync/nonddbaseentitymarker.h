#pragma once
// A marker does the work of one stage of the sync without direct deposit: it marks records of one kind to be sent, and
// after the send it moves the company to the next state once nothing is left. Markers are created for one run.
#include "sync/nonddstatehelper.h"

#include <utility>
#include <vector>

class NonDDBaseEntityMarker {
public:
    virtual ~NonDDBaseEntityMarker() = default;

    // Both read the stored state anew, and do nothing in a state that is not the marker's.
    bool MarkEntitiesIfApplicable(); // returns whether a send should follow
    void UpdateState();

protected:
    NonDDBaseEntityMarker(std::vector<NonDDState> applicableStates, NonDDState nextState)
        : m_applicableStates(std::move(applicableStates)), m_nextState(nextState) {}

    static bool EmployeesFillABatch(); // so many wait to be sent that no paychecks are added

private:
    virtual bool IsMarkingComplete() { return false; }
    // Runs in the transaction that stores the next state. Returning false rolls that back.
    virtual bool OnMarkingComplete() { return true; }
    virtual bool MarkEntities() = 0;

    bool IsApplicable() const;

    std::vector<NonDDState> m_applicableStates;
    NonDDState m_nextState;
};
