#include "host/wagecalc/yeartodate.h"

#include "host/entryeditor/paylines.h"
#include "host/journalengine/store.h"
#include "host/ledgerentries/calcpayitem.h"
#include "host/postings/paycheck.h"
#include "host/recordstore/listactions.h"
#include "host/recordstore/lists.h"
#include "host/storehost/statement.h"
#include "tests/wagecalc/company.h"

#include <gmock/gmock.h>
#include <unistd.h>

#include <filesystem>

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr DateType32 may{5, 9, 2025}, october{10, 3, 2025}, nextYear{1, 2, 2026};

class YearToDateTest : public WageTest {
public:
    // One line, or a pair for a company-paid tax. The wage base is ten times the amount, and the tips twice.
    static TransTag Store(TViewType view, DateType32 date, std::int32_t employee, const CCPayItem& item,
                          std::int64_t cents) {
        TransTag trans;
        trans.SetTotTargets(0);
        trans.GetMaster()->Fields().view = view;
        trans.GetMaster()->Fields().date = date;
        trans.GetTarget(0)->SetName(CName(employee));
        CCalcPayItem line;
        line.SetPayItem(item);
        line.amount = BalFromCents(cents);
        line.wageBase = BalFromCents(cents * 10);
        line.tipsWageBase = BalFromCents(cents * 2);
        AddItemTargets(trans, line);
        EXPECT_NE(StoreTrans(trans), 0u);
        return trans;
    }

    // Returns the amounts of the stored records, by quarter.
    static std::vector<std::int64_t> Quarters(std::int32_t employee, const CCPayItem& item, DateType32 date = may) {
        Statement records(
            "SELECT amount FROM pay_year WHERE employee = ? AND payItem = ? AND year = ? ORDER BY quarter");
        records.Bind(1, employee).Bind(2, item.GetRecNum()).Bind(3, date.GetYear());
        std::vector<std::int64_t> amounts;
        while (records.Step()) amounts.push_back(records.Int(0));
        return amounts;
    }

    CCPayItem tax = AddItem("Company tax", StateUnemploymentItem, 0);
};

TEST_F(YearToDateTest, AccrualsAreSummedForTheirEmployeeOrTheCompany) {
    Store(TVIEW_PAYCHECK, may, ann, tax, 100);
    Store(TVIEW_BEGINBALCHECK, may, ann, tax, 20);
    Store(TVIEW_CARRYOVER, october, ann, tax, 3);
    Store(TVIEW_LIABCHECK, may, ann, tax, 5000);
    Store(TVIEW_PAYCHECK, may, AddEmployee("Bob"), tax, 6000);
    TransTag adjustment = Store(TVIEW_LIABADJUST, nextYear, 0, tax, 7);
    adjustment.GetTarget(0)->SetThruDate(october);
    ASSERT_NE(StoreTrans(adjustment), 0u);

    EXPECT_THAT(Quarters(ann, tax), ElementsAre(0, 120, 0, 3));
    const CName employee(ann);
    const auto year = VXPayrollStoredYTD::CreateInstance(tax.GetRecNum(), may, &employee, 0);
    EXPECT_TRUE(year.valid);
    EXPECT_THAT(
        (std::array{year.amount.value, year.wageBase.value, year.tipsWageBase.value}), ElementsAre(123, 1230, 246));
    EXPECT_EQ(VXPayrollStoredYTD::CreateInstance(tax.GetRecNum(), may, nullptr, 1).amount.value, 7);
    EXPECT_FALSE(VXPayrollStoredYTD::CreateInstance(tax.GetRecNum(), nextYear, &employee, 0).valid);
    EXPECT_THAT(VXPayrollYTDGetPayItemList(employee, may), ElementsAre(tax.GetRecNum()));
    EXPECT_THAT(VXPayrollYTDGetCompanyPayItemList(may), ElementsAre(tax.GetRecNum()));
    EXPECT_THAT(VXPayrollYTDGetCompanyPayItemList(nextYear), IsEmpty());
}

TEST_F(YearToDateTest, RecordsFollowEveryChangeOfAPaycheck) {
    TransTag paycheck = Store(TVIEW_PAYCHECK, may, ann, tax, 100);
    TransRecord& head = paycheck.GetMaster()->Fields();
    for (const bool draft : {true, false}) {
        head.isDraft = draft;
        ASSERT_NE(StoreTrans(paycheck), 0u);
        EXPECT_EQ(Quarters(ann, tax).size(), draft ? 0u : 4u);
    }

    const std::int32_t bob = AddEmployee("Bob");
    head.date = nextYear;
    paycheck.GetTarget(0)->SetName(CName(bob));
    ASSERT_NE(StoreTrans(paycheck), 0u);
    EXPECT_THAT(Quarters(ann, tax), IsEmpty());
    EXPECT_THAT(Quarters(bob, tax, nextYear), ElementsAre(100, 0, 0, 0));

    paycheck.GetTarget(1)->SetAllAmounts(BalFromCents(0)); // as a void does
    Refuse(StoreOperation::Write, {.table = "pay_year"});
    EXPECT_EQ(StoreTrans(paycheck), 0u);
    ASSERT_NE(StoreTrans(paycheck), 0u);
    EXPECT_THAT(Quarters(bob, tax, nextYear), ElementsAre(0, 0, 0, 0));

    ASSERT_TRUE(RemoveTrans(NON_EXCLUSIVE, paycheck.GetMaster()->GetRecNum()));
    EXPECT_THAT(Quarters(bob, tax, nextYear), IsEmpty());
}

TEST_F(YearToDateTest, BeforeAPaycheckItIsTheSameInWhateverOrderTheyAreRead) {
    const std::int32_t bob = AddEmployee("Bob");
    TransTag adjustment = Store(TVIEW_LIABADJUST, {2, 20, 2025}, bob, tax, 4'000);
    for (const std::int32_t line : {1, 2}) adjustment.GetTarget(line)->SetName(CName(ann)); // as the service sends them
    ASSERT_NE(StoreTrans(adjustment), 0u);
    std::vector<std::uint32_t> paychecks;
    for (const auto& [month, cents] : {std::pair(3, 300), {1, 1}, {4, 0}, {2, 20}})
        paychecks.push_back(Store(TVIEW_PAYCHECK, {month, 15, 2025}, ann, tax, cents).GetMaster()->GetRecNum());
    Store(TVIEW_BEGINBALCHECK, {1, 1, 2025}, ann, tax, 50'000);
    Store(TVIEW_PAYCHECK, {1, 1, 2025}, bob, tax, 600'000);

    const auto before = [&](std::size_t index, bool toRead) {
        std::unique_ptr<CTransaction> read = CTransaction::CreateToRead(paychecks[index]);
        if (!toRead) CTransaction::Create(paychecks[index], nullptr, read);
        CCalcPayItem line;
        line.SetPayItem(tax);
        return BalToCents(YearToDateBefore(dynamic_cast<CPaycheck&>(*read), line));
    };
    constexpr std::int64_t expected[] = {54'021, 50'000, 54'321, 50'001};
    for (const bool toRead : {true, false}) {
        for (const std::size_t index : {1, 3, 0, 2, 2, 0, 1, 2, 3}) EXPECT_EQ(before(index, toRead), expected[index]);
    }
}

TEST_F(YearToDateTest, AMergeMovesTheAmounts) {
    const CCPayItem twin = AddItem("The same tax", StateUnemploymentItem, 0);
    const std::int32_t bob = AddEmployee("Bob");
    Store(TVIEW_PAYCHECK, may, ann, tax, 100);
    Store(TVIEW_PAYCHECK, may, ann, twin, 20);
    Store(TVIEW_PAYCHECK, october, bob, twin, 3);
    const ListLockHolder items(EdListLockList(GetPayItemListPtr())), names(EdListLockList(GetNameListPtr()));
    ASSERT_EQ(EdListDoMerge(twin, tax), 0);
    EXPECT_THAT(Quarters(ann, twin), IsEmpty());
    ASSERT_EQ(EdListDoMerge(CName(bob), CName(ann)), 0);
    EXPECT_THAT(Quarters(bob, tax), IsEmpty());
    EXPECT_THAT(Quarters(ann, tax), ElementsAre(0, 120, 0, 3));
}

TEST_F(YearToDateTest, AnOlderFileGetsItsRecordsWhenItIsOpened) {
    const std::string path = std::filesystem::temp_directory_path() / ("yeartodate-" + std::to_string(getpid()));
    CompanyFile::Create(path);
    ann = AddEmployee("Ann");
    const CCPayItem item = AddItem("Tax", StateUnemploymentItem, 0);
    Store(TVIEW_PAYCHECK, may, ann, item, 100);
    Store(TVIEW_LIABADJUST, nextYear, 0, item, 7);
    RunSql("DROP TABLE pay_year");
    CompanyFile::Active()->SetProperty("schema", "older");
    CompanyFile::Open(path);
    EXPECT_THAT(Quarters(ann, item), ElementsAre(0, 100, 0, 0));
    EXPECT_THAT(Quarters(0, item, nextYear), ElementsAre(7, 0, 0, 0));
    CompanyFile::Close();
    for (const char* const suffix : {"", ".lock"}) std::filesystem::remove(path + suffix);
}

} // namespace
