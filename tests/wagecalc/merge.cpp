#include "host/journalengine/store.h"
#include "host/recordstore/listactions.h"
#include "host/recordstore/lists.h"
#include "host/storehost/refuse.h"
#include "tests/wagecalc/company.h"

namespace {
using MergeTest = WageTest;
}

TEST_F(MergeTest, EmployeesAndPaycheckLinesGetTheRemainingItem) {
    const CCPayItem wrong = AddItem("City wrong", OtherTaxItem), city = AddItem("City", OtherTaxItem);
    const std::int32_t both = AddEmployee("Bob");
    for (const std::int32_t record : {ann, both}) {
        CPayrollEmployee employee(record);
        employee.EarningsInsert(0);
        employee.SetEarningsPayItem(0, wrong);
        employee.CustomItemsInsert(0);
        employee.SetCustomItemsPayItem(0, wrong);
        employee.LocalItemsInsert(0);
        employee.SetLocalItemsPayItem(0, wrong);
        if (record == both) {
            employee.LocalItemsInsert(0);
            employee.SetLocalItemsPayItem(0, city);
        }
        ASSERT_TRUE(employee.Save());
    }
    TransTag trans;
    trans.SetTotTargets(1);
    trans.GetMaster()->Fields().view = TVIEW_PAYCHECK;
    trans.GetTarget(0)->SetName(CName(ann));
    trans.GetTarget(1)->SetPayItem(wrong);
    const std::uint32_t paycheck = StoreTrans(trans);
    ASSERT_NE(paycheck, 0u);

    const ListLockHolder items(EdListLockList(GetPayItemListPtr()));
    // A user who is editing the employee would save the old item back.
    Refuse(StoreOperation::Lock, {.lock = LockKind::ListElement, .group = nameList});
    EXPECT_LT(EdListDoMerge(wrong, city), 0);
    ASSERT_EQ(EdListDoMerge(wrong, city), 0);
    for (const std::int32_t record : {ann, both}) {
        const CPayrollEmployee employee(record);
        ASSERT_EQ(employee.GetNumLocalItems(), 1);
        EXPECT_TRUE(employee.GetLocalItemsPayItem(0) == city);
        EXPECT_TRUE(employee.GetEarningsPayItem(0) == city && employee.GetCustomItemsPayItem(0) == city);
    }
    TransTag stored;
    ASSERT_TRUE(TransTag::ReadTrans(paycheck, &stored));
    EXPECT_TRUE(stored.GetTarget(1)->GetPayItem() == city);
}
