#include "host/storehost/locks.h"

#include "tests/storehost/folder.h"
#include "tests/storehost/otheruser.h"

#include <fcntl.h>
#include <unistd.h>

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

TEST_F(Locks, AreRefusedWithTheHoldersNameUntilHeDies) {
    CompanyFile::Create(path, "Anna");
    OtherUser other;
    ASSERT_EQ(other.Ask("open Bertrand " + path), "yes");
    ASSERT_EQ(other.Ask("lock 2 18 7"), "yes");

    const LockAnswer refused = TakeLock({LockKind::ListElement, 18, 7});
    EXPECT_FALSE(refused.hold);
    EXPECT_EQ(refused.status, 3);
    EXPECT_EQ(refused.holder, other.Process());
    EXPECT_EQ(refused.holderName, "Bertrand");

    const LockAnswer ours = TakeLock({LockKind::Payroll, 0, 0});
    EXPECT_TRUE(ours.hold);
    EXPECT_EQ(other.Ask("lock 6 0 0"), "no 3 Anna");

    other.Kill();
    EXPECT_TRUE(TakeLock({LockKind::ListElement, 18, 7}).hold);
    EXPECT_EQ(LockHolderName(refused.holder), "Bertrand"); // a message that is shown late still names him
}

// Neighbours of a thing, and numbers at the ends of their ranges.
TEST_F(Locks, OfTwoThingsNeverMeet) {
    CompanyFile::Create(path);
    OtherUser other;
    other.Ask("open Bert " + path);
    for (const char* thing :
         {"1 4144 1000", "2 2 4294967295", "2 3 0", "2 65535 4294967295", "3 0 0", "4 0 1", "5 0 52"}) {
        ASSERT_EQ(other.Ask(std::string("lock ") + thing), "yes");
    }
    for (const LockThing& thing : std::vector<LockThing>{
             {LockKind::Record, 4144, 1001},
             {LockKind::Record, 4145, 1000},
             {LockKind::ListElement, 2, 0},
             {LockKind::ListElement, 2, 4294967294},
             {LockKind::ListElement, 3, 1},
             {LockKind::List, 2, 4294967295},
             {LockKind::List, 3, 0},
             {LockKind::Transaction, 0, 52},
             {LockKind::Feature, 0, 1}}) {
        EXPECT_TRUE(TakeLock(thing).hold) << static_cast<int>(thing.kind) << ' ' << thing.group << ' ' << thing.record;
    }
}

// The kernel walks its whole list of a file's locks at each call, so that list must stay short.
TEST_F(Locks, OnManyThingsAllHoldAndCostTheKernelNothing) {
    CompanyFile::Create(path);
    CompanyFile::Close();
    OtherUser first, second;
    first.Ask("open Anna " + path);
    ASSERT_EQ(first.Ask("lockmany 0 6000"), "6000"); // more than the table's first level has room for
    const int file = open((path + ".lock").c_str(), O_RDWR);
    EXPECT_EQ(KernelLocks(file, 0, std::numeric_limits<off_t>::max() - 1), 2); // seat and ticket
    close(file);

    second.Ask("open Bert " + path);
    EXPECT_EQ(second.Ask("lockmany 0 6000"), "0");
    EXPECT_EQ(second.Ask("lockmany 1 6000"), "6000");
    first.Ask("free");
    EXPECT_EQ(first.Ask("lockmany 1 6000"), "0"); // found behind the entries that are free now
    EXPECT_EQ(second.Ask("lockmany 0 6000"), "6000");
}

// The second process takes the seat of the killed one, which may have been in the middle of changing the table.
TEST_F(Locks, OfAKilledProcessPassToNobodyAndOthersKeepTheirs) {
    CompanyFile::Create(path, "Anna");
    const LockHold ours = TakeLock({LockKind::Payroll, 0, 0}).hold;
    for (int round = 0; round < 3; ++round) {
        OtherUser killed, next;
        killed.Ask("open Bert " + path);
        ASSERT_EQ(killed.Ask("lock 5 0 52"), "yes");
        ASSERT_EQ(killed.Ask("churn"), "yes");
        EXPECT_EQ(TakeLock({LockKind::Feature, 0, 52}).holderName, "Bert");
        killed.Kill();
        next.Ask("open Carl " + path);
        EXPECT_TRUE(TakeLock({LockKind::Feature, 0, 52}).hold);
        EXPECT_EQ(next.Ask("lockmany 1 500"), "500");
        EXPECT_EQ(next.Ask("lock 6 0 0"), "no 3 Anna");
        EXPECT_EQ(TakeLock({LockKind::Transaction, 0, 1}).holderName, "Carl");
    }
}

TEST_F(Locks, HoldOnAFullDisk) {
    CompanyFile::Create(path, "Anna");
    const LockHold ours = TakeLock({LockKind::Payroll, 0, 0}).hold;
    OtherUser other;
    other.Ask("open Bert " + path);
    ASSERT_EQ(other.Ask("limit 0"), "yes");
    EXPECT_EQ(other.Ask("lock 6 0 0"), "no 3 Anna");
    EXPECT_EQ(other.Ask("lock 4 0 5"), "yes");
    EXPECT_EQ(TakeLock({LockKind::Transaction, 0, 5}).holderName, "Bert");
    other.Ask("free");
    EXPECT_TRUE(TakeLock({LockKind::Transaction, 0, 5}).hold);
}

TEST_F(Locks, DoNotWaitForAWriter) {
    CompanyFile::Create(path);
    OtherUser other;
    other.Ask("open Bert " + path);
    ASSERT_EQ(other.Ask("begin"), "yes");
    EXPECT_TRUE(TakeLock({LockKind::Transaction, 0, 5}).hold);
}

TEST_F(Locks, CountWithinOneProcess) {
    CompanyFile::Create(path);
    OtherUser other;
    other.Ask("open Bert " + path);
    const LockThing thing{LockKind::Transaction, 0, 5};
    LockHold first = TakeLock(thing).hold;
    LockHold second = TakeLock(thing).hold;
    EXPECT_EQ(HeldLocks(), (std::vector{thing, thing}));
    first.Release();
    first.Release();
    EXPECT_EQ(other.Ask("lock 4 0 5"), "no 3 Admin");
    second = LockHold();
    EXPECT_TRUE(HeldLocks().empty());
    EXPECT_EQ(other.Ask("lock 4 0 5"), "yes");
}

TEST_F(Locks, FreedInATransactionStayUntilItIsStored) {
    CompanyFile& file = CompanyFile::Create(path);
    OtherUser other;
    other.Ask("open Bert " + path);
    file.Begin();
    file.Begin();
    TakeLock({LockKind::Transaction, 0, 5}).hold.Release();
    file.End();
    EXPECT_EQ(other.Ask("lock 4 0 5"), "no 3 Admin");
    LockHold again = TakeLock({LockKind::Transaction, 0, 5}).hold;
    file.End();
    EXPECT_EQ(other.Ask("lock 4 0 5"), "no 3 Admin");
    again.Release();
    EXPECT_EQ(other.Ask("lock 4 0 5"), "yes");
}

// Whoever gets the lock reads what the last holder wrote.
TEST_F(Locks, LetNoChangeGetLost) {
    CompanyFile::Create(path);
    Samples().Insert({});
    OtherUser first, second;
    for (OtherUser* other : {&first, &second}) {
        other->Ask("open Bert " + path);
        other->Tell("countup 60");
    }
    CountTogether(60);
    EXPECT_EQ(first.Ask("count"), "yes");
    EXPECT_EQ(second.Ask("count"), "yes");
    SampleRecord record;
    Samples().Load(1, record);
    EXPECT_EQ(record.big, 180);
}

TEST_F(Locks, OfAClosedFileFreeNothingInTheNext) {
    CompanyFile::Create(path);
    LockHold old = TakeLock({LockKind::Feature, 0, 52}).hold;
    CompanyFile::Close();
    EXPECT_FALSE(TakeLock({LockKind::Feature, 0, 52}).hold);
    EXPECT_EQ(TakeLock({LockKind::Feature, 0, 52}).status, 0);

    CompanyFile::Open(path);
    const LockHold held = TakeLock({LockKind::Feature, 0, 52}).hold;
    old.Release();
    OtherUser other;
    other.Ask("open Bert " + path);
    EXPECT_EQ(other.Ask("lock 5 0 52"), "no 3 Admin");
}

TEST_F(Locks, CanBeRefusedByATest) {
    CompanyFile::Create(":memory:");
    Refuse(StoreOperation::Lock, {.record = 7, .lock = LockKind::ListElement, .group = 18}, 2, 3, 1);
    EXPECT_TRUE(TakeLock({LockKind::ListElement, 18, 7}).hold);
    EXPECT_TRUE(TakeLock({LockKind::ListElement, 2, 7}).hold);
    EXPECT_EQ(TakeLock({LockKind::ListElement, 18, 7}).status, 3);
    EXPECT_FALSE(TakeLock({LockKind::ListElement, 18, 7}).hold);
    EXPECT_TRUE(TakeLock({LockKind::ListElement, 18, 7}).hold);
}
} // namespace
