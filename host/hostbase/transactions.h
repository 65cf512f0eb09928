#pragma once
// Host transactions. They nest; the outermost takes the file's write lock and its end stores everything. An abort
// takes back all since its own begin. Nothing is taken back without one.
#include <cstdint>
#include <utility>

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

// A host transaction for a scope. What was written stays however the scope is left, unless Abort takes it back.
class HostTransaction {
public:
    HostTransaction() : m_open(TransactionManager::BeginTransaction()) {}
    ~HostTransaction() { End(); }
    HostTransaction(const HostTransaction&) = delete;
    HostTransaction& operator=(const HostTransaction&) = delete;

    explicit operator bool() const { return m_open; }
    bool End() { return std::exchange(m_open, false) && TransactionManager::EndTransaction(); } // false = not stored
    void Abort() {
        if (std::exchange(m_open, false)) TransactionManager::AbortTransaction();
    }

private:
    bool m_open;
};

#pragma GCC visibility pop
