#pragma once
// The host's lock lists as scope guards: a list holds its locks until its holder is destroyed or reset.
#include "host/hostbase/locks.h"
#include "host/journalengine/views.h"
#include "host/storehost/lockbatch.h"

#include <cstdint>
#include <memory>

struct ReleaseLocks {
    void operator()(auto* locks) const {
        const LockBatch together;
        locks->Release();
    }
};

template <class List>
using LockListHolder = std::unique_ptr<List, ReleaseLocks>;

template <class List>
LockListHolder<List> NewLockList() {
    LockReturnInfoType info;
    return LockListHolder<List>(List::AcquireLock(&info));
}

// Adds the lock of a transaction's line to the list. Returns null if another user holds it.
inline TargLock* LockLine(TargLockList& locks, std::uint32_t line, TViewType view, std::uint32_t transaction) {
    constexpr std::int32_t ignoredByHost = -2;
    LockReturnInfoType info;
    return locks.Add(&info, line, ignoredByHost, view, transaction);
}
