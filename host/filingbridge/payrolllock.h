#pragma once
// One program at a time works with the payroll service for a company file.
#include "host/hostbase/locks.h"

#pragma GCC visibility push(default)

// Refused while another process holds it. Each object frees its own hold, at the latest when it goes.
class VXPLock {
public:
    // Does not wait. `tell` = the user started this and hears that another one is at it.
    bool LockFeature(LockReturnInfoType* info, bool tell);
    void UnlockFeature() { m_hold.Release(); }
    bool IsLocked() const { return static_cast<bool>(m_hold); }

private:
    LockHold m_hold;
};

#pragma GCC visibility pop
