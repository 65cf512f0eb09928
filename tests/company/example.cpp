// The example companies: their transactions balance, and they have employees and payments of every kind.
#include "tests/fixture/fixture.h"

#include "app/example/example.h"
#include "host/hostbase/query.h"
#include "host/journalengine/transtag.h"
#include "host/ledgerentries/payitem.h"
#include "host/recordstore/lists.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/refuse.h"
#include "host/wagecalc/employee.h"

#include <map>
#include <set>

namespace {

// Returns the record number of each payroll transaction.
std::vector<std::uint32_t> Transactions() {
    DQEWrapper query;
    query.SetTransForPayroll();
    query.SetSelect(Col::Transaction);
    query.SetStatement(Col::IsOwnLine, SelectOp::Equal, true);
    EXPECT_TRUE(query.DoQuery().Succeeded());
    std::vector<std::uint32_t> found;
    for (bool row = query.First(); row; row = query.Next()) found.push_back(query.GetTransPtrType(0));
    return found;
}

} // namespace

TEST_F(BakeryTest, EveryTransactionAddsUpToTheCent) {
    const std::vector<std::uint32_t> all = Transactions();
    ASSERT_GT(all.size(), 40u);
    std::set<TViewType> views;
    for (const std::uint32_t number : all) {
        TransTag trans;
        ASSERT_TRUE(TransTag::ReadTrans(number, &trans));
        std::int64_t sum = 0;
        for (std::int32_t i = 0; i <= trans.GetNumTargets(); ++i) sum += trans.GetTarget(i)->GetAmount().value;
        EXPECT_EQ(sum, 0) << "transaction " << number;
        views.insert(trans.GetTarget(0)->GetView());
    }
    EXPECT_EQ(views, (std::set<TViewType>{
                         TVIEW_PAYCHECK, TVIEW_LIABCHECK, TVIEW_BEGINBALCHECK, TVIEW_LIABADJUST, TVIEW_REFUNDCHECK}));
}

TEST_F(BakeryTest, HasPeopleAndItemsOfEveryKind) {
    std::int32_t active = 0, inactive = 0, released = 0, deposit = 0, check = 0;
    EdListViewIter people(GetNameListPtr(), EmployeeView, ShowInactive);
    CPayrollEmployee employee;
    for (people.First(employee); employee.IsValid(); people.Next(employee)) {
        const bool left = VXPEmpHasBeenReleased(employee);
        ++(left ? released : employee.GetIsHidden() ? inactive : active);
        ++(employee.GetUseDirDep() ? deposit : check);
    }
    EXPECT_EQ(people.GetTotal(), 8);
    EXPECT_TRUE(active > 0 && inactive > 0 && released > 0 && deposit > 0 && check > 0);

    std::set<std::int16_t> types;
    EdListViewIter items(GetPayItemListPtr(), AllRecordsView, ShowInactive);
    CCPayItem item;
    for (items.First(item); item.IsValid(); items.Next(item)) types.insert(item.GetPayItemType());
    EXPECT_EQ(types.size(), 13u);
}

TEST_F(PayrollTest, NewestPayrollIsAWeekAheadAndPaycheckCountFollowsTheSize) {
    StopClockAt({3, 12, 2026});
    example::MakeBakery(":memory:", {.employees = 20, .payDates = 10});
    DQEWrapper query;
    query.SetTrans(RowKind::Paychecks);
    query.SetSelect(Col::Date, DQE::Largest);
    query.SetSelect(Col::Transaction, DQE::Count);
    ASSERT_TRUE(query.DoQuery().Succeeded());
    ASSERT_TRUE(query.First());
    EXPECT_EQ(query.GetDateType(0), DateType32(3, 19, 2026));
    EXPECT_GT(query.GetInt(1), 150);
}

TEST(ExampleCompany, IsNotMadeWithARecordMissing) {
    Refuse(StoreOperation::Write, {.table = "class"});
    EXPECT_THROW(example::MakeGarage(":memory:"), StoreError);
    CompanyFile::Close();
}
