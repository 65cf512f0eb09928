#include "tests/fixture/booking.h"
#include "tests/program/program.h"

namespace {

class CheckupStep : public ProgramTest {
public:
    // `box` is the line for a box that every verification shows.
    Outcome Walk(const std::string& outcomePane, const std::string& company = "bakery",
                 const std::string& box = "") const {
        return Pipe({"checkup", company}, "pane 20002\nnext\npane 19963\nnext\n" + box + "pane 19990\nnext\npane " +
                                              outcomePane + "\nnext\npane 20015\nfinish\n" + box);
    }
    // Returns a subquery for her first ("min") or last ("max") such line of this year's paychecks.
    static std::string MedicareLineOfRosa(const std::string& end) {
        return "(SELECT " + end +
               "(l.rec) FROM line l JOIN pay_item i ON i.rec = l.payItem JOIN name n ON n.rec = l.employee "
               "JOIN trans t ON t.rec = l.trans WHERE i.name = 'Medicare Employee' AND n.name = 'Rosa Albers' AND "
               "t.view = 20 AND t.payrollDate >= " +
               std::to_string(DateType32(1, 1, 2025).Raw()) + ")";
    }
    std::string Transactions() const { return Sql("SELECT count(*) FROM trans").at(0); }
};

TEST_F(CheckupStep, FindsNothingInTheExampleAndThenATaxThatIsTooLow) {
    ASSERT_EQ(Run({"show"}).code, 0);
    const std::string transactions = Transactions();
    const Outcome right = Walk("20003");
    EXPECT_TRUE(right.code == 0 && right.Has("No differences")) << right.text;

    Sql("UPDATE line SET amount = amount - 101 * sign(amount) WHERE rec = " + MedicareLineOfRosa("max"));
    const Outcome wrong = Walk("20004");
    EXPECT_EQ(wrong.code, 0) << wrong.text;
    EXPECT_TRUE(wrong.Has("\nRosa Albers\n") && wrong.Has("  1         Medicare Employee")) << wrong.text;
    EXPECT_EQ(wrong.Count(" 1.01\n"), 1) << wrong.text;
    EXPECT_TRUE(Run({"checkup"}).Has(" 1.01\n")); // with nobody there
    EXPECT_EQ(Transactions(), transactions);
}

TEST_F(CheckupStep, FindsNothingAfterANewPayrollAndANewTaxTable) {
    for (const char* step : {"send", "pay", "get-updates"}) ASSERT_EQ(Run({step}).code, 0) << step;
    const std::string transactions = Transactions();
    const Outcome run = Walk("20003");
    EXPECT_TRUE(run.code == 0 && run.Has("No differences")) << run.text;
    EXPECT_EQ(Transactions(), transactions);
}

TEST_F(CheckupStep, BooksWageBasesUnlessTheTaxServiceFilesTheYear) {
    constexpr char wrong[] = "UPDATE line SET wageBase = wageBase + 1 WHERE rec = ";
    ASSERT_EQ(Run({"show"}).code + Run({"show", "garage"}).code, 0);
    Sql(wrong + MedicareLineOfRosa("max"));
    const std::string transactions = Transactions();
    for (const Outcome& listed : {Walk("20003", "bakery", "box 10175/0\n"), Run({"checkup"})}) {
        EXPECT_TRUE(listed.code == 0 && listed.Has("would correct wage bases:\n")) << listed.text;
        EXPECT_TRUE(listed.Has("  1        Medicare Employee ") && listed.Count(" -0.01 ") == 1) << listed.text;
        EXPECT_TRUE(listed.Has("Ask the payroll service") && !listed.Has("booked")) << listed.text;
    }
    EXPECT_EQ(Transactions(), transactions);

    Sql(wrong + std::string("(SELECT max(l.rec) FROM line l JOIN pay_item i ON i.rec = l.payItem "
                            "WHERE i.name = 'Medicare Employee' AND l.employee IS NOT NULL)"),
        "garage");
    const Outcome booked = Walk("20003", "garage"); // the wizard books it, not the verification after it
    EXPECT_TRUE(booked.code == 0 && booked.Has("booked to correct wage bases:\n")) << booked.text;
    EXPECT_TRUE(booked.Has("  1        Medicare Employee ") && booked.Count(" -0.01 ") == 1) << booked.text;
    EXPECT_FALSE(Run({"checkup", "garage"}).Has("wage bases"));
}

TEST_F(CheckupStep, NamesThoseWhoseTaxesItCouldNotCheck) {
    ASSERT_EQ(Run({"show"}).code, 0);
    CompanyFile::Open(state + "/bakery.company");
    CCPayItem unemployment = Named<CCPayItem>("NY - Unemployment Company");
    unemployment.SetDefaultAmount({});
    unemployment.EditFields().quarterlyRates.clear();
    unemployment.EditFields().formerRates.clear();
    unemployment.WriteToDisk(WriteChanged);
    CompanyFile::Close();
    const Outcome noRate = Run({"checkup"});
    EXPECT_EQ(noRate.code, 1);
    EXPECT_TRUE(noRate.Has("Not fully checked: Rosa Albers") && !noRate.Has("No differences")) << noRate.text;
}

TEST_F(CheckupStep, ExplainsADifferenceThatOnlyTheEarlierQuartersTogetherHave) {
    today = "2025-04-15";
    ASSERT_EQ(Run({"show"}).code, 0);
    for (const char* end : {"min", "max"})
        Sql("UPDATE line SET amount = amount + 100 WHERE rec = " + MedicareLineOfRosa(end));
    today = "2025-07-01";
    const Outcome run = Walk("20005");
    EXPECT_TRUE(run.Has("earlier quarters together") && !run.Has("No differences")) << run.text;
}

TEST_F(CheckupStep, ChecksNothingWhenItIsLeftAtOnce) {
    const Outcome left = Pipe({"checkup"}, "pane 20002\ncancel\n");
    EXPECT_TRUE(left.code == 0 && left.Has("left before") && !left.Has("differences")) << left.text;
}

} // namespace
