// Writing, reading and deleting transactions.
#include "host/journalengine/store.h"
#include "host/hostbase/locks.h"
#include "host/journalengine/change.h"
#include "host/journalengine/marks.h"
#include "host/storehost/transactionguards.h"
#include "tests/journalengine/company.h"

#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <set>

namespace {
// The arguments are month, day and year.
const DateType32 may(5, 15, 2025);

// StoreTrans writes the new record numbers back into the object it is given, which is why the
// lines read from the file can be compared with those of trans.
TEST_F(Company, PaycheckReadsBackAsStored) {
    TransTag trans = Paycheck(may);
    const std::uint32_t number = StoreTrans(trans);
    ASSERT_NE(number, 0u);

    const TransTag stored = ReadStored(number);
    EXPECT_EQ(stored.GetNumTargets(), 4);
    EXPECT_EQ(SumOf(stored), 0);
    // The first write sets both times to the same value; only the second one moves when the
    // transaction is stored again.
    EXPECT_EQ(stored.GetMaster()->GetTimeStamp(), stored.GetMaster()->GetModTime());
    for (std::int32_t i = 0; i <= 4; ++i) {
        const TargType& line = *stored.GetTarget(i);
        EXPECT_EQ(line.GetRecNum(), trans.GetTarget(i)->GetRecNum());
        EXPECT_EQ(line.GetMasterRecNum(), number);
        EXPECT_EQ(line.GetSourceTargNum(), stored.GetTarget(0)->GetRecNum());
        EXPECT_EQ(line.Fields().employee, employee);
        EXPECT_EQ(TargNumToMasterNum(line.GetRecNum()), number);
    }
}

// A number identifies either a line or a transaction. Passing one for the other has to fail
// instead of finding an unrelated record.
TEST_F(Company, LineAndTransactionNumbersDoNotOverlap) {
    TransTag trans = Paycheck(may);
    const std::uint32_t number = StoreTrans(trans);
    EXPECT_EQ(TargNumToMasterNum(number), 0u);
    EXPECT_FALSE(TargType().Read(number));
    TransTag none;
    EXPECT_FALSE(TransTag::ReadTrans(trans.GetTarget(0)->GetRecNum(), &none));
    EXPECT_EQ(none.GetNumTargets(), -1);
}

TEST_F(Company, AccountsBalanceFollowsItsLines) {
    TransTag trans = Paycheck(may), draft = Paycheck(may);
    draft.GetMaster()->Fields().isDraft = true;
    StoreTrans(trans);
    StoreTrans(draft);
    EXPECT_EQ(CAccnt(static_cast<std::int32_t>(bank)).GetEndingBalance(), BalFromCents(-85'000));
}

TEST_F(Company, ChosenNumbersAreKeptAndDuplicatesRejected) {
    TransTag trans = Paycheck(may);
    trans.SetRecNum(12);
    trans.GetTarget(0)->SetRecNum(5000);
    EXPECT_EQ(StoreTrans(trans), 12u);
    EXPECT_EQ(TargNumToMasterNum(5000), 12u);
    TransTag second = Paycheck(may);
    second.SetRecNum(12);
    // The second paycheck was never stored, so its number 12 is a request for a new record and not
    // a change of the existing one. The result 0 means that nothing was written.
    EXPECT_EQ(StoreTrans(second), 0u);
    EXPECT_EQ(TransTable().Count(), 1u);
}

TEST_F(Company, StoringAgainKeepsNumbersAndCreation) {
    TransTag trans = Paycheck(may);
    const std::uint32_t number = StoreTrans(trans);
    const TransTag before = ReadStored(number);
    TransTag changed = before;
    changed.GetTarget(1)->SetStrMemo("Bonus week");
    changed.DeleteTargs(3);
    changed.AddTarget().SetAllAmounts(BalFromCents(0));
    // An altered creation time must not reach the file; StoreTrans keeps the stored one, as the
    // comparison below shows.
    changed.GetMaster()->Fields().timeStamp = 1;
    ASSERT_EQ(StoreTrans(changed), number);

    const TransTag stored = ReadStored(number);
    EXPECT_EQ(stored.GetNumTargets(), 3);
    EXPECT_EQ(stored.GetTarget(0)->GetRecNum(), before.GetTarget(0)->GetRecNum());
    EXPECT_EQ(stored.GetTarget(1)->GetStrMemo(), "Bonus week");
    EXPECT_GT(stored.GetTarget(3)->GetRecNum(), before.GetTarget(4)->GetRecNum());
    EXPECT_EQ(stored.GetMaster()->GetTimeStamp(), before.GetMaster()->GetTimeStamp());
    EXPECT_GT(stored.GetMaster()->GetModTime(), before.GetMaster()->GetModTime());
    EXPECT_EQ(LineTable().Count(), 4u);
}

TEST_F(Company, LineZeroKeepsItsNumberWhenLinesAreReplaced) {
    TransTag trans = Paycheck(may);
    const std::uint32_t number = StoreTrans(trans);
    const std::uint32_t own = trans.GetTarget(0)->GetRecNum();
    trans.DeleteTargs(0);
    trans.AddTarget();
    ASSERT_EQ(StoreTrans(trans), number);
    EXPECT_EQ(ReadStored(number).GetTarget(0)->GetRecNum(), own);
}

// Each step of a write is made to fail in turn, once for a new transaction and once for a change
// of a stored one. Afterwards the file must hold what it held before, and no store transaction may
// remain open.
TEST_F(Company, FailedWriteLeavesEverythingAsItWas) {
    struct Failure {
        const char* name;
        StoreOperation operation;
        std::string table;
        std::int32_t skip;
    };
    const Failure failures[] = {
        {"begin", StoreOperation::Begin, "", 0},          {"header", StoreOperation::Write, "trans", 0},
        {"first line", StoreOperation::Write, "line", 0}, {"last line", StoreOperation::Write, "line", 4},
        {"commit", StoreOperation::End, "", 0},
    };
    TransTag old = Paycheck(may);
    const std::uint32_t number = StoreTrans(old);
    for (const Failure& failure : failures) {
        SCOPED_TRACE(failure.name);
        TransTag changed = Paycheck(may, 200'000);
        Refuse(failure.operation, {.table = failure.table}, 1, 3, failure.skip);
        EXPECT_EQ(StoreTrans(changed), 0u);
        // The object must not believe that it is stored either, or a later attempt would be taken
        // for a change of a record that doesn't exist.
        EXPECT_FALSE(changed.IsStored());
        EXPECT_EQ(TransTable().Count(), 1u);
        EXPECT_EQ(LineTable().Count(), 5u);
        EXPECT_EQ(CompanyFile::Active()->Depth(), 0);

        // A copy, so that old keeps matching the file and each round starts from the same state.
        TransTag again = old;
        // Every line is changed, to give the refusal that skips four line writes a fifth one to
        // meet.
        for (std::int32_t i = 0; i <= 4; ++i) again.GetTarget(i)->SetAllAmounts(BalFromCents(i));
        again.GetTarget(0)->SetPayrollServiceID(77);
        Refuse(failure.operation, {.table = failure.table}, 1, 3, failure.skip);
        EXPECT_EQ(StoreTrans(again), 0u);
        EXPECT_EQ(ReadStored(number).GetTarget(0)->GetAmount(), BalFromCents(-85'000));
        EXPECT_EQ(ReadStored(number).GetTarget(0)->GetPayrollServiceID(), 0u);
    }
}

// The object still has its number and counts as stored, but its record is gone. StoreTrans has to
// fail then, since writing it anew would bring back what another user deleted.
TEST_F(Company, DeletedTransactionIsNotRecreated) {
    TransTag trans = Paycheck(may);
    const std::uint32_t number = StoreTrans(trans);
    ASSERT_TRUE(RemoveTrans(NON_EXCLUSIVE, number));
    EXPECT_EQ(StoreTrans(trans), 0u);
    EXPECT_FALSE(RemoveTrans(NON_EXCLUSIVE, number));
    EXPECT_EQ(LineTable().Count(), 0u);
}

// A merge of three versions: the common starting point, one's own changes and what is in the file
// now. A field changed on one side only takes that side's value, even when the other side changed
// another field of the same line.
TEST_F(Company, MergingKeepsBothUsersChanges) {
    TransTag trans = Paycheck(may);
    const std::uint32_t number = StoreTrans(trans);
    const TransTag before = ReadStored(number);
    TransTag mine = before, others = before;
    mine.GetTarget(1)->SetStrMemo("mine");
    mine.GetTarget(0)->SetOnlineState(ONLINE_TO_SEND);
    others.GetTarget(1)->SetAllAmounts(BalFromCents(7));
    others.GetTarget(0)->SetDocument("1001");
    others.DeleteOne(2);
    others.AddTarget().SetStrMemo("theirs");
    // The other version has to be stored first, because the merge reads it back from the file as
    // the current state.
    ASSERT_NE(StoreTrans(others), 0u);

    // The result goes into mine and isn't written to the file.
    MergeTrans(before, mine, ReadStored(number));
    // The other user removed one line and added one, so the count stays 4. Had the deletion been
    // lost, it would be 5.
    EXPECT_EQ(mine.GetNumTargets(), 4);
    EXPECT_EQ(mine.GetTarget(1)->GetStrMemo(), "mine");
    EXPECT_EQ(mine.GetTarget(1)->GetAmount(), BalFromCents(7));
    EXPECT_EQ(mine.GetTarget(4)->GetStrMemo(), "theirs");
    EXPECT_EQ(mine.GetTarget(0)->GetDocument(), "1001");
    EXPECT_EQ(mine.GetTarget(0)->GetOnlineState(), ONLINE_TO_SEND);
}

TEST_F(Company, ChangeOfOneLineIsStoredOnlyWhenEnded) {
    TransTag trans = Paycheck(may);
    const std::uint32_t number = StoreTrans(trans);
    const std::uint32_t line = trans.GetTarget(0)->GetRecNum();
    {
        // The inner scope ends this change without storing it. Its edit was made on a line in
        // memory and has to vanish with the object.
        CTargChange dropped(0);
        dropped.StartExclusiveMode(line)->SetOnlineState(ONLINE_TO_SEND);
        EXPECT_EQ(HeldLocks().size(), 1u);
    }
    EXPECT_EQ(ReadStored(number).GetTarget(0)->GetOnlineState(), ONLINE_NOT_TO_SEND);
    CTargChange change(0);
    change.StartExclusiveMode(line)->SetOnlineState(ONLINE_TO_SEND);
    EXPECT_TRUE(change.EndWithoutRippleOnAccnts());
    // The first call has ended the change, so there is nothing left to store.
    EXPECT_FALSE(change.EndWithoutRippleOnAccnts());
    EXPECT_EQ(ReadStored(number).GetTarget(0)->GetOnlineState(), ONLINE_TO_SEND);

    // The lock is taken on the whole transaction, although the caller names only a line. Without
    // the lock, and also for a line number that doesn't exist, the result is null and there is no
    // line to edit.
    Refuse(StoreOperation::Lock, {.record = number, .lock = LockKind::Transaction});
    EXPECT_EQ(change.StartExclusiveMode(line), nullptr);
    EXPECT_EQ(change.StartExclusiveMode(4711), nullptr);
}

TEST_F(Company, ChangeOfOneLineCanMoveTheWholeTransaction) {
    TransTag trans = Paycheck(may);
    const std::uint32_t number = StoreTrans(trans);
    CTargChange change(0);
    TargType* line = change.StartExclusiveMode(trans.GetTarget(2)->GetRecNum());
    ASSERT_TRUE(line);
    line->SetDate(DateAdd(may, 40));
    line->SetStrMemo("moved");
    ASSERT_TRUE(change.EndWithoutRippleOnAccnts());
    const TransTag stored = ReadStored(number);
    EXPECT_EQ(stored.GetMaster()->Fields().payrollDate, DateAdd(may, 40));
    EXPECT_EQ(stored.GetTarget(2)->GetStrMemo(), "moved");
    EXPECT_EQ(stored.GetNumTargets(), trans.GetNumTargets());
}

// Sets the service id and reports whether the change may be stored. For 13 it edits the line first
// and then returns false, so the test can see that an edit already made is dropped.
struct SetId : CTargChange::TargChangeUnit {
    explicit SetId(std::uint32_t id) : id(id) {}
    bool Execute(TargType* line) override { return line->SetPayrollServiceID(id) == 0 && id != 13; }
    std::uint32_t id;
};

// ExecuteChangeUnit returns 0 when the change is stored and a negative number otherwise. The same
// held lock serves all three calls, so neither success nor failure may use it up.
TEST_F(Company, ChangeUnitRunsUnderTheHeldLock) {
    TransTag trans = Paycheck(may);
    const std::uint32_t number = StoreTrans(trans);
    TargLockList* locks = TargLockList::AcquireLock(nullptr);
    TargLock* held = locks->Add(nullptr, trans.GetTarget(0)->GetRecNum(), -2, TVIEW_PAYCHECK, number);
    EXPECT_EQ(CTargChange::ExecuteChangeUnit(held, std::make_unique<SetId>(12)), 0);
    EXPECT_EQ(ReadStored(number).GetTarget(0)->GetPayrollServiceID(), 12u);
    EXPECT_LT(CTargChange::ExecuteChangeUnit(held, std::make_unique<SetId>(13)), 0);
    EXPECT_EQ(ReadStored(number).GetTarget(0)->GetPayrollServiceID(), 12u);
    // Here the unit itself succeeds and the write fails, which must be reported just like a
    // refusal by the unit.
    Refuse(StoreOperation::Write, {.table = "trans", .record = number});
    EXPECT_LT(CTargChange::ExecuteChangeUnit(held, std::make_unique<SetId>(14)), 0);
    locks->Release();
}

TEST_F(Company, MarksAreReadAndStoredForTheGivenTransactionsOnly) {
    std::vector<std::uint32_t> all;
    for (int i = 0; i < 5; ++i) {
        TransTag trans = Paycheck(may);
        all.push_back(StoreTrans(trans));
    }
    // Makes one character for each transaction, in the order of all: its mark, or "-" if the
    // record no longer exists. A missing record gives an entry whose trans is 0, so positions
    // don't shift.
    const auto everSent = [&] {
        const std::vector<TransMarks> marks = ReadTransMarks(all).value();
        std::string digits;
        for (const TransMarks& one : marks) digits += one.trans == 0 ? "-" : std::to_string(one.payrollEverSent);
        return digits;
    };
    const std::uint32_t changedAt = ReadStored(all[0]).GetMaster()->GetModTime();
    EXPECT_EQ(StoreTransMarks(std::vector{all[3], all[0], all[1]}, 2), 3u);
    // The first, second and fourth transactions were marked. The order in which they were passed
    // makes no difference.
    EXPECT_EQ(everSent(), "22020");
    EXPECT_GT(ReadStored(all[0]).GetMaster()->GetModTime(), changedAt);

    Refuse(StoreOperation::Write, {.table = "trans", .record = all[1]});
    // Transactions are stored one after another up to the first failure, and the result counts
    // those stored. The first one is kept when the second is refused, so a caller must be prepared
    // for a part of the list being done.
    EXPECT_EQ(StoreTransMarks(all, 1, ONLINE_SENT), 1u);
    EXPECT_EQ(ReadStored(all[0]).GetTarget(0)->GetOnlineState(), ONLINE_SENT);
    ASSERT_TRUE(RemoveTrans(0, all[2]));
    // The first has the new 1, the second keeps its 2, the third is deleted, and the last two were
    // never reached.
    EXPECT_EQ(everSent(), "12-20");
    EXPECT_LT(StoreTransMarks(all, 1), all.size());
    Refuse(StoreOperation::Read, {.table = "trans", .record = all[4]});
    // A failed read gives no result at all, unlike a deleted transaction, so that an error can't
    // be mistaken for a missing record.
    EXPECT_FALSE(ReadTransMarks(all));
}

// Records what the two callbacks are told. Check numbers add up over several calls, while years
// holds only the latest call. The callbacks keep a pointer to this object, so it must stay in
// place while transactions are stored.
struct Notifications {
    std::vector<std::uint32_t> checks;
    std::vector<PayYear> years;
    Notifications() {
        SetLastCheckCall([this](std::uint32_t, DateType32, std::uint32_t trans) {
            checks.push_back(trans);
            return true;
        });
        SetPayYearCall([this](std::span<const PayYear> changed) {
            years.assign(changed.begin(), changed.end());
            return true;
        });
    }
};

TEST_F(Company, CallbacksRunOnlyForRelevantChanges) {
    Notifications notified;
    TransTag trans = Paycheck(may);
    const std::uint32_t number = StoreTrans(trans);
    EXPECT_EQ(notified.checks, std::vector{number});
    const std::vector<PayYear> all = {
        {employee, salary, 2025}, {employee, federalTax, 2025}, {employee, companyTax, 2025}};
    EXPECT_EQ(notified.years, all);

    notified.checks.clear();
    notified.years.clear();
    // The online state affects neither the last check nor the totals of a year, so neither
    // callback may run.
    trans.GetTarget(0)->SetOnlineState(ONLINE_SENT); // a confirmation
    ASSERT_NE(StoreTrans(trans), 0u);
    EXPECT_TRUE(notified.checks.empty() && notified.years.empty());

    // Moving the paycheck into another year changes the totals of both years, the one it leaves as
    // well as the one it enters.
    trans.GetTarget(0)->SetDate(DateType32(1, 3, 2026));
    ASSERT_NE(StoreTrans(trans), 0u);
    EXPECT_EQ(notified.checks, std::vector{number});
    EXPECT_EQ(notified.years.size(), 6u); // three items each in the old and the new year
    ASSERT_TRUE(RemoveTrans(NON_EXCLUSIVE, number));
    EXPECT_EQ(notified.years.size(), 3u);
}

// While a BulkStore exists, StoreTrans only collects what the callbacks have to be told, and
// Finish tells it once. Finish comes before the commit, so a callback that fails can still stop
// the surrounding transaction.
TEST_F(Company, BulkStoreNotifiesOnceAndReportsCallbackFailure) {
    Notifications notified;
    RollbackOnExit host;
    BulkStore bulk;
    std::uint32_t last = 0;
    for (std::int32_t day = 1; day <= 5; ++day) {
        TransTag trans = Paycheck(DateType32(3, day, 2025));
        last = StoreTrans(trans);
    }
    EXPECT_TRUE(notified.checks.empty());
    EXPECT_TRUE(bulk.Finish());
    EXPECT_TRUE(host.Commit());
    // Of five paychecks only the latest is reported, and their fifteen items shrink to three,
    // since they all fall in the same year.
    EXPECT_EQ(notified.checks, std::vector{last});
    EXPECT_EQ(notified.years.size(), 3u);

    SetLastCheckCall([](std::uint32_t, DateType32, std::uint32_t) { return false; });
    TransTag refused = Paycheck(may);
    EXPECT_NE(StoreTrans(refused), 0u); // still collected
    EXPECT_FALSE(bulk.Finish());
}

// A separate process that holds the lock on a transaction until Leave is called.
class OtherUser {
public:
    // The first pipe tells the parent that the lock has been tried, the second tells the child to
    // end. The parent returns only after reading the child's byte, so a test never runs ahead of
    // the lock.
    OtherUser(const std::string& path, std::uint32_t trans) {
        EXPECT_EQ(pipe(m_ready), 0);
        EXPECT_EQ(pipe(m_done), 0);
        m_process = fork();
        if (m_process != 0) {
            char byte = 0;
            EXPECT_EQ(read(m_ready[0], &byte, 1), 1);
            EXPECT_EQ(byte, 'y');
            return;
        }
        // The child has inherited the writing end too. Unless it closes this copy, its read below
        // would never see the end of the pipe and the process would wait forever.
        close(m_done[1]);
        CompanyFile::Open(path, "Bob");
        const LockHold hold = TakeTransLock(trans, nullptr);
        char byte = hold ? 'y' : 'n';
        byte = write(m_ready[1], &byte, 1) == 1 ? byte : 'n';
        // Nothing is ever written to this pipe; read returns 0 once the parent has closed its end.
        while (read(m_done[0], &byte, 1) > 0) {
        }
        _exit(0); // as a crash would
    }
    ~OtherUser() { Leave(); }
    // Closing the pipe has to come before waitpid, or both processes would wait for each other.
    // After waitpid the process is gone, and its locks with it. A second call, as from the
    // destructor, does nothing.
    void Leave() {
        if (m_process == 0) return;
        close(m_done[1]);
        waitpid(m_process, nullptr, 0);
        m_process = 0;
    }

private:
    int m_ready[2], m_done[2];
    pid_t m_process = 0;
};

// A company file on disk that two processes can open. The process id in its name keeps test
// programs running at the same time apart.
struct SharedFile {
    std::string path = std::filesystem::temp_directory_path() / ("journal" + std::to_string(getpid()) + ".company");
    ~SharedFile() {
        std::filesystem::remove(path);
        std::filesystem::remove(path + ".lock");
    }
};

// The order of the bases matters: path must exist before Company is constructed with it, and the
// file is removed only after Company has been destroyed.
struct SharedCompany : SharedFile, Company {
    SharedCompany() : Company(path) {}
};

TEST_F(SharedCompany, LockHoldsAgainstAnotherProcess) {
    TransTag trans = Paycheck(may);
    const std::uint32_t number = StoreTrans(trans);
    // The file is closed before the fork, so that the child opens its own and doesn't share an
    // open one with the parent.
    CompanyFile::Close();
    OtherUser bob(path, number);
    CompanyFile::Open(path);

    CTargChange change(0);
    EXPECT_EQ(change.StartExclusiveMode(trans.GetTarget(2)->GetRecNum()), nullptr);
    EXPECT_FALSE(RemoveTrans(NON_EXCLUSIVE, number));
    LockReturnInfoType info;
    // Reading needs no lock and works while Bob holds it; only changing and deleting are turned
    // away.
    TransTag stored = ReadStored(number);
    EXPECT_FALSE(stored.AcquireTransLock(&info));
    EXPECT_EQ(info.lockStatus, RECORD_IN_USE);
    EXPECT_EQ(WhoHasTheLock(info), "Bob");

    bob.Leave();
    EXPECT_TRUE(RemoveTrans(NON_EXCLUSIVE, number));
}

TEST_F(SharedCompany, ReaderNeverSeesHalfAChange) {
    TransTag trans = Paycheck(may);
    const std::uint32_t number = StoreTrans(trans);
    CompanyFile::Close();
    const pid_t writer = fork();
    if (writer == 0) {
        CompanyFile::Open(path, "Bob");
        TransTag stored;
        TransTag::ReadTrans(number, &stored);
        for (std::int64_t round = 1;; ++round) {
            stored.GetTarget(0)->SetAllAmounts(BalFromCents(-round));
            stored.DeleteTargs(1);
            for (std::int64_t i = 0; i < 8; ++i) stored.AddTarget().SetAllAmounts(BalFromCents(i == 0 ? round : 0));
            StoreTrans(stored);
        }
    }
    CompanyFile::Open(path);
    std::set<std::int64_t> seen; // amounts of the paycheck
    bool writes = true;
    // A hundred different amounts prove that the reads really fell between writes. The loop also
    // ends if the writer dies or a check fails.
    while (writes && seen.size() < 100 && !HasFailure()) {
        const TransTag stored = ReadStored(number);
        EXPECT_EQ(SumOf(stored), 0);
        seen.insert(stored.GetTarget(0)->GetAmount().value);
        // With WNOHANG, waitpid returns 0 as long as the writer is running.
        writes = waitpid(writer, nullptr, WNOHANG) == 0;
    }
    // If the writer has ended, waitpid has already collected it, and its process id must not be
    // sent a signal any more.
    ASSERT_TRUE(writes);
    kill(writer, SIGKILL);
    waitpid(writer, nullptr, 0);
}
} // namespace
