#pragma once
// Makes thousands of locks cheap. Taking or freeing a single lock costs several system calls; a batch needs about as
// many for all of its locks together.
#include "host/storehost/locks.h"

#include <span>

#pragma GCC visibility push(default)

// Locks that are released while a LockBatch exists are kept until its end, and then freed together. Its scope must
// therefore not wait for the user.
class LockBatch {
public:
    LockBatch();
    ~LockBatch();
    LockBatch(const LockBatch&) = delete;
    LockBatch& operator=(const LockBatch&) = delete;

    // Locks the keys in advance, up to the first that is not available. This only saves time: the caller still calls
    // TakeLock for each key, which reports any refusal. Keys that are not taken are freed at the end of the batch.
    void Reserve(std::span<const LockKey> keys);
};

#pragma GCC visibility pop
