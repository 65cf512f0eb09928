#pragma once
// Scope guards for transactions on the open company file. Each is named after what it does when its scope is left
// without a call of Commit, by an early return or an exception.
//
//     RollbackOnExit transaction;
//     if (!transaction) return false; // no file is open, or another user keeps it busy
//     return WriteOne() && WriteAnother() && transaction.Commit();
#include "host/storehost/companyfile.h"

#include <utility>

#pragma GCC visibility push(default)

// Whether a host transaction is open, which could still be rolled back.
inline bool IsInTransaction() { return CompanyFile::Active() && CompanyFile::Active()->Depth() > 0; }

// For writes that belong together: all are stored or none. It can be nested in another transaction, and then rolls
// back only its own writes.
class RollbackOnExit {
public:
    RollbackOnExit() : m_open(CompanyFile::Active() && CompanyFile::Active()->Begin()) {}
    ~RollbackOnExit() { Rollback(); }
    RollbackOnExit(const RollbackOnExit&) = delete;
    RollbackOnExit& operator=(const RollbackOnExit&) = delete;

    explicit operator bool() const { return m_open; }
    // Returns false if nothing was stored.
    [[nodiscard]] bool Commit() {
        return std::exchange(m_open, false) && CompanyFile::Active() && CompanyFile::Active()->End();
    }
    void Rollback() {
        if (std::exchange(m_open, false) && CompanyFile::Active()) CompanyFile::Active()->Abort();
    }

private:
    bool m_open;
};

// For a batch of independent changes: the file is written once, and the changes made before a failure are kept. Inside
// another transaction it joins that one, because a nested transaction gets slower with every change that it holds.
class CommitOnExit {
public:
    CommitOnExit()
        : m_joined(IsInTransaction()), m_open(!m_joined && CompanyFile::Active() && CompanyFile::Active()->Begin()) {}
    ~CommitOnExit() { static_cast<void>(Commit()); }
    CommitOnExit(const CommitOnExit&) = delete;
    CommitOnExit& operator=(const CommitOnExit&) = delete;

    explicit operator bool() const { return m_joined || m_open; }
    // Returns false if nothing was stored.
    [[nodiscard]] bool Commit() {
        return m_joined || (std::exchange(m_open, false) && CompanyFile::Active() && CompanyFile::Active()->End());
    }

private:
    bool m_joined;
    bool m_open;
};

#pragma GCC visibility pop
