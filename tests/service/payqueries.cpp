#include "service/payqueries.h"

#include "app/host/host.h"
#include "host/commandhub/runner.h"
#include "host/hostbase/query.h"
#include "host/journalengine/lists.h"
#include "host/journalengine/store.h"
#include "host/journalengine/transtag.h"
#include "host/ledgerentries/account.h"
#include "host/ledgerentries/payitem.h"
#include "host/recordstore/lists.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/filemgr.h"
#include "service/servicerecordchange.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"

namespace {

class PayrollQueries : public PayrollTest {
public:
    PayrollQueries() {
        CompanyFile::Create(":memory:");
        host::CompanyIsOpen();
    }
    static void StoreVendorPayment(std::int32_t recordKind, DateType32 date, std::int32_t status, bool deposit = true) {
        TransTag trans;
        TransRecord& head = trans.AddTarget().Head();
        head.recordKind = recordKind;
        head.date = date;
        head.vendorDirectDeposit = deposit;
        head.directDepositStatus = status;
        ASSERT_NE(StoreTrans(trans), 0u);
    }
    static void StorePayroll(DateType32 date, TViewType view = TVIEW_PAYCHECK) {
        TransTag trans;
        TargType& line = trans.AddTarget();
        line.Head().view = view;
        line.SetDate(date);
        ASSERT_NE(StoreTrans(trans), 0u);
    }
};

TEST_F(PayrollQueries, VendorPaymentsWaitUntilTheyAreDue) {
    const DateType32 today = GetSystemDate(), tomorrow = DateAdd(today, 1);
    for (const std::int32_t status : {VendorDepositSent, VendorDepositFeeCheck})
        StoreVendorPayment(RECKIND_CHECK, today, status);
    StoreVendorPayment(RECKIND_CHECK, today, VendorDepositToSend, false);
    EXPECT_EQ(ExistPendingDD4VChecks(), 0);
    EXPECT_EQ(NumberOfPendingDD4VChecks(), 0);
    StoreVendorPayment(RECKIND_CHECK, tomorrow, VendorDepositToSend);
    StoreVendorPayment(RECKIND_CHECK, tomorrow, VendorDepositToSend);
    EXPECT_EQ(ExistPendingDD4VChecks(), 0);
    EXPECT_EQ(NumberOfPendingDD4VChecks(), 2);
    StoreVendorPayment(RECKIND_BILLPMTCHECK, today, VendorDepositVoidToSend);
    EXPECT_EQ(ExistPendingDD4VChecks(), 1);
    EXPECT_EQ(NumberOfPendingDD4VChecks(), 3);
    FailQuery(QueryFailure::Fails);
    EXPECT_EQ(NumberOfPendingDD4VChecks(), 1); // the query for checks failed
}

TEST_F(PayrollQueries, PayrollDatesSpanAllKinds) {
    DateType32 date(7, 7, 2007);
    EXPECT_EQ(GetEarliestPayrollDate(&date) + GetLatestPayrollDate(&date), 0);
    EXPECT_EQ(date, DateType32(7, 7, 2007));
    StorePayroll({3, 1, 2024});
    StorePayroll({5, 1, 2024}, TVIEW_LIABCHECK);
    EXPECT_EQ(GetEarliestPayrollDate(&date), 1);
    EXPECT_EQ(date, DateType32(3, 1, 2024));
    EXPECT_EQ(GetLatestPayrollDate(&date), 1);
    EXPECT_EQ(date, DateType32(5, 1, 2024));

    CCPayItem item(CCPayItem::newRecord);
    item.SetName("Bonus");
    ASSERT_TRUE(item.WriteToDisk(WriteNew));
    TransTag other; // a non-payroll transaction with a payroll item
    other.AddTarget().SetDate({1, 1, 2023});
    other.AddTarget().SetPayItem(item);
    ASSERT_NE(StoreTrans(other), 0u);
    EXPECT_EQ(GetEarliestPayrollDate(&date), 1);
    EXPECT_EQ(date, DateType32(1, 1, 2023));
    DBMgr::TheConnection().kind = DBMgr::OldIndexFile;
    EXPECT_EQ(GetEarliestPayrollDate(&date), 0);
}

TEST_F(PayrollQueries, PayrollWasUsedSinceADate) {
    const DateType32 paid(3, 1, 2024);
    EXPECT_EQ(HasPayrollBeenUsed({1, 1, 2024}), 0);
    StorePayroll(paid);
    EXPECT_EQ(HasPayrollBeenUsed({1, 1, 2024}), 1);
    EXPECT_EQ(HasPayrollBeenUsed(paid), 1);
    EXPECT_EQ(HasPayrollBeenUsed(DateAdd(paid, 1)), 0);
    TransTag deposit;
    deposit.AddTarget().SetDate({6, 1, 2024});
    StoreTrans(deposit);
    EXPECT_EQ(HasPayrollBeenUsed({5, 1, 2024}), 0);
}

TEST_F(PayrollQueries, ServiceItemsNeedALiabilityAccount) {
    EXPECT_FALSE(AnyPayrollItemsExist());
    CAccnt account(CAccnt::newRecord);
    account.SetName("Payroll Liabilities");
    ASSERT_TRUE(account.WriteToDisk(WriteNew));
    EXPECT_EQ(PSIsOnServiceTaxItem(CCPayItem(), 0), 0);
    CCPayItem item(CCPayItem::newRecord);
    item.SetName("Medicare");
    item.SetOnPayrollService(1);
    ASSERT_TRUE(item.WriteToDisk(WriteNew));
    EXPECT_TRUE(AnyPayrollItemsExist());
    EXPECT_EQ(PSIsOnServiceTaxItem(item, 0), 0);
    item.SetLiabilityAccount(account);
    EXPECT_EQ(PSIsOnServiceTaxItem(item, 0), 1);
    EXPECT_EQ(PSIsOnServiceTaxItem(item, 1), 0);
}

using PayrollCompany = GarageTest;

TEST_F(PayrollCompany, CountsActiveAndInactiveEmployees) {
    std::int32_t active = 0, inactive = 0;
    GetEmployeeCount(active, inactive);
    const std::int32_t all = EdListViewIter(EdListTypeToList(nameList), EmployeeView, ShowInactive).GetTotal();
    EXPECT_GT(active, 0);
    EXPECT_EQ(active + inactive, all);
    host::CloseCompany();
    GetEmployeeCount(active, inactive);
    EXPECT_EQ(active + inactive, 0);
}

TEST_F(PayrollCompany, UsageDataIsMarkedBeforeItIsQueried) {
    std::vector<CommandRun> runs;
    WatchCommands(&runs);
    EXPECT_FALSE(ExistPendingUsageDataPaychecks());
    EXPECT_TRUE(runs.empty());
    SetServiceKey("7DISK-0001-01"); // a level that reports usage
    SetFeatureStatus(FeatureUSAGERPT);
    ASSERT_TRUE(ChangeServiceRecord([](auto& record) {
        return record.SetCpUsageDataSubscriptionActivationDate({1, 1, 2025});
    }));
    EXPECT_TRUE(ExistPendingUsageDataPaychecks());
    WatchCommands(nullptr);
    ASSERT_EQ(runs.size(), 1u);
    EXPECT_EQ(runs[0].name, "vxw:process_payroll_usage_data");
    EXPECT_EQ(runs[0].arguments.GetString("scanAndMarkPaychecks"), "true");
}

using TippedCompany = BakeryTest;

TEST_F(TippedCompany, TipsCountForTheTaxesTheyAffect) {
    CCPayItem tips, medicare;
    ASSERT_TRUE(tips.StringToItem("Counter Tips"));
    EdListViewIter items(GetPayItemListPtr(), AllRecordsView, ShowInactive);
    for (items.First(medicare); medicare.IsValid() && !(medicare.IsTax() && tips.AffectsTax(medicare.GetRecNum()));)
        items.Next(medicare);
    ASSERT_TRUE(medicare.IsValid());
    const std::int32_t tax = medicare.GetRecNum();
    EXPECT_TRUE(IsReportedTipsForTax(tips.GetRecNum(), tax));
    EXPECT_FALSE(IsReportedTipsForTax(tax, tips.GetRecNum())); // not a tax
    EXPECT_FALSE(IsReportedTipsForTax(tax, tax));
    EXPECT_FALSE(IsReportedTipsForTax(0, tax));

    DQEWrapper lines;
    lines.SetTrans(RowKind::PaycheckLines);
    lines.SetSelect(Col::Transaction);
    lines.SetSelect(Col::Amount);
    lines.SetStatement(Col::PayItem, SelectOp::Equal, tips.GetRecNum());
    ASSERT_TRUE(lines.DoQuery().Succeeded());
    ASSERT_TRUE(lines.First());
    EXPECT_EQ(GetTipsIncomeSubjectToTax(tax, lines.GetTransPtrType(0)), lines.GetBalType(1, DQE::NoStateColumn));
    FailQuery(QueryFailure::Fails);
    EXPECT_EQ(GetTipsIncomeSubjectToTax(tax, lines.GetTransPtrType(0)), BalType());
}

} // namespace
