#pragma once
// Calls an action for each transaction line that matches the criteria of a derived class.
#include "host/journalengine/lists.h"

#include <cstdint>

class CFilteredTargIteratorBase {
public:
    virtual ~CFilteredTargIteratorBase() = default;

    // Returns true if every line was read and every action succeeded. A failure does not end the iteration.
    bool Iterate();
    bool ReadEveryLine() const { return m_readEveryLine; } // in the last iteration

protected:
    virtual bool Action(TargType* line) = 0;
    virtual void SetCriteria(TCritType& criteria) = 0;

private:
    static void OnLine(TxList* list, std::int32_t message);

    bool m_actionFailed = false;
    bool m_readEveryLine = false;
};
