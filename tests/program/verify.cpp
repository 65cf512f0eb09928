// The step "verify", on a bakery whose six waiting paychecks have the IDs 1 to 6.
#include "host/recordstore/listactions.h"
#include "tests/fixture/booking.h"
#include "tests/program/program.h"

#include <gmock/gmock.h>

namespace {

using testing::HasSubstr;

void Merge(const CAbstractEdListElement& from, const CAbstractEdListElement& into) {
    const ListLockHolder lock(EdListLockList(EdListTypeToList(from.GetListType())));
    EXPECT_GE(EdListDoMerge(from, into), 0);
}

class Verify : public ProgramTest {
public:
    Verify() { Expect(0, {"The payroll service data is in order."}); }

    void Expect(std::int32_t code, const Arguments& parts) const {
        const Outcome outcome = Run({"verify"});
        EXPECT_EQ(outcome.code, code) << outcome.text;
        for (const std::string& part : parts) EXPECT_THAT(outcome.text, HasSubstr(part));
    }
    std::string Value(const std::string& query) const { return Sql(query).at(0); }
};

TEST_F(Verify, RepairsTheEmployeeCounterAndADuplicateEmployeeID) {
    ASSERT_EQ(Run({"send"}).code, 0);
    Sql("UPDATE payroll_preferences SET LocalNextEmployeeID = 3;"
        "UPDATE employee SET PayrollServiceID = 1 WHERE PayrollServiceID = 2");
    Expect(0, {"Repaired: Local Employee ID has been updated.", "Repaired: Assigned new ID 9 to employee",
               "All problems were repaired."});
    EXPECT_EQ(Value("SELECT count(DISTINCT PayrollServiceID) FROM employee"), "8");
    Expect(0, {"is in order"});
}

TEST_F(Verify, OnlyReportsThePaycheckCounterAndADuplicatePaycheckID) {
    Sql("UPDATE payroll_preferences SET ServerNextPayCheckID = 20;"
        "UPDATE trans SET payrollServiceID = 1 WHERE view = 20 AND payrollServiceID = 2");
    Expect(1, {"Problem: Next Local Paycheck ID is out of sync. Local ID is 7 - Server ID is 20\n    This cannot be",
               "Problem: Duplicate paycheck", "Some problems are left."});
    EXPECT_EQ(Value("SELECT LocalNextPayCheckID FROM payroll_preferences"), "7");
    EXPECT_EQ(Value("SELECT count(*) FROM trans WHERE view = 20 AND payrollServiceID = 1"), "2");
}

TEST_F(Verify, RepairsAYearToDateRecordALastPaycheckAndAnAddress) {
    const std::string contents =
        "SELECT count(*) || ' ' || sum(amount * (quarter + 1)) || ' ' || sum(wageBase) FROM pay_year UNION ALL "
        "SELECT LastCheckDate || ' ' || LastCheckMaster FROM employee UNION ALL SELECT address1 FROM name";
    const Arguments sound = Sql(contents);
    const std::string tomas = "(SELECT rec FROM name WHERE name = 'Tomas Berg')";
    const std::pair<std::string, std::string> damages[] = {
        {"UPDATE pay_year SET amount = amount + 1 WHERE quarter = 2 AND employee = " + tomas,
         "Problem: The year-to-date record of Tomas Berg for Hourly differs from the paychecks in quarter 3 of "},
        {"DELETE FROM pay_year WHERE quarter = 0 AND employee = " + tomas, "record of Tomas Berg"},
        {"UPDATE employee SET LastCheckDate = 0, LastCheckMaster = 1 WHERE rec = " + tomas,
         "Problem: The date of the last paycheck of Tomas Berg is stored as none, but should be 03/11/2025."},
        {"UPDATE name SET address1 = 'Elsewhere' WHERE rec = " + tomas, "Problem: The printed address of Tomas Berg"},
    };
    for (const auto& [damage, problem] : damages) {
        Sql(damage);
        Expect(0, {problem, "All problems were repaired."});
        EXPECT_EQ(Sql(contents), sound) << damage;
    }
    Expect(0, {"is in order"});
}

TEST_F(Verify, FindsNothingAfterAVoidADeletionAndAMerge) {
    const Arguments newest = Sql("SELECT rec FROM trans WHERE view = 20 ORDER BY rec DESC LIMIT 2");
    ASSERT_EQ(Pipe({"void", newest[0]}, "").code, 0);
    ASSERT_EQ(Pipe({"delete", newest[1]}, "").code, 0);
    Expect(0, {"is in order"});

    CompanyFile::Open(state + "/bakery.company");
    Merge(Named<CCPayItem>("NY - Commuter District"), Named<CCPayItem>("NY - Unemployment Company"));
    Merge(Named<CName>("Tomas Berg"), Named<CName>("Vera Eklund"));
    CompanyFile::Close();
    Expect(0, {"is in order"});
}

TEST_F(Verify, TakesStuckPaychecksOutOfTheSend) {
    // One paycheck moves three years back. Of the others, the checks lose their IDs.
    Sql("UPDATE trans SET date = date - 3 * 65536, payrollDate = date - 3 * 65536 "
        "WHERE view = 20 AND payrollServiceID = 1;"
        "UPDATE trans SET payrollServiceID = 0 WHERE view = 20 AND onlineState = 1 AND "
        "rec IN (SELECT trans FROM line WHERE position = 0 AND amount <> 0)");
    Expect(0, {"2 paychecks, edited from", "1 paychecks, dated earlier than", "no longer wait to be sent"});
    EXPECT_EQ(Value("SELECT count(*) FROM trans WHERE view = 20 AND onlineState = 1"), "3");
    EXPECT_THAT(Run({"send"}).text, HasSubstr("All is sent."));
}

} // namespace
