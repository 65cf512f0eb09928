// Edit buffers, in the order in which a download uses them.
#include "host/entryeditor/tedit.h"
#include "host/journalengine/store.h"
#include "host/ledgerentries/calcpayitem.h"
#include "tests/journalengine/company.h"

namespace {
const DateType32 may(5, 15, 2025);

// Validates, takes the internal locks and records, as callers do.
bool Record(TEditTag* edit) {
    TEditObjIDsTag context;
    return PreValidateTrans(edit, context) >= 0 && TEditGetInternalLocks(edit) &&
           PostValidateTrans(edit, context) >= 0 && edit->GetTrans()->Record(edit);
}

TEST_F(Company, NewTransactionIsRecordedOnce) {
    TEditHolder edit(AllocTEdit(1));
    edit->SetType(TEditTag::newTrans);
    EXPECT_TRUE(edit->GetTrans()->AcquireTransLock(nullptr));
    EXPECT_EQ(edit->GetTrans()->GetNumTargets(), 0);
    EXPECT_EQ(edit->GetStoredTrans(), nullptr);
    TEditObjIDsTag context;
    EXPECT_LT(PreValidateTrans(edit.get(), context), 0); // no view, no date
    *edit->GetTrans() = Paycheck(may);
    ASSERT_TRUE(Record(edit.get()));
    EXPECT_EQ(HeldLocks().size(), 7u); // three accounts, the employee, three items
    EXPECT_EQ(edit->GetStoredTrans()->GetNumTargets(), 4);
    ASSERT_TRUE(Record(edit.get()));
    EXPECT_EQ(TransTable().Count(), 1u);
    edit.reset();
    EXPECT_TRUE(HeldLocks().empty());
}

TEST_F(Company, BufferLockedAfterFillingSeesWhatOthersStored) {
    TransTag trans = Paycheck(may);
    const std::uint32_t number = StoreTrans(trans);
    for (const bool lockFirst : {false, true}) {
        TEditHolder edit(AllocTEdit(1));
        EXPECT_TRUE(!lockFirst || LockTEditForEditing(edit.get()));
        ASSERT_TRUE(FillTEditBuffer(number, edit.get(), TEditTag::existingTrans));
        edit->GetTrans()->GetTarget(1)->SetStrMemo("mine");
        trans.GetTarget(0)->SetDocument(lockFirst ? "2" : "1");
        EXPECT_TRUE(lockFirst || StoreTrans(trans) != 0);
        EXPECT_TRUE(LockTEditForEditing(edit.get()));
        EXPECT_TRUE(edit->GetStoredTrans()->GetTarget(0)->GetReadUnderLock());
        EXPECT_EQ(HeldLocks().size(), 1u);
        EXPECT_EQ(edit->GetTrans()->GetTarget(0)->GetDocument(), "1");
        EXPECT_EQ(edit->GetTrans()->GetTarget(1)->GetStrMemo(), "mine");
        EXPECT_EQ(edit->GetStoredTrans()->GetTarget(1)->GetStrMemo(), "");
    }
    EXPECT_EQ(ReadStored(number).GetTarget(1)->GetStrMemo(), ""); // never recorded
}

TEST_F(Company, FailuresLeaveNoLocksOrBuffers) {
    TransTag trans = Paycheck(may);
    const std::uint32_t number = StoreTrans(trans);
    TEditHolder edit(AllocTEdit(1));
    EXPECT_FALSE(FillTEditBuffer(4711, edit.get(), TEditTag::existingTrans));
    ASSERT_TRUE(FillTEditBuffer(number, edit.get(), TEditTag::existingTrans));
    Refuse(StoreOperation::Lock, {.record = number, .lock = LockKind::Transaction});
    EXPECT_FALSE(LockTEditForEditing(edit.get()));
    Refuse(StoreOperation::Lock, {.record = employee, .lock = LockKind::ListElement});
    EXPECT_FALSE(TEditGetInternalLocks(edit.get()));
    EXPECT_TRUE(HeldLocks().empty());
    RefuseNext("AllocTEdit");
    EXPECT_EQ(AllocTEdit(1), nullptr);
}

TEST_F(Company, LiabilityAdjustmentBooksBothPayers) {
    struct Case {
        std::uint32_t item;
        std::vector<std::int64_t> amounts; // line 0 first
    };
    const Case cases[] = {{federalTax, {500, -500}}, {companyTax, {0, 500, -500}}};
    for (const Case& c : cases) {
        TEditHolder edit(AllocTEdit(1));
        CCalcPayItem item(static_cast<std::int32_t>(c.item));
        item.wageBase = BalFromCents(10'000);
        ASSERT_TRUE(
            AddTargetForLiabAdjust(edit.get(), item, BalFromCents(500), may, "Checkup", false, LIABADJUST_ADJUST));
        ASSERT_TRUE(FinishTransForLiabAdjust(
            edit.get(), CAccnt(), LIABADJUST_ADJUST, may, may, CName(static_cast<std::int32_t>(employee))));
        ASSERT_TRUE(Record(edit.get()));
        const TransTag stored = ReadStored(edit->GetRecNum());
        EXPECT_EQ(stored.GetTarget(0)->GetView(), TVIEW_LIABADJUST);
        std::vector<std::int64_t> amounts;
        for (std::int32_t i = 0; i <= stored.GetNumTargets(); ++i) {
            amounts.push_back(stored.GetTarget(i)->GetAmount().value);
            EXPECT_EQ(stored.GetTarget(i)->Fields().employee, employee);
            EXPECT_EQ(stored.GetTarget(i)->GetWageBase(), BalFromCents(i == 0 ? 0 : 10'000));
        }
        EXPECT_EQ(amounts, c.amounts);
    }
}
} // namespace
