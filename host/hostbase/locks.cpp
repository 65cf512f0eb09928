/*
 * Takes locks on raw records, features, transactions and the lines of a transaction. Each request
 * builds a LockKey and goes through the TakeLock overload with `info`, which turns a refusal into
 * an empty LockHold. The single-lock classes store a granted hold in a member. The lists look for
 * an existing entry first, and Keep drops a refused one.
 */
#include "host/hostbase/locks.h"

namespace {
constexpr std::int32_t retryCount = 3;
constexpr std::int32_t retryDelayMs = 500;
} // namespace

Util::TString WhoHasTheLock(const LockReturnInfoType& info) { return LockHolderName(info.holder); }

LockHold TakeLock(const LockKey& key, LockReturnInfoType* info) {
    LockResult result = TakeLock(key);
    // Written only on a refusal, so after a success `info` still holds what the caller put there.
    if (!result.hold && info) *info = {result.status, result.holder, nullptr};
    return std::move(result.hold);
}

bool CRecordLock::AcquireLock(LockReturnInfoType* info, std::int32_t file, std::int32_t table, std::int32_t record,
                              std::int32_t) {
    // File and table share one 16-bit number. Two tables stay distinct only while `table` is below
    // tablesPerFile and the sum fits in 16 bits.
    LockHold hold = TakeLock({LockKind::Record, static_cast<std::uint16_t>(file * tablesPerFile + table),
                              static_cast<std::uint32_t>(record)},
                             info);
    if (!hold) return false;
    // Reached only with a granted lock, so a refused request leaves the current hold as it was.
    m_hold = std::move(hold);
    return true;
}

std::int32_t CInternalLock::GetInternalLockRetryCount() { return retryCount; }
std::int32_t CInternalLock::GetInternalLockDelayMs() { return retryDelayMs; }

bool ASingleUserOnlyFeature::AcquireLock(std::int32_t feature) {
    LockHold hold = TakeLock({LockKind::Feature, 0, static_cast<std::uint32_t>(feature)}, nullptr);
    if (!hold) return false;
    m_hold = std::move(hold);
    return true;
}

TransLock* TransLockList::Add(LockReturnInfoType* info, std::uint32_t transaction, std::int32_t) {
    if (TransLock* lock = GetLockForTrans(transaction)) return lock;
    return Keep(transaction, {transaction, TakeTransLock(transaction, info)});
}

TransLock* TransLockList::GetLockForTrans(std::uint32_t transaction) const { return Find(transaction); }

TargLock* TargLockList::Add(LockReturnInfoType* info, std::uint32_t line, std::int32_t, std::int32_t view,
                            std::uint32_t transaction) {
    // The entry is keyed by line, although the lock is the transaction's. A line already listed
    // keeps its old view and transaction.
    if (TargLock* lock = GetLockForTarg(line)) return lock;
    return Keep(line, {line, view, transaction, TakeTransLock(transaction, info)});
}

TargLock* TargLockList::GetLockForTarg(std::uint32_t line) const { return Find(line); }
