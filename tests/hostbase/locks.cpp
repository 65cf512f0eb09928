/*
 * Checks that record locks are taken, shared and given back, and that transactions need an open
 * company file. HeldLocks is the common measure: each test compares the number of locks held
 * before and after a release. Single locks end with their object, while the lists of locks are
 * ended with Release.
 */
#include "host/hostbase/locks.h"

#include "host/hostbase/transactions.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/refuse.h"

#include <gtest/gtest.h>

namespace {
class RecordLocks : public testing::Test {
protected:
    RecordLocks() { CompanyFile::Create(":memory:"); }
    ~RecordLocks() override {
        ClearRefusals();
        CompanyFile::Close();
    }
};

// Has just the two getters that GetLockForItem uses; the type 18 matches payItems below.
struct Element {
    std::int32_t record;
    std::int32_t GetListType() const { return 18; }
    std::int32_t GetRecNum() const { return record; }
};

TEST_F(RecordLocks, AreReleasedOnDestructionAndNotCopied) {
    CRecordLock lock;
    LockReturnInfoType info;
    ASSERT_TRUE(lock.AcquireLock(&info, 1, 48, 1000, 0));
    // A copy starts without a lock, so that two objects never release the same one.
    CRecordLock copy(lock);
    EXPECT_FALSE(copy.IsHeld());
    EXPECT_EQ(HeldLocks().size(), 1u);
    // Assigning an empty lock gives up the lock that the target held.
    lock = copy;
    EXPECT_FALSE(lock.IsHeld());
    EXPECT_TRUE(HeldLocks().empty());
    {
        ASingleUserOnlyFeature feature;
        EXPECT_TRUE(feature.AcquireLock(SingleUserFeature::PayrollCheckup));
        EXPECT_EQ(HeldLocks().size(), 1u);
    }
    EXPECT_TRUE(HeldLocks().empty());
}

TEST_F(RecordLocks, AreCollectedInLists) {
    const EdListTag payItems{18};
    LockReturnInfoType info;
    EdListWriteLockList* items = EdListWriteLockList::AcquireLock(&info);
    EdListItemLock* first = items->Add(&info, &payItems, 7);
    EXPECT_NE(first, nullptr);
    // Adding the same record again returns the existing entry, so one pointer stands for one
    // record.
    EXPECT_EQ(items->Add(&info, &payItems, 7), first);
    EXPECT_EQ(items->GetLockForItem(Element{7}), first);
    EXPECT_EQ(items->GetLockForItem(Element{8}), nullptr);

    TargLockList* lines = TargLockList::AcquireLock(&info);
    TransLockList* transactions = TransLockList::AcquireLock(&info);
    EXPECT_NE(lines->Add(&info, 101, -2, 20, 5), nullptr);
    EXPECT_NE(transactions->Add(&info, 5, 0), nullptr);
    EXPECT_EQ(HeldLocks().size(), 3u); // a line's lock is its transaction's, held twice
    // Gives back one of the two holds on transaction 5; the other stays with the transaction list.
    lines->Release();
    EXPECT_EQ(HeldLocks().size(), 2u);

    Refuse(StoreOperation::Lock);
    EXPECT_EQ(transactions->Add(&info, 6, 0), nullptr);
    EXPECT_EQ(info.lockStatus, RECORD_IN_USE);
    EXPECT_EQ(transactions->GetLockForTrans(6), nullptr);
    // The refused lock left no entry behind, so the count still covers transaction 5 alone.
    EXPECT_EQ(transactions->Count(), 1u);
    transactions->Release();
    items->Release();
    EXPECT_TRUE(HeldLocks().empty());
}

TEST_F(RecordLocks, AndTransactionsFailWithoutAFile) {
    EXPECT_TRUE(TransactionManager::BeginTransaction());
    EXPECT_TRUE(TransactionManager::EndTransaction());
    // Each end needs its own beginning.
    EXPECT_FALSE(TransactionManager::EndTransaction());
    CompanyFile::Close();
    LockReturnInfoType info;
    EXPECT_FALSE(CRecordLock().AcquireLock(&info, 1, 48, 1000, 0));
    // A missing file is not reported as a record in use, so callers can tell the cases apart.
    EXPECT_EQ(info.lockStatus, 0);
    EXPECT_FALSE(TransactionManager::BeginTransaction());
    TransactionManager::AbortTransaction();
}
} // namespace
