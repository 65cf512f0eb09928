#pragma once
// Holds the write lock of a list element or a transaction for a scope. If the object already held its lock, it still
// does afterwards.
//
//     const WriteLockGuard lock(employee);
//     if (!lock) return false; // another user has the record

struct LockReturnInfoType;

template <class Record>
class WriteLockGuard {
public:
    // If the lock is refused, `refusal` receives the reason.
    explicit WriteLockGuard(Record& record, LockReturnInfoType* refusal = nullptr)
        : m_record(record), m_heldBefore(record.HoldsWriteLock()), m_acquired(record.AcquireWriteLock(refusal)) {}
    ~WriteLockGuard() {
        if (m_acquired && !m_heldBefore) m_record.ReleaseWriteLock();
    }
    WriteLockGuard(const WriteLockGuard&) = delete;
    WriteLockGuard& operator=(const WriteLockGuard&) = delete;

    explicit operator bool() const { return m_acquired; }

private:
    Record& m_record;
    bool m_heldBefore;
    bool m_acquired;
};
