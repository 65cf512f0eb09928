#pragma once
// Host transactions. They nest; the outermost takes the file's write lock and commits when it ends. An abort rolls back
// to the matching begin; nothing is rolled back without an abort. Our own code uses the guards of
// host/storehost/transactionguards.h.

#pragma GCC visibility push(default)

class TransactionManager {
public:
    static bool BeginTransaction(); // fails if no file is open or another user keeps it busy
    static bool EndTransaction();   // fails if no transaction is open or the commit fails
    static void AbortTransaction();

    // A flag that callers turn off temporarily around work without locks.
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
