#pragma once
// The host's lock classes for raw records, list elements, transactions and single-user features. Each of these has one
// lock, whichever object acquires it. The rules are in host/storehost/locks.h.
#include "host/corekit/tstring.h"
#include "host/storehost/locks.h"

#include <cstdint>
#include <memory>
#include <unordered_map>
#include <vector>

#pragma GCC visibility push(default)

// A handle of a list of records.
struct EdListTag {
    std::int32_t type = 0;
};

// Why a lock was refused. Callers set it to this state before each use and copy it into their messages.
struct LockReturnInfoType {
    std::int32_t lockStatus = 0; // RECORD_IN_USE if another user holds the lock
    std::int32_t holder = -1;    // process ID
    const void* unused = nullptr;
};
static_assert(sizeof(LockReturnInfoType) == 16);
inline constexpr std::int32_t RECORD_IN_USE = lockHeldElsewhere;

Util::TString WhoHasTheLock(const LockReturnInfoType& info); // the holder's user name

// If the lock is refused, returns an empty LockHold and stores the reason in `info`, which may be null.
LockHold TakeLock(const LockKey& key, LockReturnInfoType* info);
inline LockHold TakeTransLock(std::uint32_t transaction, LockReturnInfoType* info) {
    return TakeLock({LockKind::Transaction, 0, transaction}, info);
}
inline LockHold TakeElementLock(std::int32_t listType, std::uint32_t record, LockReturnInfoType* info) {
    return TakeLock({LockKind::ListElement, static_cast<std::uint16_t>(listType), record}, info);
}

// The lock on one record. A copy holds no lock; an assignment releases the target's lock and copies none.
class CLockBase {
public:
    CLockBase() = default;
    CLockBase(const CLockBase&) {}
    CLockBase& operator=(const CLockBase& other) {
        if (this != &other) Unlock();
        return *this;
    }
    void Unlock() { m_hold.Release(); }
    bool IsHeld() const { return static_cast<bool>(m_hold); }

protected:
    LockHold m_hold;
};

class CRecordLock : public CLockBase {
public:
    bool AcquireLock(LockReturnInfoType* info, std::int32_t file, std::int32_t table, std::int32_t record,
                     std::int32_t type);
};

// The retry count and retry delay for internal locks.
struct CInternalLock {
    static std::int32_t GetInternalLockRetryCount();
    static std::int32_t GetInternalLockDelayMs();
};

namespace SingleUserFeature {
enum : std::int32_t { PayrollCheckup = 52, SignUp = 56, WorkersCompWizard = 60 };
}

// Locks a SingleUserFeature, which only one user at a time may run.
class ASingleUserOnlyFeature {
public:
    bool AcquireLock(std::int32_t feature);

private:
    LockHold m_hold;
};

// An operation collects its locks in the lists below and frees each list at once. If a lock is refused, Add returns
// null and leaves the list unchanged; adding an item again returns the existing lock.

struct EdListItemLock {
    std::int32_t listType = 0;
    std::uint32_t record = 0;
    LockHold hold;
};
struct TransLock {
    std::uint32_t transaction = 0;
    LockHold hold;
};
struct TargLock { // a line's lock is that of its transaction
    std::uint32_t line = 0;
    std::int32_t view = 0;
    std::uint32_t transaction = 0;
    LockHold hold;
};

template <class Lock, class Self>
class LockList {
public:
    static Self* AcquireLock(LockReturnInfoType*) { return new Self; }
    void Release() { delete static_cast<Self*>(this); } // frees every lock and the list
    std::size_t Count() const { return m_locks.size(); }

protected:
    // Each locked item has a key that is unique within its list.
    Lock* Find(std::uint64_t key) const {
        const auto found = m_numbers.find(key);
        return found == m_numbers.end() ? nullptr : found->second;
    }
    Lock* Keep(std::uint64_t key, Lock lock) {
        if (!lock.hold) return nullptr;
        return m_numbers[key] = m_locks.emplace_back(std::make_unique<Lock>(std::move(lock))).get();
    }

private:
    std::vector<std::unique_ptr<Lock>> m_locks; // freed in the order in which they were taken
    std::unordered_map<std::uint64_t, Lock*> m_numbers;
};

template <class Self>
class ListElementLocks : public LockList<EdListItemLock, Self> {
public:
    EdListItemLock* Add(LockReturnInfoType* info, const EdListTag* list, std::uint32_t record) {
        if (!list) return nullptr;
        if (EdListItemLock* lock = Get(list->type, record)) return lock;
        return this->Keep(Number(list->type, record), {list->type, record, TakeElementLock(list->type, record, info)});
    }
    template <class Element>
    EdListItemLock* GetLockForItem(const Element& element) const {
        return Get(element.GetListType(), static_cast<std::uint32_t>(element.GetRecNum()));
    }

private:
    static std::uint64_t Number(std::int32_t type, std::uint32_t record) {
        return std::uint64_t{static_cast<std::uint32_t>(type)} << 32 | record;
    }
    EdListItemLock* Get(std::int32_t type, std::uint32_t record) const { return this->Find(Number(type, record)); }
};
class EdListWriteLockList : public ListElementLocks<EdListWriteLockList> {};
class EdListInternalLockList : public ListElementLocks<EdListInternalLockList> {};

class TransLockList : public LockList<TransLock, TransLockList> {
public:
    TransLock* Add(LockReturnInfoType* info, std::uint32_t transaction, std::int32_t unused = 0);
    TransLock* GetLockForTrans(std::uint32_t transaction) const;
};

class TargLockList : public LockList<TargLock, TargLockList> {
public:
    TargLock* Add(LockReturnInfoType* info, std::uint32_t line, std::int32_t unused, std::int32_t view,
                  std::uint32_t transaction);
    TargLock* GetLockForTarg(std::uint32_t line) const;
};

#pragma GCC visibility pop
