// The step that books the differences of the year's taxes.
#include "host/storehost/companyfile.h"
#include "host/storehost/statement.h"
#include "host/wagecalc/employee.h"
#include "tests/program/program.h"

namespace {

// The test is a second user of the garage's file.
class Correct : public TerminalTest {
public:
    Correct() {
        today = "2025-04-15"; // the garage has paychecks in this quarter and the one before
        EXPECT_TRUE(Run({"correct", "garage"}).Has("No adjustments were made."));
        CompanyFile::Open(state + "/garage.company", "Tom");
    }
    ~Correct() override { CompanyFile::Close(); }

    // Withholds too little Medicare on the oldest or the newest paycheck, and returns its employee.
    static CPayrollEmployee WithholdLess(std::int64_t cents, bool newest) {
        Statement line(
            std::string("SELECT rec, employee FROM line WHERE payItem = ? AND employee IS NOT NULL ORDER BY rec ") +
            (newest ? "DESC" : "ASC"));
        line.Bind(1, CCPayItem().FindSpecialPayItem(MedicareEmployee).GetRecNum());
        EXPECT_TRUE(line.Step());
        const std::int64_t record = line.Int(0), employee = line.Int(1);
        while (line.Step()) {
        }
        RunSql("UPDATE line SET amount = amount + ? WHERE rec = ?", cents, record);
        return CPayrollEmployee(static_cast<std::int32_t>(employee));
    }

    static std::int64_t CountTransactions() {
        Statement count("SELECT count(*) FROM trans");
        return count.Step() ? count.Int(0) : -1;
    }
};

} // namespace

TEST_F(Correct, BooksAllQuartersInOneRunAndShowsWhatItBooked) {
    const std::string early = WithholdLess(101, false).GetName().str(), late = WithholdLess(100, true).GetName().str();
    const std::int64_t before = CountTransactions();

    const Outcome run = Run({"correct", "garage"});
    EXPECT_EQ(run.code, 0) << run.text;
    const std::string columns = "\nPayroll item | Tax | Wage base | Taxable income\n";
    EXPECT_TRUE(run.Has("Q1, 2025: " + early + columns + "Medicare Employee | 1.01 | -- | --\n")) << run.text;
    EXPECT_TRUE(run.Has("Q2, 2025: " + late + columns + "Medicare Employee | 1.00 | -- | --\n")) << run.text;
    EXPECT_EQ(run.Count(" | -- | --"), 2);
    EXPECT_TRUE(run.Has("/application/PayrollAdjustments.htm\n")) << run.text;
    EXPECT_EQ(CountTransactions(), before + 2);

    EXPECT_TRUE(Run({"correct", "garage"}).Has("No adjustments were made."));
    EXPECT_EQ(CountTransactions(), before + 2);
}

TEST_F(Correct, ReportsAnEmployeeWhomAnotherUserHasLocked) {
    WithholdLess(101, false);
    CPayrollEmployee locked = WithholdLess(1, true);
    ASSERT_TRUE(locked.AcquireWriteLock());
    const Outcome run = Run({"correct", "garage"});
    locked.ReleaseWriteLock();
    EXPECT_EQ(run.code, 1);
    EXPECT_TRUE(run.Has("Not corrected: " + locked.GetName().str())) << run.text;
    EXPECT_TRUE(run.Has("Medicare Employee | 1.01") && !run.Has("Medicare Employee | 0.01")) << run.text;
    EXPECT_TRUE(Run({"correct", "garage"}).Has("Medicare Employee | 0.01"));
}

TEST_F(Correct, AsksBeforeItAppliesAnExemptionToTheWholeYear) {
    CPayrollEmployee exempt = WithholdLess(0, true);
    exempt.SetSubjectToMCARE(0);
    ASSERT_TRUE(exempt.WriteToDisk(WriteChanged));
    const std::string name = exempt.GetName().str(), question = "box 10175/0\n";
    const Outcome checkup = Run({"checkup", "garage"});
    EXPECT_TRUE(checkup.code == 1 && checkup.Has("\n  1         Medicare Employee")) << checkup.text;
    for (const Outcome& left : {Run({"correct", "garage"}), Pipe({"correct", "garage"}, question + "no\n")}) {
        EXPECT_TRUE(left.code == 1 && left.Has("Not fully checked: " + name)) << left.text;
        EXPECT_TRUE(left.Has("does not match this year's paychecks") && left.Has("No adjustments were made."))
            << left.text;
    }
    const Outcome applied = Pipe({"correct", "garage"}, question + "yes\n");
    EXPECT_TRUE(applied.code == 0 && applied.Has("\nMedicare Employee | -")) << applied.text;
    EXPECT_TRUE(Run({"correct", "garage"}).Has("No adjustments were made."));
}

TEST_F(Correct, BooksNothingWhenTheUserLeavesItsQuestion) {
    WithholdLess(101, false);
    CPayrollEmployee exempt = WithholdLess(0, true);
    exempt.SetSubjectToMCARE(0);
    ASSERT_TRUE(exempt.WriteToDisk(WriteChanged));
    const std::int64_t before = CountTransactions();
    Start({"correct", "garage"});
    ASSERT_TRUE(Shows("(Enter = 2) ")) << shown;
    Type("\x03");
    EXPECT_EQ(End(), 1);
    EXPECT_EQ(CountTransactions(), before) << shown;
}

TEST_F(Correct, BooksNothingWhenTheLogDoesNotFitOnTheDisk) {
    WithholdLess(101, false);
    const std::int64_t before = CountTransactions();
    const std::string log = state + "/application/PayrollAdjustments.htm";
    std::filesystem::remove(log);
    std::filesystem::create_symlink("/dev/full", log);
    const Outcome run = Run({"correct", "garage"});
    EXPECT_TRUE(run.code == 1 && run.Has("Nothing was corrected")) << run.text;
    EXPECT_EQ(CountTransactions(), before);
}

TEST_F(Correct, BlamesNoOtherUserWhenTheAdjustmentCannotBeStored) {
    const std::string name = WithholdLess(101, false).GetName().str();
    RunSql("CREATE TRIGGER refuse BEFORE INSERT ON trans BEGIN SELECT RAISE(ABORT, 'refused'); END");
    const Outcome run = Run({"correct", "garage"});
    EXPECT_TRUE(run.code == 1 && run.Has("Not corrected: " + name) && !run.Has("other user")) << run.text;
}

TEST_F(ProgramTest, TaxesThatTheTaxServicePaysAreNotCorrected) {
    const Outcome run = Run({"correct", "bakery"});
    EXPECT_EQ(run.code, 1);
    EXPECT_TRUE(run.Has("Ask the payroll service")) << run.text;
}
