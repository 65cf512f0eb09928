#include "host/storehost/locks.h"

#include "host/storehost/lockbatch.h"
#include "tests/storehost/folder.h"
#include "tests/storehost/otheruser.h"

#include <fcntl.h>
#include <sys/resource.h>
#include <unistd.h>

#include <csignal>
#include <limits>

namespace {
using Locks = OnDisk;

// How many separate ranges other processes have locked between two bytes of a file.
int KernelLocks(int file, off_t first, off_t last) {
    struct flock lock {
        .l_type = F_WRLCK, .l_whence = SEEK_SET, .l_start = first, .l_len = last - first + 1
    };
    if (first > last || fcntl(file, F_GETLK, &lock) != 0 || lock.l_type == F_UNLCK) return 0;
    return 1 + KernelLocks(file, first, lock.l_start - 1) + KernelLocks(file, lock.l_start + lock.l_len, last);
}

TEST_F(Locks, AreRefusedWithTheHoldersNameUntilItsProcessDies) {
    CompanyFile::Create(path, "Anna");
    OtherUser other;
    ASSERT_EQ(other.Request("open Bertrand " + path), "yes");
    ASSERT_EQ(other.Request("lock 2 18 7"), "yes");

    const LockResult refused = TakeLock({LockKind::ListElement, 18, 7});
    EXPECT_FALSE(refused.hold);
    EXPECT_EQ(refused.status, lockHeldElsewhere);
    EXPECT_EQ(refused.holder, other.Process());
    EXPECT_EQ(refused.holderName, "Bertrand");

    const LockResult ours = TakeLock({LockKind::Payroll, 0, 0});
    EXPECT_TRUE(ours.hold);
    EXPECT_EQ(other.Request("lock 6 0 0"), "no 3 Anna");

    other.Kill();
    EXPECT_TRUE(TakeLock({LockKind::ListElement, 18, 7}).hold);
    EXPECT_EQ(LockHolderName(refused.holder), "Bertrand"); // a message that is shown late still names the holder
}

// Tests neighbouring keys, and numbers at the ends of their ranges.
TEST_F(Locks, WithDifferentKeysNeverConflict) {
    CompanyFile::Create(path);
    OtherUser other;
    other.Request("open Bert " + path);
    for (const char* key :
         {"1 4144 1000", "2 2 4294967295", "2 3 0", "2 65535 4294967295", "3 0 0", "4 0 1", "5 0 52"}) {
        ASSERT_EQ(other.Request(std::string("lock ") + key), "yes");
    }
    for (const LockKey& key : std::vector<LockKey>{
             {LockKind::Record, 4144, 1001},
             {LockKind::Record, 4145, 1000},
             {LockKind::ListElement, 2, 0},
             {LockKind::ListElement, 2, 4294967294},
             {LockKind::ListElement, 3, 1},
             {LockKind::List, 2, 4294967295},
             {LockKind::List, 3, 0},
             {LockKind::Transaction, 0, 52},
             {LockKind::Feature, 0, 1}}) {
        EXPECT_TRUE(TakeLock(key).hold) << static_cast<int>(key.kind) << ' ' << key.group << ' ' << key.record;
    }
}

// The kernel walks its whole list of a file's locks at each call, so that list must stay short.
TEST_F(Locks, OnManyKeysUseOnlyTwoKernelLocks) {
    CompanyFile::Create(path);
    CompanyFile::Close();
    OtherUser first, second;
    first.Request("open Anna " + path);
    ASSERT_EQ(first.Request("lockmany 0 6000"), "6000"); // more than fit in the table's first level
    const int file = open((path + ".lock").c_str(), O_RDWR);
    EXPECT_EQ(KernelLocks(file, 0, std::numeric_limits<off_t>::max() - 1), 2); // seat and ticket
    close(file);

    second.Request("open Bert " + path);
    EXPECT_EQ(second.Request("lockmany 0 6000"), "0");
    EXPECT_EQ(second.Request("lockmany 1 6000"), "6000");
    first.Request("free");
    EXPECT_EQ(first.Request("lockmany 1 6000"), "0"); // found after the entries that are free now
    EXPECT_EQ(second.Request("lockmany 0 6000"), "6000");
}

// Reserves the keys of "lockmany 0", and takes the first `taken` of them as far as they are available.
std::vector<LockHold> TakeInBatch(std::uint32_t reserved, std::uint32_t taken) {
    std::vector<LockKey> keys;
    for (std::uint32_t i = 0; i < reserved; ++i) keys.push_back({LockKind::Transaction, 0, 2 * i});
    LockBatch batch;
    batch.Reserve(keys);
    std::vector<LockHold> holds;
    for (std::uint32_t i = 0; i < taken; ++i) {
        if (LockHold hold = TakeLock(keys[i]).hold) holds.push_back(std::move(hold));
    }
    return holds;
}

void FreeInBatch(std::vector<LockHold>& holds) {
    const LockBatch batch;
    holds.clear();
}

TEST_F(Locks, InABatchBehaveLikeSingleOnes) {
    CompanyFile::Create(path, "Anna");
    OtherUser other;
    other.Request("open Bert " + path);
    ASSERT_EQ(other.Request("lockmany 1 500"), "500");
    ASSERT_EQ(other.Request("lock 4 0 11000"), "yes");
    std::vector<LockHold> holds = TakeInBatch(6000, 6000);
    EXPECT_EQ(holds.size(), 5999u);
    EXPECT_EQ(other.Request("lockmany 0 6000"), "1");
    FreeInBatch(holds);
    for (std::uint32_t i = 0; i < 500; ++i) ASSERT_FALSE(TakeLock({LockKind::Transaction, 0, 2 * i + 1}).hold);

    holds = TakeInBatch(6000, 100);
    EXPECT_EQ(other.Request("lockmany 0 6000"), "5900");
}

TEST_F(Locks, InABatchWorkOnAFullDisk) {
    CompanyFile::Create(path, "Anna");
    OtherUser other;
    other.Request("open Bert " + path);
    rlimit usual{};
    getrlimit(RLIMIT_FSIZE, &usual);
    const rlimit halfTheFirstLevel{96 * 1024, usual.rlim_max};
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &halfTheFirstLevel);
    std::vector<LockHold> holds = TakeInBatch(300, 300);
    setrlimit(RLIMIT_FSIZE, &usual);
    std::signal(SIGXFSZ, handler);
    EXPECT_EQ(other.Request("lockmany 0 300"), "0");
    FreeInBatch(holds);

    ASSERT_EQ(other.Request("limit 0"), "yes");
    EXPECT_EQ(other.Request("lockmany 0 300"), "300");
    EXPECT_TRUE(TakeInBatch(300, 300).empty());
}

// The second process takes the seat of the killed one, which may have been in the middle of changing the table.
TEST_F(Locks, OfAKilledProcessAreFreedAndOthersAreKept) {
    CompanyFile::Create(path, "Anna");
    const LockHold ours = TakeLock({LockKind::Payroll, 0, 0}).hold;
    for (int round = 0; round < 3; ++round) {
        OtherUser killed, next;
        killed.Request("open Bert " + path);
        ASSERT_EQ(killed.Request("lock 5 0 52"), "yes");
        ASSERT_EQ(killed.Request("churn"), "yes");
        EXPECT_EQ(TakeLock({LockKind::Feature, 0, 52}).holderName, "Bert");
        killed.Kill();
        next.Request("open Carl " + path);
        EXPECT_TRUE(TakeLock({LockKind::Feature, 0, 52}).hold);
        EXPECT_EQ(next.Request("lockmany 1 500"), "500");
        EXPECT_EQ(next.Request("lock 6 0 0"), "no 3 Anna");
        EXPECT_EQ(TakeLock({LockKind::Transaction, 0, 1}).holderName, "Carl");
    }
}

TEST_F(Locks, WorkOnAFullDisk) {
    CompanyFile::Create(path, "Anna");
    const LockHold ours = TakeLock({LockKind::Payroll, 0, 0}).hold;
    OtherUser other;
    other.Request("open Bert " + path);
    ASSERT_EQ(other.Request("limit 0"), "yes");
    EXPECT_EQ(other.Request("lock 6 0 0"), "no 3 Anna");
    EXPECT_EQ(other.Request("lock 4 0 5"), "yes");
    EXPECT_EQ(TakeLock({LockKind::Transaction, 0, 5}).holderName, "Bert");
    other.Request("free");
    EXPECT_TRUE(TakeLock({LockKind::Transaction, 0, 5}).hold);
}

TEST_F(Locks, DoNotWaitForAWriter) {
    CompanyFile::Create(path);
    OtherUser other;
    other.Request("open Bert " + path);
    ASSERT_EQ(other.Request("begin"), "yes");
    EXPECT_TRUE(TakeLock({LockKind::Transaction, 0, 5}).hold);
}

TEST_F(Locks, CountWithinOneProcess) {
    CompanyFile::Create(path);
    OtherUser other;
    other.Request("open Bert " + path);
    const LockKey key{LockKind::Transaction, 0, 5};
    LockHold first = TakeLock(key).hold;
    LockHold second = TakeLock(key).hold;
    EXPECT_EQ(HeldLocks(), (std::vector{key, key}));
    first.Release();
    first.Release();
    EXPECT_EQ(other.Request("lock 4 0 5"), "no 3 Admin");
    second = LockHold();
    EXPECT_TRUE(HeldLocks().empty());
    EXPECT_EQ(other.Request("lock 4 0 5"), "yes");
}

TEST_F(Locks, ReleasedInATransactionAreKeptUntilTheCommit) {
    CompanyFile& file = CompanyFile::Create(path);
    OtherUser other;
    other.Request("open Bert " + path);
    file.Begin();
    file.Begin();
    TakeLock({LockKind::Transaction, 0, 5}).hold.Release();
    file.End();
    EXPECT_EQ(other.Request("lock 4 0 5"), "no 3 Admin");
    LockHold again = TakeLock({LockKind::Transaction, 0, 5}).hold;
    file.End();
    EXPECT_EQ(other.Request("lock 4 0 5"), "no 3 Admin");
    again.Release();
    EXPECT_EQ(other.Request("lock 4 0 5"), "yes");
}

// The next holder of a lock reads what the last holder wrote.
TEST_F(Locks, PreventLostUpdates) {
    CompanyFile::Create(path);
    Samples().Insert({});
    OtherUser first, second;
    for (OtherUser* other : {&first, &second}) {
        other->Request("open Bert " + path);
        other->Send("countup 60");
    }
    CountTogether(60);
    EXPECT_EQ(first.Request("count"), "yes");
    EXPECT_EQ(second.Request("count"), "yes");
    SampleRecord record;
    Samples().Load(1, record);
    EXPECT_EQ(record.big, 180);
}

TEST_F(Locks, OfAClosedFileReleaseNothingAfterReopening) {
    CompanyFile::Create(path);
    LockHold old = TakeLock({LockKind::Feature, 0, 52}).hold;
    CompanyFile::Close();
    EXPECT_FALSE(TakeLock({LockKind::Feature, 0, 52}).hold);
    EXPECT_EQ(TakeLock({LockKind::Feature, 0, 52}).status, 0);

    CompanyFile::Open(path);
    const LockHold held = TakeLock({LockKind::Feature, 0, 52}).hold;
    old.Release();
    OtherUser other;
    other.Request("open Bert " + path);
    EXPECT_EQ(other.Request("lock 5 0 52"), "no 3 Admin");
}

TEST_F(Locks, CanBeRefusedByATest) {
    CompanyFile::Create(":memory:");
    Refuse(StoreOperation::Lock, {.record = 7, .lock = LockKind::ListElement, .group = 18}, 2, lockHeldElsewhere, 1);
    EXPECT_TRUE(TakeLock({LockKind::ListElement, 18, 7}).hold);
    EXPECT_TRUE(TakeLock({LockKind::ListElement, 2, 7}).hold);
    EXPECT_EQ(TakeLock({LockKind::ListElement, 18, 7}).status, lockHeldElsewhere);
    EXPECT_FALSE(TakeLock({LockKind::ListElement, 18, 7}).hold);
    EXPECT_TRUE(TakeLock({LockKind::ListElement, 18, 7}).hold);
}
} // namespace
