// Paychecks as objects: lines by payroll item, saving only what was changed, voiding, deleting.
#include "host/postings/paycheck.h"
#include "host/cannedqueries/cannedqueries.h"
#include "host/hostbase/locks.h"
#include "host/journalengine/change.h"
#include "host/journalengine/store.h"
#include "host/ledgerentries/calcpayitem.h"
#include "host/postings/check.h"
#include "host/postings/liability.h"
#include "host/recordstore/listactions.h"
#include "host/recordstore/lists.h"
#include "host/storehost/transactionguards.h"
#include "tests/journalengine/company.h"

namespace {
const DateType32 may(5, 15, 2025);

std::unique_ptr<CPaycheck> Open(std::uint32_t trans) {
    std::unique_ptr<CPaycheck> check;
    EXPECT_GE(CPaycheck::Create(trans, std::make_unique<TXNConfirm>(), check), 0);
    return check;
}

struct Checks : Company {
    CCalcPayItem* Add(CPaycheck& check, std::int32_t kind, std::uint32_t item, std::int64_t amount) const {
        CCalcPayItem* line = check.NewPayLine(kind);
        line->SetPayItem(CCPayItem(static_cast<std::int32_t>(item)));
        line->amount = BalFromCents(amount);
        return line;
    }
    std::unique_ptr<CPaycheck> New(DateType32 date) const {
        std::unique_ptr<CPaycheck> check = Open(0);
        check->SetPayee(CName(static_cast<std::int32_t>(employee)));
        check->SetAccount(CAccnt(static_cast<std::int32_t>(bank)));
        check->SetDate(date);
        Add(*check, CPaycheck::salaryLines, salary, 100'000);
        Add(*check, CPaycheck::taxLines, federalTax, -15'000);
        Add(*check, CPaycheck::taxLines, companyTax, 1'450)->wageBase = BalFromCents(100'000);
        Add(*check, CPaycheck::otherLines, pension, 2'000);
        Add(*check, CPaycheck::depositLines, deposit, -20'000);
        return check;
    }
};

TEST_F(Checks, APaycheckKeepsNothingOfOneThatWasReadBefore) {
    std::unique_ptr<CPaycheck> check = New(may);
    ASSERT_EQ(check->Save(), 0);
    const std::uint32_t trans = check->GetRecNum();
    check = nullptr;
    check = Open(trans);
    CCalcPayItem* line = check->GetPayLine(CPaycheck::salaryLines, 0);
    line->mark = 1;
    line->limit = BalFromCents(1);
    line->customerJob.SetName("Not saved");
    ASSERT_TRUE(line->AcquireWriteLock());
    check = nullptr;
    CCPayItem item(static_cast<std::int32_t>(salary));
    item.SetName("Renamed");
    ASSERT_TRUE(item.Save());

    check = Open(trans);
    line = check->GetPayLine(CPaycheck::salaryLines, 0);
    EXPECT_EQ(line->GetName(), "Renamed");
    EXPECT_FALSE(line->HoldsWriteLock());
    EXPECT_EQ(line->mark, 0);
    EXPECT_FALSE(line->limit.IsNonZero());
    EXPECT_EQ(line->customerJob.GetName(), "");
}

TEST_F(Checks, APaycheckToReadHasAllPayLinesButNeverChanges) {
    const std::unique_ptr<CPaycheck> check = New(may);
    ASSERT_EQ(check->Save(), 0);
    const std::uint32_t trans = check->GetRecNum();
    const std::unique_ptr<CTransaction> read = CTransaction::CreateToRead(trans);
    auto* const toRead = dynamic_cast<CPaycheck*>(read.get());
    ASSERT_TRUE(toRead);
    EXPECT_EQ(toRead->GetAmount(), check->GetAmount());
    for (const std::int32_t kind :
         {CPaycheck::salaryLines, CPaycheck::taxLines, CPaycheck::otherLines, CPaycheck::depositLines}) {
        ASSERT_EQ(toRead->GetNumPayLines(kind), check->GetNumPayLines(kind));
        for (std::int32_t n = 0; n < check->GetNumPayLines(kind); ++n)
            EXPECT_EQ(toRead->GetPayLine(kind, n)->amount, check->GetPayLine(kind, n)->amount);
    }
    toRead->GetPayLine(CPaycheck::salaryLines, 0)->amount = BalFromCents(1);
    toRead->SetDate({6, 1, 2025});
    EXPECT_FALSE(toRead->AcquireWriteLock());
    EXPECT_LT(toRead->Save(), 0);
    EXPECT_LT(toRead->Delete(), 0);
    EXPECT_EQ(Open(trans)->GetDate(), may);
    EXPECT_EQ(ReadStored(trans).GetNumTargets(), 7); // with the minor lines of both company-paid items
    EXPECT_FALSE(CTransaction::CreateToRead(0) || CTransaction::CreateToRead(trans + 1));
}

TEST_F(Checks, NewPaycheckIsBookedByThePairRule) {
    std::unique_ptr<CPaycheck> check = New(may);
    EXPECT_EQ(check->GetEditState(), CTransaction::NeverRecorded);
    EXPECT_EQ(check->GetAmount(), BalFromCents(-65'000)); // before it is saved
    EXPECT_EQ(check->GetNetAmount(), BalFromCents(65'000));
    ASSERT_EQ(check->Save(), 0);
    EXPECT_EQ(check->GetEditState(), CTransaction::Recorded);
    EXPECT_FALSE(check->HoldsWriteLock());

    const TransTag stored = ReadStored(check->GetRecNum());
    EXPECT_EQ(SumOf(stored), 0);
    EXPECT_TRUE(HasDirectDepositTarget(stored));
    std::vector<std::tuple<std::uint32_t, int, int, std::int64_t, std::uint32_t>> lines;
    for (std::int32_t i = 0; i <= stored.GetNumTargets(); ++i) {
        const LineRecord& line = stored.GetTarget(i)->Fields();
        EXPECT_EQ(line.name, employee);
        lines.emplace_back(line.payItem, line.major, line.minor, line.amount.value, line.account);
    }
    const std::uint32_t expense = Special(PayrollExpenses), liability = Special(PayrollLiabilities);
    EXPECT_EQ(lines, (decltype(lines){{0u, 0, 0, -65'000, bank},
                                      {salary, 0, 0, 100'000, expense},
                                      {federalTax, 0, 0, -15'000, liability},
                                      {companyTax, 1, 0, 1'450, expense},
                                      {companyTax, 0, 1, -1'450, liability},
                                      {pension, 1, 0, 2'000, expense},
                                      {pension, 0, 1, -2'000, liability},
                                      {deposit, 0, 0, -20'000, liability}}));
    EXPECT_EQ(stored.GetTarget(3)->GetWageBase(), stored.GetTarget(4)->GetWageBase());
}

TEST_F(Checks, ChangesAfterTheFirstBookingAreSavedToo) {
    std::unique_ptr<CPaycheck> check = New(may);
    EXPECT_EQ(check->GetAmount(), BalFromCents(-65'000));
    check->GetPayLine(CPaycheck::salaryLines, 0)->amount = BalFromCents(90'000);
    ASSERT_EQ(check->Save(), 0);
    EXPECT_EQ(ReadStored(check->GetRecNum()).GetTarget(0)->GetAmount(), BalFromCents(-55'000));
}

TEST_F(Checks, LineWhoseItemCannotBeReadIsNotBookedAsSomethingElse) {
    std::unique_ptr<CPaycheck> check = New(may);
    CCalcPayItem* line = check->NewPayLine(CPaycheck::otherLines);
    line->amount = BalFromCents(500);
    Refuse(StoreOperation::Read, {.table = PayItemRecord::Table().Core().Name(), .record = pension}, -1);
    line->SetPayItem(CCPayItem(static_cast<std::int32_t>(pension)));
    EXPECT_LT(check->Save(), 0);
    EXPECT_EQ(TransTable().Count(), 0u);
    ClearRefusals();
    ASSERT_EQ(check->Save(), 0);
    EXPECT_EQ(ReadStored(check->GetRecNum()).GetTarget(9)->GetMinorPayItem(), 1);
}

TEST_F(Checks, AChangeIsSavedEvenIfItsAccountCannotBeReadAtFirst) {
    std::unique_ptr<CPaycheck> check = New(may);
    EXPECT_EQ(check->GetAmount(), BalFromCents(-65'000));
    check->GetPayLine(CPaycheck::depositLines, 0)->amount = BalFromCents(-30'000);
    Refuse(StoreOperation::Read, {.table = "account"});
    ASSERT_EQ(check->Save(), 0);
    EXPECT_FALSE(HasRefusals());
    EXPECT_EQ(ReadStored(check->GetRecNum()).GetTarget(0)->GetAmount(), BalFromCents(-55'000));
}

TEST_F(Checks, LockHeldTwiceInOneProcessLosesNothing) {
    std::unique_ptr<CPaycheck> check = New(may);
    ASSERT_TRUE(check->AcquireWriteLock());
    ASSERT_EQ(check->Save(), 0);
    CTargChange change(0);
    change.StartExclusiveMode(check->GetLine(0)->GetRecNum())->SetPayrollEverSent(1);
    ASSERT_TRUE(change.EndWithoutRippleOnAccnts());
    check->SetMemo("sent");
    ASSERT_EQ(check->Save(), 0);
    EXPECT_EQ(ReadStored(check->GetRecNum()).GetTarget(0)->GetPayrollEverSent(), 1);
    EXPECT_EQ(ReadStored(check->GetRecNum()).GetTarget(0)->GetStrMemo(), "sent");
}

TEST_F(Checks, LinesAreReturnedByKind) {
    std::unique_ptr<CPaycheck> check = New(may);
    ASSERT_EQ(check->Save(), 0);
    check = Open(check->GetRecNum());
    EXPECT_EQ(check->GetNumPayLines(CPaycheck::salaryLines), 1);
    EXPECT_EQ(check->GetNumPayLines(CPaycheck::taxLines), 2);
    EXPECT_EQ(check->GetNumPayLines(CPaycheck::otherLines), 1);
    EXPECT_EQ(check->GetNumPayLines(CPaycheck::depositLines), 1);
    EXPECT_EQ(check->GetPayLine(CPaycheck::taxLines, 1)->amount, BalFromCents(1'450));
    EXPECT_EQ(check->GetPayLine(CPaycheck::taxLines, 2), nullptr);
    CCalcList& companyTaxes = check->GetCalcList(CPaycheck::companyTaxList);
    EXPECT_EQ(companyTaxes.First(), check->GetPayLine(CPaycheck::taxLines, 1));
    EXPECT_EQ(companyTaxes.Next(), nullptr);
    EXPECT_EQ(check->GetIncomeSubjectToTax(*companyTaxes.First()), BalFromCents(100'000));
}

TEST_F(Checks, MarksAndMemosNeverRebook) {
    // Booked by hand, in ways that the pair rule would not choose.
    TransTag odd = Paycheck(may);
    odd.GetTarget(0)->SetAllAmounts(BalFromCents(-1));
    odd.GetTarget(1)->Fields().account = bank;
    const std::uint32_t number = StoreTrans(odd);
    const TransTag before = ReadStored(number);

    std::unique_ptr<CPaycheck> check = Open(number);
    EXPECT_EQ(check->GetNumPayLines(CPaycheck::taxLines), 2); // read, not changed
    check->SetPayrollServiceID(57);
    check->SetOnlineState(ONLINE_TO_SEND);
    check->SetMemo("Direct deposit");
    ASSERT_EQ(check->Save(), 0);

    const TransTag after = ReadStored(number);
    EXPECT_EQ(after.GetTarget(0)->GetPayrollServiceID(), 57u);
    for (std::int32_t i = 0; i <= before.GetNumTargets(); ++i) {
        LineRecord line = after.GetTarget(i)->Fields();
        if (i == 0) line.memo.clear();
        EXPECT_EQ(after.GetTarget(i)->GetRecNum(), before.GetTarget(i)->GetRecNum());
        EXPECT_TRUE(LineTable().Equal(before.GetTarget(i)->Fields(), line)) << i;
    }
}

TEST_F(Checks, ChangedLineIsRebookedAndBalanced) {
    std::unique_ptr<CPaycheck> check = New(may);
    ASSERT_EQ(check->Save(), 0);
    const TransTag before = ReadStored(check->GetRecNum());
    check->GetPayLine(CPaycheck::taxLines, 1)->amount = BalFromCents(1'500);
    check->GetPayLine(CPaycheck::salaryLines, 0)->amount = BalFromCents(110'000);
    EXPECT_EQ(check->GetAmount(), BalFromCents(-75'000));
    EXPECT_EQ(check->GetTEditHandle()->GetTrans()->GetTarget(4)->GetAmount(), BalFromCents(-1'500));
    EXPECT_EQ(check->GetTEditHandle()->GetStoredTrans()->GetTarget(4)->GetAmount(), BalFromCents(-1'450));
    ASSERT_EQ(check->Save(), 0);
    const TransTag after = ReadStored(check->GetRecNum());
    EXPECT_EQ(SumOf(after), 0);
    EXPECT_EQ(after.GetNumTargets(), before.GetNumTargets());
    for (std::int32_t i = 0; i <= after.GetNumTargets(); ++i) {
        EXPECT_EQ(after.GetTarget(i)->GetRecNum(), before.GetTarget(i)->GetRecNum());
    }
    // A line that is no longer a pair loses its minor line.
    check->GetPayLine(CPaycheck::otherLines, 0)->SetPayItem(CCPayItem(static_cast<std::int32_t>(federalTax)));
    ASSERT_EQ(check->Save(), 0);
    EXPECT_EQ(ReadStored(check->GetRecNum()).GetNumTargets(), before.GetNumTargets() - 1);
    EXPECT_EQ(SumOf(ReadStored(check->GetRecNum())), 0);
}

TEST_F(Checks, TwoUsersOfOnePaycheckLoseNothing) {
    std::unique_ptr<CPaycheck> mine = New(may);
    ASSERT_EQ(mine->Save(), 0);
    std::unique_ptr<CPaycheck> theirs = Open(mine->GetRecNum());
    mine->SetMemo("mine");
    theirs->SetDocument("1001");
    theirs->GetPayLine(CPaycheck::salaryLines, 0)->amount = BalFromCents(120'000);
    ASSERT_EQ(theirs->Save(), 0);
    CCalcPayItem* salaryLine = mine->GetPayLine(CPaycheck::salaryLines, 0);
    ASSERT_TRUE(mine->AcquireWriteLock());
    EXPECT_EQ(salaryLine->amount, BalFromCents(120'000));
    ASSERT_EQ(mine->Save(), 0);
    EXPECT_TRUE(mine->HoldsWriteLock());
    const TransTag stored = ReadStored(mine->GetRecNum());
    EXPECT_EQ(stored.GetTarget(0)->GetStrMemo(), "mine");
    EXPECT_EQ(stored.GetTarget(0)->GetDocument(), "1001");
    EXPECT_EQ(stored.GetTarget(0)->GetAmount(), BalFromCents(-85'000));
}

// A window has held the lock since before a send. The check was sent meanwhile, so marking it again must be stored.
TEST_F(Checks, MarkSetUnderALockFromBeforeASendIsStored) {
    const auto open = [](std::uint32_t record) {
        std::unique_ptr<CLiabilityCheck> check;
        EXPECT_GE(CLiabilityCheck::Create(record, nullptr, check), 0);
        return check;
    };
    const auto created = open(0);
    created->SetOnlineState(ONLINE_TO_SEND);
    ASSERT_EQ(created->Save(), 0);
    const auto window = open(created->GetRecNum()), send = open(created->GetRecNum());
    ASSERT_TRUE(window->AcquireWriteLock());
    send->SetOnlineState(ONLINE_SENT);
    ASSERT_EQ(send->Save(), 0);
    ASSERT_TRUE(window->AcquireWriteLock());
    window->SetOnlineState(ONLINE_TO_SEND);
    ASSERT_EQ(window->Save(), 0);
    EXPECT_EQ(open(created->GetRecNum())->GetOnlineState(), ONLINE_TO_SEND);
}

// Saving a paycheck that was read before an item merge and a bulk reset of its mark must undo neither.
TEST_F(Checks, StaleObjectDoesNotUndoBulkChanges) {
    std::unique_ptr<CPaycheck> check = New(may);
    check->SetOnlineState(ONLINE_TO_SEND);
    ASSERT_EQ(check->Save(), 0);
    const CCPayItem wrong(static_cast<std::int32_t>(pension));
    const CCPayItem kept(static_cast<std::int32_t>(AddItem("Pension", ContributionItem, false)));
    const ListLockHolder items(EdListLockList(EdListTypeToList(payItemList)));
    ASSERT_EQ(EdListDoMerge(wrong, kept), 0);
    const std::unique_ptr<DQE::IDBDynamicCannedQuery> reset(
        DQE::DQEFactory::GetDQECannedObject(nullptr, "ResetOnlineState_Paychecks"));
    reset->SetParameter("paramDateBefore", "2026-01-01");
    ASSERT_TRUE(reset->Execute().Succeeded());

    check->SetDocument("1001");
    ASSERT_EQ(check->Save(), 0);
    const TransTag stored = ReadStored(check->GetRecNum());
    EXPECT_EQ(stored.GetTarget(0)->GetDocument(), "1001");
    EXPECT_EQ(stored.GetTarget(0)->GetOnlineState(), ONLINE_NOT_TO_SEND);
    EXPECT_TRUE(stored.GetTarget(5)->GetPayItem() == kept);
    EXPECT_TRUE(stored.GetTarget(6)->GetPayItem() == kept);
}

TEST_F(Checks, MergeFailsWhileAnAffectedTransactionIsLocked) {
    std::unique_ptr<CPaycheck> check = New(may);
    ASSERT_EQ(check->Save(), 0);
    const CCPayItem wrong(static_cast<std::int32_t>(pension));
    const CCPayItem kept(static_cast<std::int32_t>(AddItem("Pension", ContributionItem, false)));
    const ListLockHolder items(EdListLockList(EdListTypeToList(payItemList)));
    Refuse(StoreOperation::Lock, {.record = check->GetRecNum(), .lock = LockKind::Transaction});
    EXPECT_LT(EdListDoMerge(wrong, kept), 0);
    EXPECT_TRUE(ReadStored(check->GetRecNum()).GetTarget(5)->GetPayItem() == wrong);
    EXPECT_EQ(EdListDoMerge(wrong, kept), 0);
}

TEST_F(Checks, NoMoneyGetsIntoAPaycheckThatWasVoidedMeanwhile) {
    std::unique_ptr<CPaycheck> voided = New(may);
    ASSERT_EQ(voided->Save(), 0);
    const std::uint32_t number = voided->GetRecNum();
    const auto raised = Open(number), extended = Open(number), noted = Open(number);
    raised->GetPayLine(CPaycheck::salaryLines, 0)->amount = BalFromCents(120'000);
    Add(*extended, CPaycheck::otherLines, pension, 500);
    noted->GetPayLine(CPaycheck::salaryLines, 0)->memo = "May";
    ASSERT_EQ(voided->Void(), 0);
    ASSERT_EQ(voided->Save(), 0);

    EXPECT_LT(raised->Save(), 0);
    EXPECT_LT(extended->Save(), 0);
    EXPECT_EQ(noted->Save(), 0);
    const TransTag stored = ReadStored(number);
    EXPECT_TRUE(SourceTargIsVoid(*stored.GetTarget(0)));
    EXPECT_EQ(stored.GetTarget(1)->GetStrMemo(), "May");
    for (std::int32_t i = 0; i <= stored.GetNumTargets(); ++i) EXPECT_EQ(stored.GetTarget(i)->GetAmount().value, 0);
}

TEST_F(Checks, SendMarkIsNotLostToAnotherUsersSend) {
    std::unique_ptr<CPaycheck> mine = New(may);
    mine->SetOnlineState(ONLINE_TO_SEND);
    ASSERT_EQ(mine->Save(), 0);
    const auto send = Open(mine->GetRecNum());
    mine->SetOnlineState(ONLINE_TO_SEND);
    mine->SetMemo("");
    send->SetOnlineState(ONLINE_SENT);
    send->SetPayrollEverSent(1);
    send->SetMemo("sent");
    ASSERT_EQ(send->Save(), 0);
    ASSERT_EQ(mine->Save(), 0);
    const auto stored = Open(mine->GetRecNum());
    EXPECT_EQ(stored->GetOnlineState(), ONLINE_TO_SEND);
    EXPECT_EQ(stored->GetMemo(), nullptr);
    EXPECT_EQ(stored->GetPayrollEverSent(), 1);
}

TEST_F(Checks, RollbackLeavesObjectsAsAFailedSaveDoes) {
    const auto changed = New(may), created = New(may);
    ASSERT_EQ(changed->Save(), 0);
    {
        RollbackOnExit aborted;
        changed->GetPayLine(CPaycheck::salaryLines, 0)->amount = BalFromCents(90'000);
        Add(*changed, CPaycheck::otherLines, pension, 500);
        ASSERT_EQ(changed->Save(), 0);
        const auto other = Open(changed->GetRecNum());
        other->SetDocument("rolled back");
        ASSERT_EQ(other->Save(), 0);
        ASSERT_TRUE(changed->AcquireWriteLock() && created->AcquireWriteLock());
        ASSERT_EQ(created->Save(), 0);
        changed->ReleaseWriteLock();
    }
    EXPECT_EQ(created->GetRecNum(), 0u);
    EXPECT_EQ(created->GetEditState(), CTransaction::NeverRecorded);
    EXPECT_TRUE(HeldLocks().empty());
    const auto later = New(DateType32(6, 15, 2025)); // reuses the numbers that the rollback freed
    ASSERT_EQ(later->Save(), 0);
    const auto other = Open(changed->GetRecNum());
    other->GetPayLine(CPaycheck::taxLines, 0)->amount = BalFromCents(-10'000);
    ASSERT_EQ(other->Save(), 0);

    ASSERT_EQ(changed->Save(), 0);
    ASSERT_EQ(created->Save(), 0);
    EXPECT_EQ(TransTable().Count(), 3u);
    EXPECT_EQ(ReadStored(later->GetRecNum()).GetMaster()->GetDate(), DateType32(6, 15, 2025));
    EXPECT_EQ(ReadStored(created->GetRecNum()).GetNumTargets(), 7);
    const TransTag stored = ReadStored(changed->GetRecNum());
    EXPECT_EQ(stored.GetNumTargets(), 9);
    EXPECT_EQ(stored.GetTarget(0)->GetAmount(), BalFromCents(-60'000));
    EXPECT_EQ(stored.GetTarget(0)->GetDocument(), "");
    EXPECT_EQ(SumOf(stored), 0);
}

TEST_F(Checks, YearToDateComesFromEarlierPaychecksUnlessSet) {
    ASSERT_EQ(New(DateType32(12, 15, 2024))->Save(), 0);
    ASSERT_EQ(New(DateType32(4, 15, 2025))->Save(), 0);
    ASSERT_EQ(New(DateType32(6, 15, 2025))->Save(), 0);
    std::unique_ptr<CPaycheck> check = New(may);
    check->GetPayLine(CPaycheck::taxLines, 0)->ytdBefore = BalFromCents(-99);
    ASSERT_EQ(check->Save(), 0);
    check = Open(check->GetRecNum());
    EXPECT_EQ(check->GetPayLine(CPaycheck::salaryLines, 0)->ytdBefore, BalFromCents(100'000));
    EXPECT_EQ(check->GetPayLine(CPaycheck::taxLines, 0)->ytdBefore, BalFromCents(-99));
    EXPECT_EQ(check->GetPayLine(CPaycheck::taxLines, 1)->ytdBefore, BalFromCents(1'450)); // the pair counts once
}

TEST_F(Checks, VoidKeepsTheLinesAndClearsTheirAmounts) {
    std::unique_ptr<CPaycheck> check = New(may);
    ASSERT_EQ(check->Save(), 0);
    ASSERT_EQ(check->Void(), 0);
    EXPECT_EQ(check->GetPayLine(CPaycheck::salaryLines, 0)->amount, BalFromCents(0));
    EXPECT_FALSE(check->GetTEditHandle()->GetStoredTrans()->GetMaster()->Fields().isVoid);
    ASSERT_EQ(check->Save(), 0);
    const TransTag stored = ReadStored(check->GetRecNum());
    EXPECT_EQ(stored.GetNumTargets(), 7);
    EXPECT_TRUE(SourceTargIsVoid(*stored.GetTarget(0)));
    for (std::int32_t i = 0; i <= 7; ++i) {
        EXPECT_FALSE(stored.GetTarget(i)->GetAmount().IsNonZero());
        EXPECT_FALSE(stored.GetTarget(i)->GetWageBase().IsNonZero());
    }
}

TEST_F(Checks, DeletedPaycheckStaysReadableButCannotBeSaved) {
    std::unique_ptr<CPaycheck> check = New(may);
    EXPECT_LT(check->Delete(), 0); // never recorded
    ASSERT_EQ(check->Save(), 0);
    const std::uint32_t number = check->GetRecNum();
    ASSERT_TRUE(check->AcquireWriteLock());
    EXPECT_EQ(check->Delete(), 0);
    EXPECT_FALSE(check->HoldsWriteLock());
    EXPECT_EQ(check->GetRecNum(), number);
    EXPECT_EQ(check->GetPayLine(CPaycheck::salaryLines, 0)->amount, BalFromCents(100'000));
    EXPECT_LT(check->Save(), 0);
    EXPECT_EQ(TransTable().Count(), 0u);
}

TEST_F(Checks, RefusedLockLoadAndSave) {
    std::unique_ptr<CPaycheck> check = New(may);
    ASSERT_EQ(check->Save(), 0);
    const std::uint32_t number = check->GetRecNum();
    check->SetMemo("changed");

    Refuse(StoreOperation::Lock, {.record = number, .lock = LockKind::Transaction}, 2);
    LockReturnInfoType info;
    EXPECT_FALSE(check->AcquireWriteLock(&info));
    EXPECT_EQ(info.lockStatus, RECORD_IN_USE);
    EXPECT_LT(check->Save(), 0);
    Refuse(StoreOperation::Write, {.table = "trans", .record = number});
    EXPECT_LT(check->Save(), 0);
    EXPECT_EQ(ReadStored(number).GetTarget(0)->GetStrMemo(), "");
    EXPECT_FALSE(check->HoldsWriteLock());
    EXPECT_EQ(check->Save(), 0); // the change is still there
    EXPECT_EQ(ReadStored(number).GetTarget(0)->GetStrMemo(), "changed");

    std::unique_ptr<CPaycheck> none;
    Refuse(StoreOperation::Read, {.table = "trans", .record = number});
    EXPECT_LT(CPaycheck::Create(number, std::make_unique<TXNConfirm>(), none), 0);
    EXPECT_LT(CPaycheck::Create(4711, std::make_unique<TXNConfirm>(), none), 0);
    EXPECT_EQ(none, nullptr);
}

TEST_F(Checks, EachViewHasItsClass) {
    const auto make = [&](TViewType view, std::int32_t kind) {
        TransTag trans = Paycheck(may);
        trans.GetMaster()->Fields().view = view;
        trans.GetMaster()->Fields().recordKind = kind;
        std::unique_ptr<CTransaction> created;
        EXPECT_GE(CTransaction::Create(StoreTrans(trans), std::make_unique<TXNConfirm>(), created), 0);
        EXPECT_EQ(created->GetView(), view);
        return created;
    };
    EXPECT_TRUE(dynamic_cast<CPaycheck*>(make(TVIEW_PAYCHECK, 0).get()));
    EXPECT_TRUE(dynamic_cast<CBeginBal*>(make(TVIEW_BEGINBALCHECK, 0).get()));
    EXPECT_TRUE(dynamic_cast<CLiabilityCheck*>(make(TVIEW_EFPLIABCHECK, 0).get()));
    EXPECT_TRUE(dynamic_cast<CLiabilityAdjust*>(make(TVIEW_CARRYOVER, 0).get()));
    EXPECT_TRUE(dynamic_cast<CLiabilityAdjust*>(make(TVIEW_PRIORPMT, 0).get()));
    EXPECT_TRUE(dynamic_cast<CLiabilityRefund*>(make(TVIEW_REFUNDCHECK, 0).get()));
    EXPECT_TRUE(dynamic_cast<CCheck*>(make(TVIEW_NONE, RECKIND_CHECK).get()));
    EXPECT_FALSE(dynamic_cast<CCheck*>(make(TVIEW_NONE, RECKIND_BILLPMTCHECK).get()));

    char name[112];
    CPaycheck::GetClassNameA(name);
    EXPECT_EQ(make(TVIEW_PAYCHECK, 0)->IsClass(name), 0);
    EXPECT_LT(make(TVIEW_BEGINBALCHECK, 0)->IsClass(name), 0);
    std::unique_ptr<CPaycheck> other;
    EXPECT_LT(CPaycheck::Create(make(TVIEW_BEGINBALCHECK, 0)->GetRecNum(), std::make_unique<TXNConfirm>(), other), 0);
}

TEST_F(Checks, VoidedVendorPaymentIsCancelledEvenIfItSeemsUnsent) {
    struct Case {
        std::int32_t status;
        std::int32_t statusAfter;
        bool stillByService;
    };
    for (const Case& c : {Case{VendorDepositToSend, VendorDepositVoidToSend, true},
                          Case{VendorDepositFeeCheck, VendorDepositFeeCheck, true},
                          Case{VendorDepositSent, VendorDepositVoidToSend, true}}) {
        std::unique_ptr<CCheck> check;
        ASSERT_GE(CCheck::Create(0, std::make_unique<TXNConfirm>(), check), 0);
        check->SetVendorDirectDeposit(true);
        check->SetDirectDepositStatus(c.status);
        check->AddLine()->SetAllAmounts(BalFromCents(2'500));
        ASSERT_EQ(check->Save(), 0);
        EXPECT_EQ(check->GetAmount(), BalFromCents(-2'500));
        EXPECT_EQ(check->Void(), 0);
        EXPECT_EQ(check->GetDirectDepositStatus(), c.statusAfter);
        EXPECT_EQ(check->GetVendorDirectDeposit(), c.stillByService);
    }
}

TEST_F(Checks, PaymentIsFoundByItsFilingNumber) {
    std::unique_ptr<CLiabilityCheck> check;
    ASSERT_GE(CLiabilityCheck::Create(0, nullptr, check), 0);
    check->SetEfpServerId(31);
    ASSERT_EQ(check->Save(), 0);
    std::uint32_t found = 1;
    EXPECT_EQ(CLiabilityCheck::GetTransactionByEfpServerId(0, found), 0);
    EXPECT_EQ(found, 0u);
    EXPECT_EQ(CLiabilityCheck::GetTransactionByEfpServerId(31, found), 0);
    EXPECT_EQ(found, check->GetRecNum());
}
} // namespace
