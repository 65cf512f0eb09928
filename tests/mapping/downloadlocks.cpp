/*
 * Tests how accounts and transactions are locked for downloaded payroll data while refused lock
 * operations play the part of another user. The fixture acquires one list for record locks and one
 * for transaction locks; the tests hand these to the locking functions and then look in them for
 * what was locked. Messages about a record in use are deferred, so a test prepares the answer
 * first and then runs them to count the boxes. When a test ends, both lists are released and no
 * lock may be left.
 */
#include "mapping/downloadlocks.h"

#include "host/companysettings/dynamicprefs.h"
#include "host/hostbase/locks.h"
#include "host/hostshell/messages.h"
#include "host/journalengine/records.h"
#include "host/ledgerentries/payitem.h"
#include "host/ofxmodel/objects.h"
#include "host/recordstore/lists.h"
#include "host/storehost/refuse.h"
#include "host/windows/clock.h"
#include "mapping/predownload.h"
#include "resources/texts/multiuser.h"
#include "tests/fixture/fixture.h"

namespace {

class DownloadLocks : public BakeryTest {
public:
    DownloadLocks() { StopClockAt({6, 1, 2026}); }
    ~DownloadLocks() override {
        // The lists go first, since a lock they still held would show up in HeldLocks. A test may
        // have replaced `records` by then.
        records->Release();
        transactions->Release();
        EXPECT_TRUE(HeldLocks().empty());
    }

    static void LockByAnotherUser(const CAccnt& account, std::int32_t status = RECORD_IN_USE) {
        // The refusal names one record, so other accounts can still be locked. With -1 as its
        // count it outlasts the three tries of one call.
        Refuse(StoreOperation::Lock,
               {.record = static_cast<std::uint32_t>(account.GetRecNum()),
                .lock = LockKind::ListElement,
                .group = accountList},
               -1, status);
    }
    // Shows the deferred "record in use" messages and returns the number of message boxes so far.
    std::size_t MessagesShown() const {
        while (RunNextSequenced()) {
        }
        return desk.boxes.size();
    }

    EdListInternalLockList* records = EdListInternalLockList::AcquireLock(nullptr);
    TransLockList* transactions = TransLockList::AcquireLock(nullptr);
    const CAccnt expenses = CAccnt::FindSpecial(PayrollExpenses), liabilities = CAccnt::FindSpecial(PayrollLiabilities);
};

TEST_F(DownloadLocks, AnAccountInUseIsWaitedFor) {
    EXPECT_TRUE(LockAccountWithRetry(expenses, records));
    EXPECT_EQ(Clock::Slept(), 0);
    LockByAnotherUser(liabilities);
    EXPECT_FALSE(LockAccountWithRetry(liabilities, records));
    EXPECT_EQ(Clock::Slept(), 1000); // between three tries
    EXPECT_TRUE(desk.boxes.empty());
    desk.Answer(text::RecordInUse);
    EXPECT_EQ(MessagesShown(), 1u);

    // The refusal with RECORD_IN_USE must go first, so that status 5 is the one in force for this
    // account.
    ClearRefusals();
    LockByAnotherUser(liabilities, 5);
    desk.Answer(text::RecordInUse);
    EXPECT_FALSE(LockAccountWithRetry(liabilities, records));
    // Slept is a running total, so an unchanged 1000 shows that this call added no wait.
    EXPECT_EQ(Clock::Slept(), 1000); // other errors are not retried
    EXPECT_EQ(MessagesShown(), 2u);
    // Just `expenses` is in the list; the two failed calls left nothing behind.
    EXPECT_EQ(records->Count(), 1u);
}

TEST_F(DownloadLocks, TheAccountsOfADownloadedTransactionAreLocked) {
    CCPayItem item;
    item.FindSpecialPayItem(SocialSecurityCompany); // on two accounts
    item.SetPayrollServiceID(44);
    ASSERT_TRUE(item.WriteToDisk(WriteChanged));
    OEPayrollTx from;
    from.SetAccountName("Checking");
    const auto addLine = [&from] {
        from.AppendTxLine(new OETxLine);
        return from.GetTxLine(from.GetNumTxLine() - 1);
    };
    addLine()->SetMemo("on nothing");
    addLine()->SetPayrollItemID("32000"); // no item has this ID
    addLine()->SetIsDirectDeposit(true);
    addLine()->SetPayrollItemID("44");
    ASSERT_TRUE(CPreDownloadDataManager().ProcessOfxPayrollTx(&from));
    EXPECT_TRUE(LockOfxPayrollTxRecords(&from, records));
    CAccnt checking;
    ASSERT_TRUE(checking.StringToItem("Checking"));
    const CAccnt deposits = CCPayItem().FindSpecialPayItem(DirectDeposit).GetLiabilityAccount();
    for (const CAccnt& account : {checking, deposits, item.GetExpenseAccount(), item.GetLiabilityAccount()})
        EXPECT_TRUE(records->GetLockForItem(account)) << account.GetName().str();

    // A new list drops the locks of the first call, so what is found below comes from the second.
    records->Release();
    records = EdListInternalLockList::AcquireLock(nullptr);
    LockByAnotherUser(deposits);
    desk.Answer(text::RecordInUse, "", 2);
    EXPECT_FALSE(LockOfxPayrollTxRecords(&from, records));
    EXPECT_TRUE(records->GetLockForItem(checking)); // stays locked until the caller releases the list
    EXPECT_FALSE(LockServiceLiabilityAccount(records));
    EXPECT_EQ(MessagesShown(), 2u);
}

TEST_F(DownloadLocks, AStoredTransactionIsLockedWithItsRecords) {
    TransRecord row;
    const std::uint32_t payment = TransTable().LoadNext(0, row, "view = 21");
    ASSERT_TRUE(ReadAndLockTransaction(payment, records, transactions));
    EXPECT_TRUE(transactions->GetLockForTrans(payment));
    EXPECT_GT(records->Count(), 1u);
    EXPECT_FALSE(ReadAndLockTransaction(999999, records, transactions)); // does not exist; no message is shown

    const std::uint32_t other = TransTable().LoadNext(0, row, "view = 20");
    Refuse(StoreOperation::Lock, {.record = other, .lock = LockKind::Transaction});
    desk.Answer(text::LockNotTaken);
    EXPECT_FALSE(ReadAndLockTransaction(other, records, transactions));
    // Boxes are counted for the whole test, so this also shows that the missing transaction gave
    // no message.
    EXPECT_EQ(desk.boxes.size(), 1u);
}

} // namespace
