#include "host/storehost/locks.h"

#include "tests/storehost/folder.h"
#include "tests/storehost/otheruser.h"

namespace {
using Locks = OnDisk;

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
    EXPECT_EQ(LockHolderName(refused.holder), "Bertrand");   // a message that is shown late still names him
}

// Neighbours of a thing, and numbers at the ends of their ranges.
TEST_F(Locks, OfTwoThingsNeverMeet) {
    CompanyFile::Create(path);
    OtherUser other;
    other.Ask("open Bert " + path);
    for (const char* thing : {"1 4144 1000", "2 2 4294967295", "2 3 0", "2 65535 4294967295", "3 0 0", "4 0 1",
                              "5 0 52"}) {
        ASSERT_EQ(other.Ask(std::string("lock ") + thing), "yes");
    }
    for (const LockThing& thing : std::vector<LockThing>{{LockKind::Record, 4144, 1001},
                                                         {LockKind::Record, 4145, 1000},
                                                         {LockKind::ListElement, 2, 0},
                                                         {LockKind::ListElement, 2, 4294967294},
                                                         {LockKind::ListElement, 3, 1},
                                                         {LockKind::List, 2, 4294967295},
                                                         {LockKind::List, 3, 0},
                                                         {LockKind::Transaction, 0, 52},
                                                         {LockKind::Feature, 0, 1}}) {
        EXPECT_TRUE(TakeLock(thing).hold) << static_cast<int>(thing.kind) << ' ' << thing.group << ' '
                                          << thing.record;
    }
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
