// Finding and correcting wrong taxes and wage bases.
#include "app/host/taxrules.h"
#include "app/host/wholefile.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/hostbase/clocktime.h"
#include "host/journalengine/faults.h"
#include "host/storehost/refuse.h"
#include "host/storehost/statement.h"
#include "host/wagecalc/payrolltaxengine.h"
#include "host/windows/html.h"
#include "resources/texts/service.h"
#include "tests/fixture/service.h"
#include "tests/wizards/taxyear.h"
#include "wizards/empamounts.h"
#include "wizards/verifcallbacks.h"

#include <cmath>
#include <random>
#include <utility>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

// Tests that run the payroll checkup over one employee's year and compare what it books with
// amounts worked out by hand. A typical test enters paychecks with chosen errors, runs Check or
// Correct, and then asks Booked for the new entries, written as date, item, tax / wage base and a
// third amount, in cents. Booked gives only what was added since it was last asked, so some tests
// call it just to clear the list. Other tests drive CWizPayDiag directly, where PayDiagInit and
// EmployeeInit must succeed before VerifyEmpTrans. Wage bases are put right even by a plain check,
// taxes only by a correcting run.
constexpr std::int32_t nothingFound = 8, underpaidNow = 10, otherProblem = 12;

class Verification : public TaxYearTest {
public:
    // Reads the page from disk at each call, so a test that corrects twice sees the log of the
    // latest run and not the earlier one.
    std::string LogPage() const { return host::ReadFile(Folder() / "PayrollAdjustments.htm"); }
};

} // namespace

// --- taxes

TEST_F(Verification, ADollarShortIsNoProblemButACentMoreIs) {
    // PayShort enters 1,000.00 of wages with the employee's Social Security too small by the given
    // cents. Here both the first and the third quarter are short by exactly 1.00, which is still
    // tolerated.
    PayShort(ann, 2, 100);
    PayShort(ann, 7, 100);
    EXPECT_EQ(Check(), nothingFound);
    // July and August share a quarter, so 100 + 1 = 101 cents are missing, one more than is
    // tolerated.
    PayShort(ann, 8, 1);
    EXPECT_EQ(Check(), underpaidNow);
    PayShort(ann, 5, 1); // the earlier quarters are one period
    EXPECT_EQ(Check(), otherProblem);
    EXPECT_THAT(Booked(), IsEmpty());
}

TEST_F(Verification, OnlyAnActiveEmployeeCanMakeUpAnUnderpayment) {
    // A negative shortage means too much was withheld, here 1.01. That is a problem, but not an
    // underpayment that later paychecks could make up.
    PayShort(ann, 7, -101);
    EXPECT_EQ(Check(), otherProblem);
    // The quarter is summed before it is judged: -101 + 202 leaves 101 cents missing, so the
    // overpayment of July turns into an underpayment.
    PayShort(ann, 8, 202);
    EXPECT_EQ(Check(), underpaidNow);
    // The release date lies before 8/20, the day on which these tests book current corrections.
    // The same 1.01 is still missing, but no further paycheck can collect it.
    Edit<CPayrollEmployee>(ann, [](auto& employee) { employee.SetReleaseDate({8, 16, year}); });
    EXPECT_EQ(Check(), otherProblem);
}

TEST_F(Verification, ACopyOfTheWizardHasAmountsOfItsOwn) {
    PayShort(ann, 7, 101);
    auto original = std::make_unique<CWizPayDiag>();
    // The initializations depend on their order, and && skips the second when the first fails.
    // With false as its first argument, EmployeeInit prepares a run that leaves wrong taxes
    // unbooked.
    ASSERT_TRUE(original->PayDiagInit() && original->EmployeeInit(false, nullptr, nullptr, false));
    CWizPayDiag copy = *original;
    EXPECT_TRUE(copy.VerifyEmpTrans(CVfyWizBase::GetToday(), true, CWizPayDiag::allEmployees, false));
    EXPECT_FALSE(original->GetEmployeeAmountsByID(ann)->HasCurrentProblem());
    // Destroying the original before the copy is read again shows that the copy holds no pointer
    // into the amounts of the original.
    original.reset();
    EXPECT_TRUE(copy.GetEmployeeAmountsByID(ann)->HasCurrentProblem());
}

TEST_F(Verification, SomeoneWhoLeftBeforeTheFirstPaycheckIsVerifiedByTheOpeningBalance) {
    // The opening balance carries 60.00 of tax on 1,000.00 of wages. At 6.2 percent 62.00 are due,
    // hence the 200 cents expected below. Employee taxes are stored as negative amounts and
    // company taxes as positive ones.
    Pay(ann, 2, 15, 1'000'00, {{socialSecurity, -60'00, 1'000'00}, {socialSecurityCompany, 62'00, 1'000'00}},
        TVIEW_BEGINBALCHECK);
    Edit<CPayrollEmployee>(ann, [](auto& employee) { employee.SetReleaseDate({3, 1, year}); });
    Booked(); // an opening balance is stored like an adjustment
    Correct();
    EXPECT_THAT(Booked(), ElementsAre("3/31 Social Security Employee: -200 / 0 / 0"));
}

TEST_F(Verification, CorrectsEveryCentOfEveryQuarterOnce) {
    // The name holds both markup and a format specifier. It must come through the HTML page and
    // any text formatting unchanged, so an unescaped tag or a name used as a format string would
    // show up in the log.
    Edit<CPayrollEmployee>(ann, [](auto& employee) { employee.SetName("Ann <b>%s"); });
    // One cent is below the tolerance of the check, yet a correcting run books it: the tolerance
    // decides only what is reported as a problem.
    PayShort(ann, 2, 1);
    // The employee's share is right. The company's is 1.00 too high on a wage base that is 100.00
    // too low, which gives two separate entries for the quarter, one for the wage base and one for
    // the tax.
    Pay(ann, 5, 15, 1'000'00, {{socialSecurity, -62'00, 1'000'00}, {socialSecurityCompany, 63'00, 900'00}});
    PayShort(ann, 7, 101);
    PayShort(ann, 10, -5); // dated ahead
    Correct();
    // The date of a correction follows its quarter: a past quarter gets its last day, the current
    // one gets today, 8/20, and a later one gets its first day, 10/1.
    EXPECT_THAT(Booked(),
                ElementsAre("3/31 Social Security Employee: -1 / 0 / 0", "6/30 Social Security Company: 0 / 10000 / 0",
                            "6/30 Social Security Company: -100 / 0 / 0", "8/20 Social Security Employee: -101 / 0 / 0",
                            "10/1 Social Security Employee: 5 / 0 / 0"));
    EXPECT_THAT(HtmlToPlainText(LogPage()),
                HasSubstr("Q2, 2025: Ann <b>%s\nPayroll item | Tax | Wage base | Taxable income\n"
                          "Social Security Company | -- | 100.00 | --\nSocial Security Company | -1.00 | -- | --\n"));
    EXPECT_THAT(LogPage(), HasSubstr("<td>Social Security Employee</td><td>1.01</td>"));

    // The second run counts the corrections of the first among the booked amounts. If it did not,
    // each run would book them again.
    EXPECT_EQ(Correct(), nothingFound);
    EXPECT_THAT(Booked(), IsEmpty());
    EXPECT_THAT(LogPage(), HasSubstr("No adjustments"));
}

TEST_F(Verification, ATaxPaymentReportsTheCorrectedWageBase) {
    // Both taxes are right, and only the company's wage base is 200.00 too high. The liability
    // must then report 1,200.00 - 200.00 = 1,000.00, so it has to include the adjustment and not
    // just the paycheck.
    Pay(ann, 3, 15, 1'000'00, {{socialSecurity, -62'00, 1'000'00}, {socialSecurityCompany, 62'00, 1'200'00}});
    Correct();
    ASSERT_THAT(Booked(), ElementsAre("3/31 Social Security Company: 0 / -20000 / 0"));
    const std::vector<host::Liability> due = host::DueLiabilities();
    ASSERT_EQ(due.size(), 1u);
    EXPECT_EQ(due[0].payment.wageBases.at(socialSecurityCompany), BalFromCents(1'000'00));
}

TEST_F(Verification, ATaxThatTheTableLacksIsReportedAsNotChecked) {
    PayShort(ann, 7, 0);
    // Bob has an amount for a tax without a law in the table. He is named as not checked, while
    // Ann, whose taxes could all be computed, is not.
    Pay(Hire("Bob"), 7, 15, 0, {{Item("Medicare Employee"), -14'50}});
    Correct();
    EXPECT_THAT(left.notChecked, ElementsAre("Bob"));
    EXPECT_THAT(Booked(), IsEmpty());
}

TEST_F(Verification, TheLimitCountsTheWagesOfEarlierQuartersAndOnlyTaxableItems) {
    const std::int32_t health = Item("Health Insurance");
    // Makes the deduction reduce the wages for the employee's Social Security only. The company's
    // share is still taxed on the full salary, so the two taxes reach the limit at different
    // times.
    Edit<CCPayItem>(
        health, [&](auto& item) { item.EditFields().affectedTaxes = {{static_cast<std::uint32_t>(socialSecurity)}}; });
    // The employee's wages are 19,000.00 - 500.00 = 18,500.00 and the company's 19,000.00. The
    // mileage of 77.00 is not taxable and must not enter either sum.
    Pay(ann, 2, 15, 19'000'00,
        {{health, -500'00},
         {Item("Mileage"), 77'00},
         {socialSecurity, -1'147'00, 18'500'00, 18'500'00},
         {socialSecurityCompany, 1'178'00, 19'000'00}});
    // The limit is 20,000.00. The employee has 1,500.00 left, so 500.00 of the wage base and
    // 124.00 - 93.00 = 31.00 of tax go back. The company has 1,000.00 left, and its 62.00 are
    // right.
    Pay(ann, 7, 15, 2'000'00, {{socialSecurity, -124'00, 2'000'00}, {socialSecurityCompany, 62'00, 1'000'00}});
    Correct();
    EXPECT_THAT(Booked(), ElementsAre("8/20 Social Security Employee: 0 / -50000 / 0",
                                      "8/20 Social Security Employee: 3100 / 0 / 0"));
}

TEST_F(Verification, EachQuarterHasItsOwnUnemploymentRate) {
    WorkIn(ann, newYork);
    Edit<CCPayItem>(newYorkSui, [](auto& item) {
        item.SetQuarterlyTaxRates(year, {PerCent(1, 0), PerCent(2, 0), PerCent(3, 0), PerCent(4, 0)});
    });
    Pay(ann, 2, 15, 1'000'00, {{newYorkSui, 10'00, 1'000'00}});
    Pay(ann, 5, 15, 1'000'00, {{newYorkSui, 20'00, 1'000'00}});
    EXPECT_EQ(Check(), nothingFound);
    // The third quarter's rate is 3 percent, so 30.00 are due and 10.00 are missing. The 20.00
    // would be right at the rate of the second quarter, which shows that a rate is not carried
    // over.
    Pay(ann, 7, 15, 1'000'00, {{newYorkSui, 20'00, 1'000'00}});
    Correct();
    EXPECT_THAT(Booked(), ElementsAre("8/20 NY - Unemployment Company: 1000 / 0 / 0"));
}

TEST_F(Verification, AnInactiveTaxItemIsNotExpectedBesideTheOneThatReplacedIt) {
    WorkIn(ann, newJersey);
    // Two items now stand for New Jersey's tax, but one is inactive. If it were expected too, the
    // wages of July would be taxed a second time.
    Edit<CCPayItem>(newYorkSui, [&](auto& item) {
        item.SetState(newJersey);
        item.SetIsHidden(true);
    });
    Pay(ann, 7, 15, 1'000'00, {{newJerseySui, 20'00, 1'000'00}});
    EXPECT_EQ(Correct(), nothingFound);
    EXPECT_THAT(Booked(), IsEmpty());
}

TEST_F(Verification, OfTwoItemsForOneStateTaxOnlyTheBookedOneIsExpected) {
    WorkIn(ann, newJersey);
    Edit<CCPayItem>(newYorkSui, [&](auto& item) { item.SetState(newJersey); });
    // Neither item has an amount yet, so the checkup has to settle on one of them. Two entries
    // mean that one item was chosen; booking both items would give four.
    Pay(ann, 2, 15, 1'000'00, {});
    Correct();
    EXPECT_EQ(Booked().size(), 2u) << "the tax and its wage base";
    // The tax is on the item that came from New York, which kept its 4.1 percent: 41.00 on
    // 1,000.00. The other item must not be expected beside it.
    Pay(ann, 7, 15, 1'000'00, {{newYorkSui, 41'00, 1'000'00}});
    EXPECT_EQ(Correct(), nothingFound);
    EXPECT_THAT(left.notChecked, IsEmpty());

    // Now both items have amounts in the same quarter. The wages cannot be divided between them,
    // so nothing is booked and Ann is reported.
    Pay(ann, 8, 15, 1'000'00, {{newJerseySui, 20'00, 1'000'00}});
    Correct();
    EXPECT_THAT(Booked(), IsEmpty());
    EXPECT_THAT(left.notChecked, ElementsAre("Ann")) << "what belongs to each item is not known";
}

TEST_F(Verification, DisabilityAndLocalTaxesTakeTheRateOfTheirItem) {
    const std::int32_t disability = Item("NY - Disability"), city = Item("NY - City Resident");
    // The first law has a rate of 9 percent of its own, and the second takes its rate from the
    // item. The item's rate must win in both cases if there is one.
    CTaxTable::Fill(
        {.laws = {{.law = 302,
                   .category = DisabilityTax,
                   .jurisdiction = newYork,
                   .payer = TaxLaw::EmployeePays,
                   .selfAdjusting = true,
                   .rate = PerCent(9, 0)},
                  {.law = 304,
                   .category = OtherTax,
                   .jurisdiction = newYork,
                   .locality = 12,
                   .payer = TaxLaw::EmployeePays,
                   .selfAdjusting = true,
                   .rateFromItem = true}}});
    Edit<CCPayItem>(disability, [](auto& item) { item.SetDefaultAmount(-PerCent(0, 50000)); });
    Edit<CCPayItem>(city, [](auto& item) { item.SetDefaultAmount(-PerCent(3, 12500)); });
    Edit<CPayrollEmployee>(ann, [&](auto& employee) {
        employee.SetSDIState(newYork);
        employee.LocalItemsInsert(0);
        employee.SetLocalItemsPayItem(0, CCPayItem(city));
    });
    // The odd 29 cents test the rounding: 0.5 percent of 1,000.29 is 5.00145 and gives 5.00, and
    // 3.125 percent is 31.259 and gives 31.26.
    Pay(ann, 7, 15, 1'000'29, {{disability, 0, 1'000'29}, {city, 0, 1'000'29}});
    Correct();
    EXPECT_THAT(Booked(), ElementsAre("8/20 NY - Disability: -500 / 0 / 0", "8/20 NY - City Resident: -3126 / 0 / 0"));
    EXPECT_EQ(CTaxTable::GetTaxTable()->GetInputs().at(49), 1'000'29);

    // An item without a rate of its own is taxed by the law's rate, as on a paycheck.
    Edit<CCPayItem>(disability, [](auto& item) { item.SetDefaultAmount({}); });
    // At the law's 9 percent the tax is 90.03. The 5.00 booked by the first run count towards it,
    // so 85.03 are left to book.
    Correct();
    EXPECT_THAT(Booked(), ElementsAre("8/20 NY - Disability: -8503 / 0 / 0"));
}

TEST_F(Verification, EarlierQuartersKeepTheFormerRateOfADisabilityTax) {
    const std::int32_t disability = Item("NY - Disability");
    CTaxTable::Fill({.laws = {{.law = 302,
                               .category = DisabilityTax,
                               .jurisdiction = newYork,
                               .payer = TaxLaw::EmployeePays,
                               .selfAdjusting = true}}});
    // Each former rate is stored with the last day on which it applied: 1 percent to 3/31, 2
    // percent to 6/30, and the item's present 3 percent after that.
    Edit<CCPayItem>(disability, [](auto& item) {
        item.SetDefaultAmount(-PerCent(3, 0));
        item.AddHistoricalRate(-PerCent(1, 0), {3, 31, year});
        item.AddHistoricalRate(-PerCent(2, 0), {6, 30, year});
    });
    Edit<CPayrollEmployee>(ann, [this](auto& employee) { employee.SetSDIState(newYork); });
    Pay(ann, 2, 15, 1'000'00, {{disability, -10'00, 1'000'00}});
    Pay(ann, 5, 15, 1'000'00, {{disability, -20'00, 1'000'00}});
    Pay(ann, 7, 15, 1'000'00, {{disability, -30'00, 1'000'00}});
    EXPECT_EQ(Check(), nothingFound);
    EXPECT_EQ(Correct(), nothingFound);
    EXPECT_THAT(Booked(), IsEmpty());

    // The returned pay turns the second quarter's wages into -1,000.00 and its tax into 20.00
    // given back. The run finds no problem, but lists Ann because the rate that applies is not
    // clear.
    Pay(ann, 5, 16, -2'000'00, {{disability, 40'00, -2'000'00}});
    EXPECT_EQ(Check(), nothingFound);
    EXPECT_THAT(left.rateUnclear, ElementsAre("Ann"));
}

TEST_F(Verification, PaidLeaveIsVerifiedThoughItIsNotSelfAdjusting) {
    const std::int32_t leave = Item("NY - City Resident");
    Edit<CCPayItem>(leave, [](auto& item) { item.SetDefaultAmount(-PerCent(1, 0)); });
    Edit<CPayrollEmployee>(ann, [&](auto& employee) {
        employee.LocalItemsInsert(0);
        employee.SetLocalItemsPayItem(0, CCPayItem(leave));
    });
    // At 1 percent 10.00 are due, so 5.00 are missing for every law in the list below. Only the
    // laws 206 and 207 are verified although the table does not mark them as self-adjusting; for
    // the others the shortage goes unreported.
    Pay(ann, 7, 15, 1'000'00, {{leave, -5'00, 1'000'00}});
    const std::pair<std::int16_t, std::int32_t> cases[] = {
        {205, nothingFound}, {206, underpaidNow}, {207, underpaidNow}, {208, nothingFound}};
    for (const auto& [law, result] : cases) {
        CTaxTable::Fill({.laws = {{.law = law, .category = OtherTax, .jurisdiction = newYork, .rateFromItem = true}}});
        Edit<CCPayItem>(leave, [number = law](auto& item) { item.EditFields().taxLaw = number; });
        EXPECT_EQ(Check(), result) << law;
    }
}

TEST_F(Verification, TheWageBaseOfASingleTaxIsCorrectedAlone) {
    CWizPayDiag wizard;
    // Both wage bases are wrong, the employee's by 100.00 and the company's by 200.00. Only the
    // second may be booked, since the calls below name that tax alone.
    Pay(ann, 7, 15, 1'000'00, {{socialSecurity, -62'00, 900'00}, {socialSecurityCompany, 62'00, 800'00}});
    ASSERT_TRUE(wizard.PayDiagInit() && wizard.EmployeeInit(false, nullptr, nullptr, false));
    desk.CancelWorkAt(1); // the run loads the amounts and corrects nothing
    ASSERT_FALSE(wizard.VerifyEmpTrans(wizard.GetToday(), true, CWizPayDiag::allEmployees, true));
    const CCPayItem tax(socialSecurityCompany);
    const auto correctFrom = [&](DateType32 first) {
        return wizard.GetEmployeeAmountsByID(ann)->CreateWageBaseTransForPeriods(
            first, {12, 31, year}, text::CheckupAdjustmentMemo.entry, &tax);
    };
    EXPECT_EQ(correctFrom({7, 2, year}), 0); // the quarter begins before the range
    EXPECT_EQ(correctFrom({7, 1, year}), 1);
    // The same call again finds nothing, because the entry just booked is already counted in the
    // loaded amounts.
    EXPECT_EQ(correctFrom({7, 1, year}), 0);
    EXPECT_THAT(Booked(), ElementsAre("8/20 Social Security Company: 0 / 20000 / 0"));
}

TEST_F(Verification, ATaxThatCannotBeComputedIsLeftAlone) {
    PayShort(ann, 7, 5'00);
    // Ann is 5.00 short, but the calculation reports an error, so there is no figure to correct
    // towards. Taking a failed result as zero would give back all her tax.
    CTaxTable::GetTaxTable()->SetCalculation([](const auto&) { return TaxBaseProxy::Result{.error = true}; });
    const std::int32_t bob = Hire("Bob");
    WorkIn(bob, newJersey);
    // Without a rate on the item Bob's unemployment tax cannot be computed either. He reaches the
    // same list as Ann by another way.
    Edit<CCPayItem>(newJerseySui, [](auto& item) { item.SetDefaultAmount({}); });
    Pay(bob, 7, 15, 1'000'00, {{newJerseySui, 20'00, 1'000'00}});
    EXPECT_EQ(Correct(), nothingFound);
    EXPECT_THAT(Booked(), IsEmpty());
    EXPECT_THAT(left.notChecked, ElementsAre("Ann", "Bob"));
}

// Each year has its own limits. The next table may arrive in December, and the last one may never have been replaced.
TEST_F(Verification, ATaxTableCorrectsOnlyTheTimeThatItCovers) {
    for (const std::int32_t month : {2, 7}) {
        Pay(ann, month, 15, 1'000'00, {{socialSecurity, -60'00, 900'00}, {socialSecurityCompany, 62'00, 1'000'00}});
    }
    // The tables belong to the next year, to the last year, and to the last year with a grace
    // period until 1/31. None may be used for this year's quarters, and the grace period does not
    // change that.
    const TaxTableData ofOtherYears[] = {
        {.laws = Laws(), .validFrom = {1, 1, year + 1}},
        {.laws = Laws(), .validUntil = {12, 31, year - 1}},
        {.laws = Laws(), .validUntil = {12, 31, year - 1}, .graceUntil = {1, 31, year}},
    };
    for (const TaxTableData& table : ofOtherYears) {
        CTaxTable::Fill(table);
        // The check comes first and the correction second, and both must book nothing. This
        // matters for the check as well, since it would otherwise put the wage bases right.
        for (const bool corrects : {false, true}) {
            EXPECT_EQ(corrects ? Correct() : Check(), nothingFound) << &table - ofOtherYears;
            EXPECT_THAT(Booked(), IsEmpty()) << &table - ofOtherYears;
            EXPECT_THAT(left.notChecked, ElementsAre("Ann"));
        }
    }

    // The table ends with the second quarter, so only the paycheck of February is corrected. July
    // stays as it was, and Ann is still listed as not checked.
    CTaxTable::Fill({.laws = Laws(), .validUntil = {6, 30, year}});
    Correct();
    EXPECT_THAT(Booked(), ElementsAre("3/31 Social Security Employee: 0 / 10000 / 0",
                                      "3/31 Social Security Employee: -200 / 0 / 0"));
    EXPECT_THAT(left.notChecked, ElementsAre("Ann"));
    // The table starts on the last day of the year and yet covers July: a start anywhere in the
    // year does not leave out the quarters before it. February was corrected above and is not
    // booked again.
    CTaxTable::Fill({.laws = Laws(), .validFrom = {12, 31, year}});
    Correct();
    EXPECT_THAT(Booked(), ElementsAre("8/20 Social Security Employee: 0 / 10000 / 0",
                                      "8/20 Social Security Employee: -200 / 0 / 0"));
}

TEST_F(Verification, AnExpiredTaxTableStillCorrectsTheYearThatItWasFor) {
    PayShort(ann, 11, 2'00);
    StopClockAt({2, 5, year + 1});
    CTaxTable::Fill({.laws = Laws(), .validFrom = {1, 1, year}, .validUntil = {12, 31, year}});
    CWizPayDiag wizard;
    // The clock already stands in the next year. Setting the wizard's day back to 12/31 makes the
    // run take the year that the table was made for, and the correction is dated in that year.
    CVfyWizBase::SetToday({12, 31, year});
    ASSERT_TRUE(wizard.PayDiagInit() && wizard.EmployeeInit(true, nullptr, nullptr, false));
    ASSERT_TRUE(wizard.VerifyEmpTrans(CVfyWizBase::GetToday(), true, CWizPayDiag::allEmployees, false));
    EXPECT_THAT(Booked(), ElementsAre("12/31 Social Security Employee: -200 / 0 / 0"));
}

// --- changes of state

TEST_F(Verification, WageBasesOfSomeoneWhoMovesAndCrossesLimitsInOneQuarter) {
    WorkIn(ann, newJersey);
    Edit<CPayrollEmployee>(ann, [](auto& employee) { employee.SetSubjectToSSEC(1); });
    const auto payWithoutLimits = [&](std::int32_t month, std::int32_t day, std::int64_t gross, std::int32_t sui) {
        Pay(ann, month, day, gross, {{socialSecurity, 0, gross}, {socialSecurityCompany, 0, gross}, {sui, 0, gross}});
    };
    // Sorted by date, the Social Security wages are 10,000.00, 16,000.00, 19,000.00 and 22,000.00,
    // which is 2,000.00 over the limit of 20,000.00. New York counts 16,000.00 against 12,500.00
    // and New Jersey 6,000.00 against 5,000.00.
    payWithoutLimits(6, 30, 3'000'00, newJerseySui); // not entered in date order
    payWithoutLimits(2, 15, 10'000'00, newYorkSui);
    payWithoutLimits(4, 15, 6'000'00, newYorkSui);
    payWithoutLimits(5, 15, 3'000'00, newJerseySui);
    Check();
    // New York's 3,500.00 are taken back on 5/14, the day before the first New Jersey paycheck.
    // The others are dated at the end of the quarter.
    EXPECT_THAT(
        Booked(),
        ElementsAre("5/14 NY - Unemployment Company: 0 / -350000 / 0", "6/30 Social Security Employee: 0 / -200000 / 0",
                    "6/30 Social Security Company: 0 / -200000 / 0", "6/30 NJ - Unemployment: 0 / -100000 / 0"));

    // New York's tax is then booked on the day of a New Jersey paycheck, which must not look like a move back.
    Correct();
    // In the second quarter New York has 2,500.00 left to tax, at 4.1 percent 102.50. New Jersey
    // takes 2 percent of 5,000.00, and Social Security 6.2 percent of the remaining 10,000.00.
    EXPECT_THAT(Booked(), testing::IsSupersetOf(
                              {"6/30 NY - Unemployment Company: 10250 / 0 / 0", "6/30 NJ - Unemployment: 10000 / 0 / 0",
                               "6/30 Social Security Employee: -62000 / 0 / 0"}));
    EXPECT_EQ(Correct(), nothingFound);
    EXPECT_THAT(Booked(), IsEmpty());
}

TEST_F(Verification, AReturnInTheSameQuarterContinuesTowardsTheLimit) {
    WorkIn(ann, newJersey);
    Pay(ann, 4, 1, 4'000'00, {{newJerseySui, 80'00, 4'000'00}});
    Pay(ann, 5, 1, 1'000'00, {{newYorkSui, 41'00, 1'000'00}});
    // The 4,000.00 of April still count, so only 1,000.00 up to New Jersey's limit of 5,000.00 are
    // taxed, at 2 percent 20.00. Starting anew after New York would expect 80.00.
    Pay(ann, 6, 1, 4'000'00, {{newJerseySui, 20'00, 1'000'00}});
    EXPECT_EQ(Correct(), nothingFound);
    EXPECT_THAT(Booked(), IsEmpty());
}

TEST_F(Verification, WagesAfterAMoveToAStateWithoutTheTaxDoNotCountForTheFormerState) {
    WorkIn(ann, GetStateTypeFromString("TX"));
    Pay(ann, 4, 1, 1'000'00, {{newYorkSui, 41'00, 1'000'00}});
    // The paycheck has no unemployment line at all. If its wages were added to New York's, another
    // 41.00 would be found missing.
    Pay(ann, 5, 1, 1'000'00, {});
    EXPECT_EQ(Correct(), nothingFound);
    EXPECT_THAT(Booked(), IsEmpty());
}

TEST_F(Verification, AVoidPaycheckIsNoStayInItsState) {
    WorkIn(ann, newJersey);
    const std::uint32_t wrong = Pay(ann, 4, 1, 0, {{newYorkSui}});
    // The paycheck is voided directly in the database and keeps its New York line, so the checkup
    // itself has to ignore void paychecks when it works out where Ann was.
    RunSql("UPDATE trans SET isVoid = 1 WHERE rec = ?", wrong);
    Pay(ann, 4, 1, 1'000'00, {{newJerseySui, 20'00, 1'000'00}});
    EXPECT_EQ(Correct(), nothingFound);
    EXPECT_THAT(Booked(), IsEmpty());
}

TEST_F(Verification, AnAdjustmentToAFormerStatesTaxIsNoStayInThatState) {
    WorkIn(ann, newJersey);
    // For 1,000.00 of wages the wage base is 100.00 too low, and the tax of 40.00 is 1.00 below
    // the 4.1 percent that are due.
    const std::uint32_t wrong = Pay(ann, 4, 1, 1'000'00, {{newYorkSui, 40'00, 900'00}});
    Correct();
    ASSERT_THAT(Booked(), ElementsAre("4/1 NY - Unemployment Company: 0 / 10000 / 0",
                                      "6/30 NY - Unemployment Company: 100 / 0 / 0"));

    // The paycheck is replaced. Only the two adjustments still name New York, and they are reversed.
    RunSql("UPDATE trans SET isVoid = 1 WHERE rec = ?", wrong);
    Pay(ann, 4, 1, 1'000'00, {{newJerseySui, 20'00, 1'000'00}});
    Pay(ann, 5, 1, 1'000'00, {{newJerseySui, 20'00, 1'000'00}});
    Correct();
    EXPECT_THAT(Booked(), ElementsAre("6/30 NY - Unemployment Company: 0 / -10000 / 0",
                                      "6/30 NY - Unemployment Company: -100 / 0 / 0"));
    EXPECT_EQ(Correct(), nothingFound);
    EXPECT_THAT(Booked(), IsEmpty());
}

// Ann moves back and forth and sometimes returns pay, her taxes are wrong at random, and they are corrected now and
// then during the year.
TEST_F(Verification, CorrectionsDuringARandomYearAddUpToTheRightTaxes) {
    struct Tax {
        std::int32_t item;
        std::int64_t perMille, limit;
        std::int64_t gross = 0;
        std::array<std::int64_t, 4> wageBase = {}; // by quarter
    };
    Tax taxes[] = {{socialSecurityCompany, 62, 20'000'00}, {newYorkSui, 41, 12'500'00}, {newJerseySui, 20, 5'000'00}};
    // The fixed seed gives the same year at each run, so a failure can be repeated. The standard
    // defines the numbers of mt19937 but not those of its distributions, which is why below uses a
    // plain remainder.
    std::mt19937 random(5);
    const auto below = [&](std::uint32_t count) { return static_cast<std::int64_t>(random() % count); };
    bool inNewYork = true;
    // Subtracting -14 days steps forward by two weeks, until the date leaves the year.
    for (DateType32 day(1, 3, year); day.GetYear() == year; day = DateSub(day, -14)) {
        if (below(4) == 0) inNewYork = !inNewYork;
        WorkIn(ann, inNewYork ? newYork : newJersey);
        Edit<CPayrollEmployee>(ann, [](auto& employee) { employee.SetSubjectToSSEC(1); });
        if (below(4) == 0) {
            StopClockAt(day);
            Correct();
        }
        // In one of three cases on average Ann returns up to 4,999.99, otherwise she earns 100.00
        // to 2,599.99. Her wages can therefore fall below a limit again after they have passed it.
        const std::int64_t gross = below(3) == 0 ? -below(5'000'00) : 100'00 + below(2'500'00);
        std::vector<Line> lines;
        for (Tax* tax : {&taxes[0], &taxes[inNewYork ? 1 : 2]}) {
            const std::int64_t before = std::exchange(tax->gross, tax->gross + gross);
            // Only the part that moves the capped total counts. With a limit of 5,000.00, going
            // from 4,000.00 to 6,500.00 adds 1,000.00, and returning 2,000.00 after that gives
            // 4,500.00 - 5,000.00 = -500.00.
            const std::int64_t wageBase = std::min(tax->gross, tax->limit) - std::min(before, tax->limit);
            tax->wageBase.at(static_cast<std::size_t>((day.GetMonth() - 1) / 3)) += wageBase;
            // The tax is random, and the wage base is wrong about half the time. The correct
            // figures are kept only in taxes, apart from what the database holds.
            lines.push_back({tax->item, below(50'00), below(2) == 0 ? gross : below(1'000'00)});
        }
        Pay(ann, day.GetMonth(), day.GetDay(), gross, lines);
    }
    StopClockAt({12, 31, year});
    Correct();
    for (const Tax& tax : taxes) {
        for (std::size_t quarter = 0; quarter < tax.wageBase.size(); ++quarter) {
            SCOPED_TRACE(CCPayItem(tax.item).GetName().str() + " in quarter " + std::to_string(quarter + 1));
            Statement sums("SELECT sum(amount), sum(wageBase) FROM pay_year "
                           "WHERE employee = ? AND payItem = ? AND quarter = ?");
            ASSERT_TRUE(sums.Bind(1, ann).Bind(2, tax.item).Bind(3, quarter).Step());
            // The tax is rounded once for the whole quarter and not for each paycheck, so the
            // cents cannot drift apart. For example, 5,000.00 at 20 per mille gives 100.00.
            EXPECT_EQ(sums.Int(0), std::llround(static_cast<double>(tax.wageBase[quarter] * tax.perMille) / 1000));
            EXPECT_EQ(sums.Int(1), tax.wageBase[quarter]);
        }
    }
    Booked();
    EXPECT_EQ(Correct(), nothingFound);
    EXPECT_THAT(Booked(), IsEmpty());
}

// --- failures

TEST_F(Verification, WhatIsNotRecordedIsNeitherLoggedNorLeftHalfDone) {
    Pay(ann, 7, 15, 1'000'00, {{socialSecurity, -60'00, 1'000'00}, {socialSecurityCompany, 60'00, 1'000'00}});
    // Each fault strikes at another step of booking a correction: preparing it, locking, writing
    // or reading. Whichever step fails, no entry, log line or open buffer may remain, and Ann must
    // be reported as not corrected.
    const std::function<void()> faults[] = {
        [] { RefuseNext("AllocTEdit"); },
        [] { RefuseNext("FinishTransForLiabAdjust"); },
        [] { RefuseNext("PreValidateTrans"); },
        [] { RefuseNext("TEditGetInternalLocks"); },
        [] { Refuse(StoreOperation::Lock, {.lock = LockKind::ListElement, .group = nameList}); },
        [] { Refuse(StoreOperation::Write, {.table = "pay_year"}); },
        [] { Refuse(StoreOperation::Read, {.table = "account"}); },
    };
    for (const auto& fault : faults) {
        SCOPED_TRACE(&fault - faults);
        fault();
        Correct();
        EXPECT_THAT(Booked(), IsEmpty());
        EXPECT_THAT(LogPage(), HasSubstr("No adjustments"));
        EXPECT_THAT(left.notCorrected, ElementsAre("Ann"));
        EXPECT_EQ(OpenBuffers(), 0);
    }
    // The same paycheck served all the failed runs. That both taxes can now be corrected shows
    // that no fault left anything behind that blocks or falsifies a later run.
    Correct();
    EXPECT_EQ(Booked().size(), 2u);
}

TEST_F(Verification, AYearThatAnotherUserChangesDuringTheRunIsNotCorrected) {
    Pay(ann, 2, 15, 1'000'00, {{socialSecurity, -60'00, 900'00}, {socialSecurityCompany, 62'00, 1'000'00}});
    const std::uint32_t paycheck =
        Pay(ann, 3, 15, 1'000'00, {{socialSecurity, -62'00, 1'000'00}, {socialSecurityCompany, 62'00, 1'000'00}});
    CWizPayDiag wizard;
    ASSERT_TRUE(wizard.PayDiagInit() && wizard.EmployeeInit(true, nullptr, nullptr, false));
    desk.CancelWorkAt(1); // the run loads the amounts and corrects nothing
    ASSERT_FALSE(wizard.VerifyEmpTrans(wizard.GetToday(), true, CWizPayDiag::allEmployees, true));
    CVfyEmpAmts& amounts = *wizard.GetEmployeeAmountsByID(ann);
    const DateType32 first(1, 1, year), last(3, 31, year);
    EXPECT_EQ(amounts.CreateWageBaseTransForPeriods(first, last, text::CheckupAdjustmentMemo.entry), 1);
    EXPECT_THAT(Booked(), ElementsAre("3/31 Social Security Employee: 0 / 10000 / 0"));

    // Changes the year behind the wizard's back, after it has loaded the amounts. 2.00 are missing
    // with or without this paycheck, but the loaded figures no longer match the database, so
    // nothing may be booked from them.
    RunSql("UPDATE trans SET isVoid = 1 WHERE rec = ?", paycheck);
    std::string message;
    std::int16_t problem = 0;
    amounts.VerifyPeriodAmounts(message, first, last, problem, CheckupStartMode::AllPeriods);
    EXPECT_THAT(Booked(), IsEmpty());
    EXPECT_THAT(wizard.GetLeftOver().notCorrected, ElementsAre("Ann"));
}

TEST_F(Verification, NothingIsBookedInAYearThatTheTaxServiceHandles) {
    Pay(ann, 7, 15, 1'000'00, {{socialSecurity, -62'00, 900'00}, {socialSecurityCompany, 62'00, 1'000'00}});
    const auto activateIn = [](std::int32_t since) {
        SetFeatureStatus(FeatureTFP);
        GetPPayrollDynPrefs()->SetWendraDtActive(DateToDateAndTime({1, 1, since}, 12, 0, 0));
    };
    activateIn(year);
    CWizPayDiag wizard;
    ASSERT_TRUE(wizard.PayDiagInit() && wizard.EmployeeInit(false, nullptr, nullptr, false));
    // The wage base that may not be booked is handed over in a list instead. The second run must
    // fill the list afresh, or the same 100.00 would stand there twice.
    for (std::int32_t run = 0; run < 2; ++run) {
        ASSERT_TRUE(wizard.VerifyEmpTrans(wizard.GetToday(), true, CWizPayDiag::allEmployees, true));
        EXPECT_EQ(wizard.GetWageBaseAdjustmentCount(), 0);
        ASSERT_EQ(wizard.GetUnbookedWageBases().size(), 1u);
        EXPECT_EQ(wizard.GetUnbookedWageBases()[0].wageBase, BalFromCents(100'00));
    }
    EXPECT_THAT(Booked(), IsEmpty());

    // The service now starts only next year, so this year's wage base is booked again and the list
    // becomes empty, even though the same wizard is used.
    activateIn(year + 1);
    ASSERT_TRUE(wizard.VerifyEmpTrans(wizard.GetToday(), true, CWizPayDiag::allEmployees, true));
    EXPECT_THAT(Booked(), ElementsAre("8/20 Social Security Employee: 0 / 10000 / 0"));
    EXPECT_THAT(wizard.GetUnbookedWageBases(), IsEmpty());
}

TEST_F(Verification, AFailedReadOrACancelIsNoCompletedRun) {
    PayShort(ann, 2, 5'00);
    PayShort(ann, 7, 5'00);
    CWizPayDiag wizard;
    ASSERT_TRUE(wizard.PayDiagInit() && wizard.EmployeeInit(true, nullptr, nullptr, false));
    // When the amounts cannot be read the run must return false. An empty problem mask alone would
    // look like a year without errors.
    FailQuery(QueryFailure::Fails);
    EXPECT_FALSE(wizard.VerifyEmpTrans(wizard.GetToday(), true, -1, true));
    EXPECT_EQ(wizard.GetProblemMask(), 0);

    // The cancel comes after the first quarter has been dealt with. Its correction stays booked
    // and its problem stays in the mask, while the third quarter is not touched.
    desk.CancelWorkAt(2);
    EXPECT_FALSE(wizard.VerifyEmpTrans(wizard.GetToday(), true, -1, true));
    EXPECT_EQ(wizard.GetProblemMask(), CheckupResult::OtherProblem);
    EXPECT_THAT(Booked(), ElementsAre("3/31 Social Security Employee: -500 / 0 / 0"));
}

TEST_F(Verification, AQuarterThatIsVerifiedTwiceInOneRunIsCorrectedOnce) {
    Pay(ann, 5, 15, 1'000'00, {{socialSecurity, -62'00, 900'00}, {socialSecurityCompany, 62'00, 1'000'00}});
    CWizPayDiag wizard;
    ASSERT_TRUE(wizard.PayDiagInit() && wizard.EmployeeInit(false, nullptr, nullptr, false));
    // The wage base lacks 100.00. A second entry for the same quarter would raise it to 1,100.00,
    // so the count has to stay at one.
    EXPECT_TRUE(wizard.VerifyEmpTrans({4, 1, year}, true, 0, false));
    EXPECT_EQ(wizard.GetWageBaseAdjustmentCount(), 1);
}

TEST_F(Verification, ADateAfterThisQuarterDoesNotLeaveItOut) {
    PayShort(ann, 8, 101);
    CWizPayDiag wizard;
    ASSERT_TRUE(wizard.PayDiagInit() && wizard.EmployeeInit(false, nullptr, nullptr, false));
    // The given date lies in the quarter after today's, yet the 1.01 missing in August must still
    // be reported as a current underpayment.
    EXPECT_TRUE(wizard.VerifyEmpTrans({10, 1, year}, true, CWizPayDiag::allEmployees, false));
    EXPECT_EQ(wizard.GetProblemMask(), underpaidNow);
}

// --- the payroll tax engine

namespace {

// An engine that computes the employee's Social Security as 7% of the salary, and its wage base as half of it.
class EngineVerification : public Verification {
public:
    EngineVerification() {
        PayShort(ann, 7, 0);
        // The wages are found by the salary item, and without one they count as zero. The last
        // result belongs to a law that no item has, and its amount is too large for 32 bits. The
        // lambda uses the fixture through this, so copies of the engine still depend on the test
        // object.
        engine.calculate = [this](DateType32, std::int32_t, const auto& items, auto& results) {
            const auto pay = std::ranges::find(items, salary, &VXPCalcPayrollItem::record);
            const std::int64_t gross = pay == items.end() ? 0 : BalToCents(pay->amount);
            results = {{SocialSecurityEmployeeLaw, -gross * 7 / 100, gross / 2, gross},
                       {SocialSecurityEmployeeLaw, -1, 1, 1}, // the first result of a law counts
                       {999, 5'000'000'000, 0, 0}};
            return true;
        };
    }

    PayrollTaxEngine engine{.used = true, .canCorrect = [](std::int32_t, bool, DateType32) { return true; }};
};

// For 1,000.00 the engine wants 70.00 of tax on a wage base of 500.00. Booked are 62.00 on
// 1,000.00, so 8.00 more tax and 500.00 less wage base are expected.
const auto figuresOfEngine =
    ElementsAre("8/20 Social Security Employee: 0 / -50000 / 0", "8/20 Social Security Employee: -800 / 0 / 0");

} // namespace

TEST_F(EngineVerification, TakesTheEnginesFiguresAndLeavesATaxWithoutAny) {
    SetPayrollTaxEngine(engine);
    Correct();
    EXPECT_THAT(Booked(), figuresOfEngine);
    EXPECT_THAT(left.notChecked, ElementsAre("Ann")); // the company's share
    EXPECT_FALSE(log.Has("Mismatch"));
    Correct();
    EXPECT_THAT(Booked(), IsEmpty());
}

TEST_F(EngineVerification, AFilterOfTaxesStillGivesTheEngineTheWages) {
    SetPayrollTaxEngine(engine);
    // The filter limits which taxes are corrected, not what the engine is given. If the salary
    // were filtered out too, the engine would compute zero. The company's share is not asked for,
    // so nobody is listed as not checked.
    const CVfyWizBase::RecordSet only{socialSecurity};
    Correct(&only);
    EXPECT_THAT(Booked(), figuresOfEngine);
    EXPECT_THAT(left.notChecked, IsEmpty());
}

TEST_F(EngineVerification, ComparingLogsTheDifferences) {
    // With compare set, the tax table computes as well. The engine's figures are still the ones
    // booked, and the table's serve only for the log.
    engine.compare = true;
    SetPayrollTaxEngine(engine);
    Correct();
    EXPECT_THAT(Booked(), figuresOfEngine);
    EXPECT_TRUE(log.Has("for employee Ann. Tax from VX :  -6200 Tax from PTE  -7000"));
    EXPECT_TRUE(log.Has("Wagebase from VX :  100000 Wabebase from PTE  50000"));
    EXPECT_TRUE(log.Has("for employee Ann. Tax id 999. Tax calculated 5000000000"));
}

TEST_F(EngineVerification, AMissingOrFailingEngineCorrectsNothing) {
    PayShort(ann, 8, 5'00);
    // Each copy is broken in one way: no calculation, no permission callback, a calculation that
    // fails, and a permission that is refused. In each case the missing 5.00 are left alone, and
    // the tax table does not step in.
    PayrollTaxEngine broken[] = {engine, engine, engine, engine};
    broken[0].calculate = nullptr;
    broken[1].canCorrect = nullptr;
    broken[2].calculate = [](auto&&...) { return false; };
    broken[3].canCorrect = [](auto&&...) { return false; };
    for (const PayrollTaxEngine& one : broken) {
        SetPayrollTaxEngine(one);
        EXPECT_EQ(Correct(), nothingFound);
        EXPECT_THAT(Booked(), IsEmpty());
        EXPECT_THAT(left.notChecked, ElementsAre("Ann"));
    }
    EXPECT_TRUE(log.Has("Error Creating Tax calculator") && log.Has("Error Creating Tax Correction Controller"));

    // The engine still cannot calculate, but comparing makes the table's figures available, and
    // the correction is then taken from them.
    broken[0].compare = true; // now the tax table computes too
    SetPayrollTaxEngine(broken[0]);
    Correct();
    EXPECT_THAT(Booked(), ElementsAre("8/20 Social Security Employee: -500 / 0 / 0"));
}

// --- the results through a handle

TEST_F(Verification, AHandleGivesTheResultsByQuarter) {
    PayShort(ann, 5, 101);
    PayShort(ann, 7, 2'00);
    PayShort(Hire("Bob"), 5, 100);
    void* const handle = VerifInit(1, 0);
    ASSERT_EQ(VerifGetNumOfEmployees(handle), 2);
    // The handle counts items from zero while item records start at one, hence the subtraction.
    // Employees and quarters are counted from zero too, so quarter 1 is the second.
    const std::int32_t item = socialSecurity - 1;
    char name[verifNameSize];
    EXPECT_EQ(VerifGetPIName(handle, 0, item, name), 0);
    EXPECT_STREQ(name, "Social Security Employee");
    BalType amounts[4];
    // The four results are the booked and the expected tax, then the booked and the expected wage
    // base. The employee's tax comes without its minus sign: 62.00 - 1.01 = 60.99.
    EXPECT_EQ(VerifGetAmountsForQtr(handle, 0, item, amounts, amounts + 1, amounts + 2, amounts + 3, 1), 0);
    EXPECT_THAT(
        amounts, ElementsAre(BalFromCents(60'99), BalFromCents(62'00), BalFromCents(1'000'00), BalFromCents(1'000'00)));
    EXPECT_EQ(VerifGetPbTypeForQtr(handle, 0, item, 1), CheckupProblem::PriorPeriod);
    EXPECT_EQ(VerifGetPbTypeForQtr(handle, 0, item, 2), CheckupProblem::Underpaid);
    EXPECT_TRUE(VerifIsEePbForQtr(handle, 0, 1));
    // Bob is short by exactly 1.00, which is within the tolerance, so his second quarter is no
    // problem while Ann's is.
    EXPECT_FALSE(VerifIsEePbForQtr(handle, 0, 0) || VerifIsEePbForQtr(handle, 1, 1));
    EXPECT_FALSE(VerifIsPIProblemForQtr(handle, 0, socialSecurityCompany - 1, 1));

    // A quarter or employee out of range is answered with a problem and not with a clean result,
    // so a caller with a wrong index cannot take it for a pass.
    EXPECT_TRUE(VerifIsEePbForQtr(handle, 1, 4) && VerifIsEePbForQtr(handle, 1, -1) && VerifIsEePbForQtr(handle, 2, 0));
    EXPECT_EQ(VerifGetPIName(handle, 0, VerifGetNumOfPIForEe(handle, 0), name), 1);
    EXPECT_EQ(VerifGetAmountsForQtr(handle, 0, item, amounts, nullptr, amounts + 2, amounts + 3, 1), 1);
    EXPECT_EQ(VerifTerminate(handle), 1);
    EXPECT_EQ(VerifTerminate(nullptr), 0);
    EXPECT_THAT(log.checks, ElementsAre("pVerif"));
}

TEST_F(Verification, AHandleForOneEmployeeGivesPriorAndCurrentResults) {
    const std::int32_t bob = Hire("Bob");
    PayShort(bob, 2, 1'00);
    PayShort(bob, 5, 1'00);
    PayShort(bob, 7, 3'00);
    // The handle holds only Bob, so his index is 0 although Ann was hired before him.
    void* const handle = VerifInit(0, bob);
    ASSERT_EQ(VerifGetNumOfEmployees(handle), 1);
    BalType tax, expected, other;
    // The prior result adds the first two quarters, 1.00 + 1.00. Both wage bases go into the same
    // variable because the test does not look at them.
    VerifGetAmountsForPriorQtr(handle, 0, socialSecurity - 1, &tax, &expected, &other, &other);
    EXPECT_EQ(BalToCents(expected) - BalToCents(tax), 2'00);
    VerifGetAmountsForCurrentQtr(handle, 0, socialSecurity - 1, &tax, &expected, &other, &other);
    EXPECT_EQ(BalToCents(expected) - BalToCents(tax), 3'00);
    EXPECT_TRUE(VerifIsEePbForPriorQtr(handle, 0) && VerifIsEePbForCurrentQtr(handle, 0));
    VerifTerminate(handle);

    // No handle is given out when the employee cannot be read, nor below when there is no tax
    // table. A caller has to test for null before asking for results.
    Refuse(StoreOperation::Read, {.table = "name", .record = static_cast<std::uint32_t>(bob)});
    EXPECT_EQ(VerifInit(0, bob), nullptr);
    CTaxTable::Remove();
    EXPECT_EQ(VerifInit(0, 0), nullptr);
}
