#pragma once
// One program at a time works with the payroll service for a company file.
#include "host/hostbase/locks.h"

#pragma GCC visibility push(default)

// Locking fails while another process has the lock. Each object releases its own lock, at the latest when destroyed.
class VXPLock {
public:
    // Does not wait. With `warnUser`, tells the user why the lock was not taken.
    bool LockFeature(LockReturnInfoType* info, bool warnUser);
    void UnlockFeature() { m_lock.Release(); }
    bool IsLocked() const { return static_cast<bool>(m_lock); }

private:
    LockHold m_lock;
};

#pragma GCC visibility pop
