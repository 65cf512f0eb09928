#pragma once
// Host transactions. They nest; the outermost takes the file's write lock and its end stores everything. An abort
// takes back all since its own begin. Nothing is taken back without one. Our own code uses the guards of
// host/storehost/transactionguards.h.

#pragma GCC visibility push(default)

class TransactionManager {
public:
    static bool BeginTransaction(); // false: no file is open, or another user keeps it busy
    static bool EndTransaction();   // false: none was open, or nothing of it could be stored
    static void AbortTransaction();

    // A flag that callers put down and up again around work without locks.
    static bool AssertOnLocks();
    static void DisableLockAssertions();
    static void EnableLockAssertions();
};

// Turns the lock assertions off for a scope, for code that reads and locks records which others may be using.
class WithoutLockAssertions {
public:
    WithoutLockAssertions() { TransactionManager::DisableLockAssertions(); }
    ~WithoutLockAssertions() {
        if (m_wereOn) TransactionManager::EnableLockAssertions();
    }
    WithoutLockAssertions(const WithoutLockAssertions&) = delete;
    WithoutLockAssertions& operator=(const WithoutLockAssertions&) = delete;

private:
    bool m_wereOn = TransactionManager::AssertOnLocks();
};

#pragma GCC visibility pop
