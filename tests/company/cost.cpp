// Work on one employee costs the same in a large company as in a small one. The cost is counted in steps of SQLite's
// virtual machine, which do not depend on the machine.
#include "app/example/example.h"
#include "app/example/services.h"
#include "app/host/edits.h"
#include "app/host/host.h"
#include "host/hostbase/query.h"
#include "host/ledgerentries/account.h"
#include "host/ledgerentries/payitem.h"
#include "host/postings/paycheck.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/database.h"
#include "host/storehost/statement.h"
#include "host/wagecalc/employee.h"
#include "host/wagecalc/taxtablefile.h"
#include "service/psmark.h"
#include "tests/fixture/fixture.h"

#include <functional>
#include <map>

namespace {

std::int64_t StepsOf(const std::function<void()>& work) {
    std::int64_t steps = 0;
    const auto count = [](void* sum) {
        ++*static_cast<std::int64_t*>(sum);
        return 0;
    };
    sqlite3_progress_handler(OpenDatabase().handle, 1, count, &steps);
    work();
    sqlite3_progress_handler(OpenDatabase().handle, 0, nullptr, nullptr);
    return steps;
}

std::int32_t Number(const std::string& sql) { return static_cast<std::int32_t>(OpenDatabase().Number(sql.c_str())); }

// Makes the open file look like one from a program version that had no indexes.
void DropIndexes() {
    std::string drops;
    Statement indexes("SELECT name FROM sqlite_schema WHERE type = 'index' AND sql IS NOT NULL");
    while (indexes.Step()) drops += "DROP INDEX \"" + std::string(indexes.Text(0)) + "\";";
    OpenDatabase().Run(drops.c_str());
    CompanyFile::Active()->SetProperty("schema", "older");
}

class Cost : public PayrollTest {
public:
    std::map<std::string, std::int64_t> StepsWith(std::int32_t employees) {
        StopClockAt({6, 14, 2024});
        EXPECT_TRUE(LoadTaxTable());
        const std::string path = Folder() / std::to_string(employees);
        example::MakeBakery(path, {.employees = employees, .payDates = 3});
        DropIndexes();
        CompanyFile::Close();
        const host::OpenedCompany open(path, "Rosa");
        example::GiveServices();

        CPayrollEmployee employee(Number("SELECT min(rec) FROM employee"));
        const auto paycheck =
            host::CopyPaycheck(Number("SELECT min(rec) FROM trans WHERE view = " + std::to_string(TVIEW_PAYCHECK)));
        const host::CheckedPayDate payDate(employee.GetLastCheckDate());
        CPayrollEmployee unpaid(CPayrollEmployee::newRecord);
        unpaid.SetName("Nils Neu");
        EXPECT_TRUE(unpaid.Save());
        CCPayItem bonus(Number("SELECT min(rec) FROM pay_item WHERE name LIKE '%bonus%'"));
        const CAccnt equity(Number("SELECT account FROM line WHERE isBeginBal AND position = 0"));
        std::int32_t code = 0;
        Util::TString detail;
        return {
            {"save a paycheck", StepsOf([&] { EXPECT_TRUE(host::SaveWithNewTaxes(*paycheck, payDate)); })},
            {"has paychecks", StepsOf([&] { EXPECT_TRUE(employee.HasPayChecksThisYear()); })},
            {"has no paychecks", StepsOf([&] { EXPECT_FALSE(unpaid.HasPayChecks()); })},
            {"sick hours", StepsOf([&] { employee.CalculateSickAccruedYtd(false); })},
            {"tax ID", StepsOf([&] { EXPECT_EQ(unpaid.IsTaxIDValidAndUnique("321-54-9876", code, detail), 0); })},
            {"mark", StepsOf([&] {
                 EXPECT_TRUE(MarkPayrollServiceTxs({6, 14, 2024}, &employee, false, false, {}));
             })},
            {"delete an employee", StepsOf([&] { EXPECT_TRUE(host::DeleteEmployee(unpaid)); })},
            {"lines of an item", StepsOf([&] { EXPECT_FALSE(IsOnPaychecks(bonus)); })},
            {"balance of an account", StepsOf([&] { EXPECT_TRUE(equity.GetEndingBalance().IsNonZero()); })},
        };
    }

private:
    static bool IsOnPaychecks(const CCPayItem& item) {
        constexpr ColumnId payItem = Col::PayItem.Of(RowKind::PaycheckLines);
        DQEWrapper query;
        query.SetSelect(payItem);
        query.SetStatement(payItem, SelectOp::Equal, item.GetRecNum());
        EXPECT_TRUE(query.DoQuery().Succeeded());
        return query.First();
    }
};

TEST_F(Cost, SingleRecordOperationsDoNotGrowWithCompanySizeEvenInAnOlderFile) {
    constexpr std::int64_t tolerance = 100; // a scan of the additional 32 employees or their paychecks takes more
    const auto small = StepsWith(8), large = StepsWith(40);
    for (const auto& [work, steps] : small) {
        EXPECT_GT(steps, 0) << work;
        EXPECT_LE(large.at(work), steps + tolerance) << work;
    }
}

} // namespace
