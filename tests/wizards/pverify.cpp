// The verification of the employees' data where it cannot read or repair. tests/program/verify.cpp has the main paths.
#include "wizards/pverify.h"

#include "app/host/employeesums.h"
#include "host/journalengine/checkpoint.h"
#include "host/storehost/filemgr.h"
#include "host/storehost/refuse.h"
#include "host/storehost/statement.h"
#include "host/wagecalc/employee.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/randomyear.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::StartsWith;
using Kind = ProblemCheckpoint::Kind;

// Runs the verification against sums worked out anew from the payroll and turns its findings into
// texts that a test can compare.
class EmployeeVerification : public BakeryTest {
public:
    static bool VerifySums(bool fix) {
        // Makes Found tell of the latest run alone.
        ProblemCheckpoint::ClearFindings();
        // value() throws if there are no sums, so a test that makes their reading fail has to call
        // the host's function directly.
        VerifyEmpYTDMap sums = host::SumPayrollOfEmployees().value();
        return VerifyEmpYTDBal(sums, fix);
    }
    // The text of each finding of that kind, or its number and its first value.
    static std::vector<std::string> Found(Kind kind) {
        std::vector<std::string> found;
        for (const ProblemCheckpoint::Finding& finding : ProblemCheckpoint::Findings()) {
            if (finding.kind != kind) continue;
            const std::string value = finding.values.empty() ? "" : " " + finding.values.front();
            // The number is written in hexadecimal with the first value after it, as in "4000008A
            // 1".
            found.push_back(finding.text.empty() ? Util::FormatText("%X", finding.number) + value : finding.text);
        }
        return found;
    }
};

TEST_F(EmployeeVerification, TheHostsRecordsOfARandomYearAreSound) {
    const RandomYear payroll(7);
    EXPECT_TRUE(VerifySums(false));
    EXPECT_THAT(Found(Kind::Problem), IsEmpty());

    for (const std::string column : {"amount", "wageBase", "tipsWageBase", "incomeSubjectToTax"}) {
        // Shifts the column in all records of the quarter, yet one finding is expected. The repair
        // at the end of the round gives the next column a sound start.
        RunSql("UPDATE pay_year SET " + column + " = " + column + " + 1 WHERE quarter = 3");
        EXPECT_FALSE(VerifySums(false)) << column;
        EXPECT_THAT(Found(Kind::Problem), ElementsAre(StartsWith("company ytd does not match")));
        EXPECT_TRUE(VerifySums(true));
    }
    EXPECT_TRUE(VerifySums(false));
}

TEST_F(EmployeeVerification, ARecordWithoutAnyLinesIsFoundAndEmptied) {
    const std::int32_t salary = Named<CCPayItem>("Salary").GetRecNum();
    // The number 0 stands for a record that belongs to no employee; it must be found as well.
    for (const std::int32_t employee : {Named<CName>("Tomas Berg").GetRecNum(), 0}) {
        RunSql("INSERT INTO pay_year VALUES(?, 2019, ?, 1, 0, 500, 0, 0)", employee, salary);
        EXPECT_FALSE(VerifySums(false)) << employee;
        EXPECT_THAT(Found(Kind::Problem), ElementsAre(testing::HasSubstr("year: 2019")));
        EXPECT_TRUE(VerifySums(true) && VerifySums(false));
        // The repair may leave the record in place as long as its wage base is 0.
        Statement left("SELECT count(*) FROM pay_year WHERE year = 2019 AND wageBase <> 0");
        EXPECT_TRUE(left.Step() && left.Int(0) == 0);
    }
}

TEST_F(EmployeeVerification, ARebuildGoesOnAfterAFailureAndReportsIt) {
    RunSql("DELETE FROM pay_year");
    // One write is refused. The repair must name that employee as not fixed and still save the
    // others.
    Refuse(StoreOperation::Write, {.table = "pay_year"});
    EXPECT_FALSE(VerifySums(true));
    EXPECT_THAT(Found(Kind::NotFixed), ElementsAre(StartsWith("Error saving ytd records for employee: Rosa Albers")));
    EXPECT_GE(Found(Kind::Fixed).size(), 7u);

    Refuse(StoreOperation::Read, {.table = "pay_year"});
    EXPECT_FALSE(VerifySums(false));
    EXPECT_THAT(Found(Kind::Problem), IsEmpty()) << "a failed read is no difference";
    // With this kind of connection the verification succeeds, although one employee's sums could
    // not be saved above.
    DBMgr::TheConnection().kind = DBMgr::OldIndexFile;
    EXPECT_TRUE(VerifySums(false));
}

TEST_F(EmployeeVerification, TheHostHasNoSumsAfterAFailedRead) {
    // A failed read of any of these tables must give no result at all, since partial sums would
    // look like differences in sound records.
    for (const char* table : {"trans", "name", "pay_item"}) {
        Refuse(StoreOperation::Read, {.table = table}, 1, lockHeldElsewhere, 3);
        EXPECT_FALSE(host::SumPayrollOfEmployees()) << table;
    }
}

TEST_F(EmployeeVerification, ALastPaycheckIsReportedAsFixedOnlyOnceItIsWritten) {
    RunSql("UPDATE employee SET LastCheckMaster = 1 WHERE rec = ?", Named<CName>("Emil Dorn").GetRecNum()); // inactive
    // The problem is found in each run, and VerifySums still returns true, so the number of "4B"
    // findings is what tells whether the repair was written.
    const auto repairs = [](bool fix) {
        EXPECT_TRUE(VerifySums(fix));
        EXPECT_THAT(Found(Kind::Problem), ElementsAre("4000008A 1"));
        return std::ranges::count(Found(Kind::Fixed), "4B");
    };
    EXPECT_EQ(repairs(false), 0);
    Refuse(StoreOperation::Lock);
    EXPECT_EQ(repairs(true), 0);
    Refuse(StoreOperation::Write, {.table = "employee"});
    EXPECT_EQ(repairs(true), 0);
    // Both refusals are used up by now, so this run can write.
    EXPECT_EQ(repairs(true), 1);
    VerifySums(false);
    EXPECT_THAT(Found(Kind::Problem), IsEmpty());
}

TEST_F(EmployeeVerification, AnAddressIsReportedAsFixedOnlyOnceItIsWritten) {
    // The new city makes the line longer than it can be stored.
    RunSql("UPDATE name SET city = 'Bellefontaine Neighbors Village', zip = '10013-1234' WHERE name = 'Tomas Berg'");
    VerifyEmpAddress(false);
    Refuse(StoreOperation::Lock);
    VerifyEmpAddress(true);
    Refuse(StoreOperation::Write, {.table = "name"});
    // The first run meets the refused write, and the later ones can finish the repair. The
    // findings are not cleared in between, so the list below covers all the calls of this test.
    for (std::int32_t run = 0; run < 3; ++run) VerifyEmpAddress(true);
    EXPECT_THAT(Found(Kind::Problem), ElementsAre("400000AC 78", "400000AC 78", "400000AC 78", "400000AC 89"));
    EXPECT_THAT(Named<CName>("Tomas Berg").GetAddr(2).str(), StartsWith("Bellefontaine"));
}

} // namespace
