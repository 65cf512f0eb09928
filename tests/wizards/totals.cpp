// Worked cases of the payroll totals. tests/program/totals.cpp compares random years with plain SQL.
#include "host/hostbase/query.h"
#include "host/hostbase/working.h"
#include "host/storehost/filemgr.h"
#include "host/storehost/refuse.h"
#include "host/storehost/statement.h"
#include "host/wagecalc/employee.h"
#include "host/wagecalc/taxtable.h"
#include "tests/fixture/booking.h"
#include "tests/fixture/fixture.h"
#include "wizards/totalsaccumulator.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using testing::FieldsAre;

constexpr char rosa[] = "Rosa Albers", tomas[] = "Tomas Berg", nadia[] = "Nadia Clemens";
constexpr char withholding[] = "NY - Withholding", futa[] = "Federal Unemployment";
constexpr char newYorkSui[] = "NY - Unemployment Company", newJerseySui[] = "NJ - Unemployment Company";

// Dates in the tests fall in 2021 unless a year is written out.
DateType32 Day(std::int32_t month, std::int32_t day) { return {month, day, 2021}; }
// Sign and size are passed separately, so Rate(-2) is built from false and 2. Zero counts as
// positive.
BalType Rate(std::int64_t percent) { return QntyCreate(percent >= 0, std::abs(percent), 0, true); }
std::int32_t RecordOf(const std::string& employee) { return Named<CName>(employee).GetRecNum(); }

template <class Record>
std::vector<Record> Records(PayrollTotalsList& list) {
    std::vector<Record> records;
    const std::unique_ptr<PayrollTotalsList::Iterator> at(list.MakeIterator());
    for (auto* record = at->First(); record; record = at->Next()) records.push_back(dynamic_cast<Record&>(**record));
    return records;
}

void FillTaxTable(const std::vector<TaxLaw>& laws) { CTaxTable::Fill({.version = 1000, .laws = laws}); }

class PayrollTotals : public BakeryTest {
public:
    // Builds a new accumulator from the current params and destroys the one before it. References
    // taken from an earlier run, such as its lists and maps, must not be used after this call.
    PayrollTotalsAccumulator& Accumulate(DateType32 begin = Day(1, 1), DateType32 end = Day(12, 31)) {
        totals = std::make_unique<PayrollTotalsAccumulator>(begin, end, params);
        EXPECT_TRUE(totals->AccumulateTotals());
        return *totals;
    }
    std::vector<GeneralTotals> General() { return Records<GeneralTotals>(totals->GetCompanyGeneralTotalsList()); }
    std::vector<TaxItemTotals> TaxItems() { return Records<TaxItemTotals>(totals->GetCompanyTaxItemTotalsList()); }
    // Looks at one list of each kind, including one that is kept by employee, so sums left behind
    // in any of these show up.
    bool IsEmpty() {
        return General().empty() && TaxItems().empty() && totals->GetCompanyTaxPaymentTotalsList().IsEmpty() &&
               totals->GetGeneralTotalsListByEmployee(RecordOf(rosa)).IsEmpty();
    }

    PayrollTotalsCalcParams params;
    std::unique_ptr<PayrollTotalsAccumulator> totals;
};

TEST_F(PayrollTotals, PeriodsAreSortedAndKeepTheirPayPeriodsAcrossAnAdjustment) {
    // This item does not count toward gross, so its 7.00 shows up in the net pay only.
    CopyItem("Mileage", "Expenses", [](PayItemRecord& item) { item.adjustGross = 0; });
    // The bookings are out of date order on purpose of the sorting checks below: May comes first,
    // then January and March.
    Book({rosa, Day(5, 7), {{"Salary", 300'00}}, Day(4, 19), Day(5, 2)});
    Book({rosa, Day(1, 8), {{"Salary", 100'00}, {"Expenses", 7'00}, {"401(k) Match", 50'00}}, Day(1, 1), Day(1, 7)});
    // A liability adjustment has no pay period of its own. It must not wipe out the pay period
    // gathered from the paychecks around it.
    Book({.payee = rosa, .date = Day(1, 20), .lines = {{futa, 1'00, 10'00, 25'00}}, .view = TVIEW_LIABADJUST});
    Book({rosa, Day(3, 31), {{"Salary", 200'00}, {"401(k)", -20'00}}, Day(3, 15), Day(3, 28)});
    // Periods without any booking are absent, so February and April have no entry. By month, 8 and
    // 20 January fall together under 31 January.
    const std::pair<VxEnumerations::PayrollTotalsBreakoutType, std::vector<DateType32>> breakouts[] = {
        {VxEnumerations::BreakoutByDate, {Day(1, 8), Day(1, 20), Day(3, 31), Day(5, 7)}},
        {VxEnumerations::BreakoutByMonth, {Day(1, 31), Day(3, 31), Day(5, 31)}},
        {VxEnumerations::BreakoutByQuarter, {Day(3, 31), Day(6, 30)}},
    };
    for (const auto& [breakout, expected] : breakouts) {
        params.breakout = breakout;
        double gross = 0, net = 0;
        Accumulate().GetEmployeeAmounts(RecordOf(rosa), gross, net);
        // Gross is 300 + 100 + 200 = 600. Net adds the 7.00 of expenses and takes off the 20.00
        // deduction, giving 587. The company's match of 50.00 is in neither.
        EXPECT_EQ(std::pair(gross, net), std::pair(600.0, 587.0));
        std::vector<DateType32> ends;
        for (const GeneralTotals& period : General()) ends.push_back(period.GetPeriodEndDate());
        EXPECT_EQ(ends, expected);
    }
    // The last pass of the loop was by quarter, so this is the first quarter. Its pay period runs
    // from the earliest begin, 1 January, to the latest end, 28 March.
    const GeneralTotals first = General().front();
    EXPECT_EQ(first.GetPayPeriodBeginDate(), Day(1, 1));
    EXPECT_EQ(first.GetPayPeriodEndDate(), Day(3, 28));
    EXPECT_EQ(first.GetW2TrackingTotal(65), 50);  // the company's match
    EXPECT_EQ(first.GetW2TrackingTotal(11), -20); // the deduction
    // The adjustment's line gives 10.00 and then 25.00 after its amount; this total takes the
    // 25.00.
    EXPECT_EQ(first.GetTotalFUTAWages(), 25);
}

TEST_F(PayrollTotals, SumsAreExactToTheCent) {
    PayrollItemInfo item(Named<CCPayItem>(withholding).GetRecNum());
    TaxPaymentTotals sum(item, 900'000'000, Day(1, 1), Day(1, 1), Day(1, 1));
    const TaxPaymentTotals dime(item, 0.1, Day(1, 1), Day(1, 1), Day(1, 1));
    // Doubles near 900 million lie about 0.00000012 apart, so each plain addition could be off by
    // half of that. Over 500,000 additions this can grow to about 0.03.
    for (std::int32_t i = 0; i < 500'000; ++i) sum.Add(&dime); // plain doubles would be a cent off
    EXPECT_EQ(sum.GetPaymentAmount(), 900'050'000);
}

TEST_F(PayrollTotals, TaxItemsCarryHoursAndTipsOnRequest) {
    // The minutes are the sixth field of a booked line, so the three fields between amount and
    // minutes are filled with zeros.
    const auto hours = [](const char* item, std::int32_t minutes) { return BookedLine{item, 1'00, 0, 0, 0, minutes}; };
    const BookedLine tax{withholding, -10'00, 90'00, 100'00};
    Book({rosa, Day(2, 5), {hours("Hourly", 30 * 60), hours("Hourly Overtime", 90), {"Counter Tips", 12'34}, tax}});
    Book({tomas, Day(2, 5), {hours("Salary", 60), hours("Hourly Sick", 8 * 60), hours("Salary Vacation", 255), tax}});
    Accumulate();
    // Without the request hours and tips read as 0, but each of the five detailed hour totals
    // reads as -2, which tells "not asked for" from a real zero.
    EXPECT_EQ(std::pair(TaxItems().at(0).GetHours(), TaxItems().at(0).GetTips()), std::pair(0.0, 0.0));
    EXPECT_THAT(TaxItems().at(0).GetHoursTotals(), FieldsAre(-2, -2, -2, -2, -2));
    EXPECT_TRUE(totals->GetTaxItemTotalsListByEmployee(RecordOf(rosa)).IsEmpty());

    // The lines are already booked. Only the requests change, and they take effect with the next
    // Accumulate.
    params.hours = params.tipsSubjectToTax = params.employeeTaxItemTotals = true;
    Accumulate();
    const TaxItemTotals company = TaxItems().at(0);
    // Rosa has 30 + 1.5 hours and Tomas 1 + 8 + 4.25, together 44.75. The regular hours are 30 + 1
    // = 31; overtime, sick and vacation time follow on their own.
    EXPECT_EQ(company.GetHours(), 44.75);
    EXPECT_THAT(company.GetHoursTotals(), FieldsAre(44.75, 31, 1.5, 8, 4.25));
    EXPECT_EQ(company.GetTips(), 12.34);
    // Both paychecks carry the same tax item, so there is one company record, and their incomes of
    // 100.00 each add up to 200.
    EXPECT_EQ(company.GetTotalWagesAndTips(), 200);
    const auto ofTomas = Records<TaxItemTotals>(totals->GetTaxItemTotalsListByEmployee(RecordOf(tomas))).at(0);
    EXPECT_EQ(std::pair(ofTomas.GetHours(), ofTomas.GetTips()), std::pair(13.25, 0.0));
}

TEST_F(PayrollTotals, TheRateIsTheLatestOfTheLinesIfTheLawAllows) {
    CopyItem(withholding, "Levy", [](PayItemRecord& item) { item.taxLaw = 400, item.defaultAmount = Rate(9); });
    // Two rates fall on 5 March, January is booked after March, and April has a rate of zero.
    for (const auto& [month, percent] : {std::pair{3, -2}, {3, -5}, {1, -1}, {4, 0}})
        Book({rosa, Day(month, 5), {{.item = "Levy", .amount = -1'00, .rate = Rate(percent)}}});
    Accumulate();
    // The sums are not built again between the checks below, so the rate follows whatever tax
    // table is in place when it is asked for.
    const auto rate = [&] { return Bal2Double(TaxItems().at(0).GetRate()); };
    EXPECT_DOUBLE_EQ(rate(), 0.09); // without a tax table
    FillTaxTable({{.law = 400, .kind = TaxLaw::TaxedByRate}});
    // April's zero is passed over, and of the two lines of 5 March the one booked first gives the
    // rate. Its -2% is reported without the sign.
    EXPECT_DOUBLE_EQ(rate(), 0.02);
    FillTaxTable({{.law = 400, .kind = TaxLaw::TaxedByRate, .quarterlySelfAdjusting = true}});
    // For a law that adjusts itself by quarter the lines are ignored, and the item's default of 9%
    // is used again.
    EXPECT_DOUBLE_EQ(rate(), 0.09);
}

TEST_F(PayrollTotals, ItemsWithoutALawOfTheirOwnAreKeptApart) {
    // The law is the number expected to come back, not one that is set on the item. It depends on
    // the model as well as on the tracking: tracking 3 gives 887 for the commuter district but 904
    // for the health insurance.
    const struct {
        const char* model;
        std::int16_t tracking;
        std::int32_t law;
        bool printsName;
    } cases[] = {{"NY - Commuter District", 55, 888, true},
                 {"NY - Commuter District", 3, 887, true},
                 {"NY - Commuter District", 0, 889, false},
                 {"NY - Commuter District", 7, 177, false},
                 {"Health Insurance", 3, 904, true}};
    std::vector<BookedLine> lines;
    for (const auto& row : cases) {
        const std::string name = "Law " + std::to_string(row.law);
        // Each row gets an item of its own, named after the expected law, so all five can stand on
        // one paycheck.
        const PayrollItemInfo item(
            CopyItem(row.model, name, [&](PayItemRecord& record) { record.w2Tracking = row.tracking; }));
        EXPECT_EQ(item.GetPrintOnW2As(Named<CPayrollEmployee>(rosa)), row.printsName ? name : "");
        lines.push_back({name, 1'00});
    }
    Book({rosa, Day(1, 5), lines});
    Accumulate();
    std::vector<std::int32_t> laws;
    for (const TaxItemTotals& record : TaxItems()) laws.push_back(record.GetPayItemInfo().GetTaxTableLawID());
    // The records come back in order of their law, although 888 was booked first and 177 fourth.
    EXPECT_THAT(laws, ElementsAre(177, 887, 888, 889, 904));
}

TEST_F(PayrollTotals, AMonthCountsWhenThePayPeriodContainsItsTwelfthDay) {
    // The first month is the one before the first that counts, and the end month is the last that
    // counts. From 12 March to 12 April gives 2 and 4, so March and April count; from 13 March to
    // 11 April gives 3 and 3, so none does. Months outside 2021 are cut off, and a period without
    // dates gives 0 and 0.
    const std::tuple<DateType32, DateType32, std::int32_t, std::int32_t> cases[] = {
        {Day(3, 13), Day(4, 11), 3, 3},     {Day(3, 12), Day(4, 12), 2, 4},        {{12, 20, 2020}, Day(1, 20), 0, 1},
        {Day(12, 1), {1, 5, 2022}, 11, 12}, {{12, 1, 2020}, {12, 31, 2020}, 0, 0}, {{}, {}, 0, 0}};
    for (const auto& [begin, end, first, last] : cases) {
        const PayrollMasterInfo master(1, begin, end, 2021);
        EXPECT_EQ(master.GetFirstMonth(), first);
        EXPECT_EQ(master.GetEndMonth(), last);
    }
}

TEST_F(PayrollTotals, MonthsWorkedAreCountedByLawAndIncludeWorkThatIsPaidLater) {
    CopyItem(newYorkSui, "First", [](PayItemRecord& item) { item.taxLaw = 400; });
    CopyItem(newYorkSui, "Second", [](PayItemRecord& item) { item.taxLaw = 401; });
    Book({rosa, Day(10, 20), {{"Salary", 1}, {"First", 1}}, Day(10, 1), Day(10, 15)});
    // A second paycheck for the same pay period must not count Rosa twice in October.
    Book({rosa, Day(10, 21), {{"Holiday Bonus", 1}, {"First", 1}}, Day(10, 1), Day(10, 15)});
    // This period begins and ends on a twelfth, so Tomas counts in both October and November.
    Book({tomas, Day(11, 20), {{"Hourly", 1}, {"First", 1}}, Day(10, 12), Day(11, 12)});
    // Paid after the end of the window, but for work in December, so it has to count there.
    Book({rosa, {1, 4, 2022}, {{"Salary", 1}, {"Second", 1}}, Day(12, 1), Day(12, 31)});
    Book({.payee = nadia,
          .date = Day(11, 20),
          .lines = {{"Hourly", 1}},
          .payPeriodBegin = Day(11, 1),
          .payPeriodEnd = Day(11, 15),
          .isVoid = true});
    // Takes the member function as a parameter, so that the company's and the employee's records
    // can share it. Months 0 and 13 are included to show that nothing spills over the ends of the
    // year.
    const auto describe = [](const auto& records, auto inMonth) {
        std::string text;
        for (const auto& record : records) {
            text += std::to_string(record.GetTaxTableLawID()) + ":";
            for (std::int32_t month = 0; month <= 13; ++month) text += std::to_string((record.*inMonth)(month));
            text += " ";
        }
        return text;
    };
    // The comparison is strict, so Rosa's paycheck of 4 January 2022 stays.
    RunSql("DELETE FROM trans WHERE date > ?", DateType32(1, 4, 2022).Raw()); // the example's own payroll

    params.monthsWorked = PayrollTotalsCalcParams::MonthsOfCompany;
    auto& summary = Accumulate(Day(10, 1), Day(12, 31)).GetCompanyMonthsWorkedSummaryList();
    // The digits stand for months 0 to 13. Under law 1, which covers the paychecks of both other
    // laws, October has Rosa and Tomas, November Tomas and December Rosa. Nadia's void paycheck
    // adds nothing.
    EXPECT_EQ(describe(Records<EmpMonthsWorkedSummary>(summary), &EmpMonthsWorkedSummary::GetNumEmployeesWorkedInMonth),
              "1:00000000002110 400:00000000002100 401:00000000000010 ");
    // Only the three wage lines of one cent each that were paid inside the window count. The
    // paycheck of January 2022 gives its month worked but no gross.
    EXPECT_EQ(General().at(0).GetGrossPay(), 0.03);

    params.monthsWorked = PayrollTotalsCalcParams::MonthsOfEachEmployee;
    auto& months = Accumulate(Day(10, 1), Day(12, 31)).GetMonthsWorkedListByEmployee(RecordOf(rosa));
    EXPECT_EQ(describe(Records<EmpMonthsWorked>(months), &EmpMonthsWorked::GetWorked),
              "1:00000000001010 400:00000000001000 401:00000000000010 ");
}

TEST_F(PayrollTotals, CountyTaxIsSummedByTheEmployeesCounty) {
    const CCPayItem county(CopyItem("NY - City Resident", "County", [](PayItemRecord& item) { item.taxLaw = 59; }));
    // Returns the changed record without storing it, so the settings below are parsed from memory
    // alone. The bookings further down need the county on disk and write it themselves.
    const auto liveIn = [&](const char* name, const char* setting) {
        auto employee = Named<CPayrollEmployee>(name);
        employee.LocalItemsInsert(1);
        employee.SetLocalItemsPayItem(1, county);
        employee.SetLocalItemsLocalMisc3(1, setting);
        return employee;
    };
    // The name is what follows the number and its dot, with the blanks trimmed. A setting without
    // a dot, or the name "None", means that no county is selected, while "49." gives an empty
    // name.
    const std::pair<const char*, const char*> settings[] = {
        {"49. St. Joseph ", "St. Joseph"},
        {"0. None", "None Selected"},
        {"", "None Selected"},
        {"49", "None Selected"},
        {"49.", ""}};
    for (const auto& [setting, name] : settings)
        EXPECT_EQ(PayrollTotalsAccumulator::ParseCountyName(liveIn(rosa, setting)), name) << setting;

    for (const char* name : {rosa, tomas}) ASSERT_TRUE(liveIn(name, "2. Allen").WriteToDisk(WriteChanged));
    // Nadia has no county stored, so her tax goes to "None Selected". The 1.00 of the second item
    // must not enter any county, as only the first has the county law.
    for (const char* name : {rosa, tomas, nadia})
        Book({name, Day(1, 5), {{"County", -10'10, 500'00}, {"NY - City Resident", -1'00, 1'00}}});
    const auto& counties = Accumulate().GetCountyTotalsForStateInfo();
    EXPECT_EQ(counties.size(), 2u);
    // Rosa and Tomas together: twice -10.10 is -20.20, on twice 500.00 of wages.
    EXPECT_THAT(counties.at("Allen"), FieldsAre(-20.2, 1000, "NY", "Allen"));
    EXPECT_THAT(counties.at("None Selected"), FieldsAre(-10.1, 500, "NY", "None Selected"));
}

TEST_F(PayrollTotals, CreditWagesStopAtTheFederalLimitAcrossStates) {
    AddNewJerseyTaxes();
    // Without a state on the item, the employee's state has to decide. Tomas's record is passed to
    // Notify below for this.
    CopyItem(newYorkSui, "Stateless", [](PayItemRecord& item) { item.state = 0; });
    Book({rosa, Day(1, 5), {{futa, 30'00, 5'000'00}, {newYorkSui, 200'00, 5'000'00, 5'100'00}}});
    Book({rosa, Day(2, 5), {{newJerseySui, 120'00, 4'000'00, 4'000'00}, {futa, 12'00, 2'000'00}}});
    Book({tomas, Day(2, 5), {{futa, 6'00, 1'000'00}, {"Stateless", 40'00, 1'000'00, 1'000'00}}}); // lives in New York
    Book({nadia, Day(2, 5), {{futa, 9'00, 1'500'00}}});
    Accumulate().Notify(Named<CPayrollEmployee>(tomas));
    // The federal wage limit comes from the tax table, so the credit wages cannot be worked out
    // without one.
    EXPECT_FALSE(totals->FinalizeFutaForStateTotals()) << "there is no tax table";

    FillTaxTable({{.law = FutaWithoutCreditLaw, .limit = BalFromCents(7'000'00)}});
    // The second call must leave the result as it is and not add the amounts again.
    for (std::int32_t call = 0; call < 2; ++call) ASSERT_TRUE(totals->FinalizeFutaForStateTotals());
    const auto& states = totals->GetFUTATotalsForStateInfo();
    EXPECT_EQ(states.size(), 2u);
    // New York's credit wages are Rosa's 5,000 and Tomas's 1,000, and the 6,100 is the income of
    // the same two lines. The federal tax of 6 on 1,000 is that of Tomas alone.
    EXPECT_THAT(states.at(GetStateTypeFromString("NY")), FieldsAre(-6, 1000, 6100, -240, 6000));
    // Rosa has used 5,000 of her 7,000 limit in New York, so only 2,000 of the 4,000 in New Jersey
    // are left as credit wages.
    EXPECT_THAT(states.at(GetStateTypeFromString("NJ")), FieldsAre(-12, 2000, 4000, -120, 2000));

    // A window without bookings is no failure. The call succeeds and only leaves a note in the
    // log.
    EXPECT_TRUE(Accumulate(Day(6, 1), Day(6, 30)).FinalizeFutaForStateTotals());
    EXPECT_TRUE(log.Has("TransID to FUTA map is empty!"));
}

TEST_F(PayrollTotals, TheTotalsByStateAddUpTheCompanysUnemploymentTax) {
    constexpr char surcharge[] = "Surcharge", employees[] = "Employees' Share";
    CopyItem(newYorkSui, surcharge, [](auto&) {});
    CopyItem(newYorkSui, employees, [](PayItemRecord& item) { item.employeePaid = 1; });
    // The employees' share stands before the company's line here and after it in the next
    // paycheck, as the order must not change the result.
    Book({rosa, Day(1, 5), {{employees, -5'00, 90'00, 95'00}, {newYorkSui, 40'00, 100'00, 100'00}}});
    Book({rosa, Day(1, 19), {{newYorkSui, 40'00, 100'00, 100'00}, {employees, -5'00, 90'00, 95'00}}});
    Book({rosa, Day(2, 5), {{newYorkSui, 40'00, 100'00, 100'00}, {surcharge, 2'00, 50'00, 50'00}}});
    Book({tomas, Day(1, 5), {{employees, -5'00, 90'00, 95'00}}});
    FillTaxTable({{.law = FutaWithoutCreditLaw, .limit = BalFromCents(7'000'00)}});
    ASSERT_TRUE(Accumulate().FinalizeFutaForStateTotals());
    const auto& states = totals->GetFUTATotalsForStateInfo();
    // Where the company's tax is on the paycheck, the employees' share is left out; it counts only
    // for Tomas, who has nothing else. The tax is 3 x 40 + 2 + 5 = 127, the income 3 x 100 + 50 +
    // 95 = 445 and the wages 3 x 100 + 50 + 90 = 440.
    EXPECT_THAT(states.at(GetStateTypeFromString("NY")), FieldsAre(0, 0, 445, -127, 440));
}

TEST_F(PayrollTotals, TheHireActCountsQualifiedEmployeesAndTheirWagesInItsWindow) {
    const auto pay = [](const char* name, DateType32 date, bool isVoid = false) {
        // The second line has wages of 5.00, which would show up in the sums if other taxes than
        // Social Security were counted.
        const std::vector<BookedLine> lines{{"Social Security Company", 1, 100'10}, {futa, 1, 5'00}};
        Book({.payee = name, .date = date, .lines = lines, .isVoid = isVoid});
    };
    pay(rosa, Day(3, 1)), pay(rosa, Day(5, 1)), pay(rosa, Day(6, 1));
    pay(tomas, Day(3, 1), true), pay(tomas, Day(4, 2)); // before the window
    pay(nadia, Day(5, 1), true);
    pay("Emil Dorn", Day(5, 1));
    const auto count = [&](bool succeeds) {
        PayrollTotalsAccumulator quarter(Day(4, 1), Day(6, 30), params);
        // Emil is announced without the mark that the others get below, so his paycheck of 1 May
        // must stay out of the sums.
        quarter.Notify(Named<CPayrollEmployee>("Emil Dorn"));
        for (const char* name : {rosa, tomas, nadia}) {
            auto employee = Named<CPayrollEmployee>(name);
            employee.SetFederalMisc2("1");
            for (std::int32_t call = 0; call < 2; ++call) quarter.Notify(employee); // counts each time
        }
        EXPECT_EQ(quarter.AccumulateHireActTotals(), succeeds);
        // The nines make sure that the call overwrites all three values, also when the result is
        // zero.
        std::uint32_t newlyPaid = 9, paid = 9;
        double wages = 9;
        quarter.GetCompanyInfo(newlyPaid, paid, wages);
        return std::tuple(newlyPaid, paid, wages, quarter.GetEmployeeInfo(RecordOf(rosa)));
    };
    // Without a tax table there is no window in which the law applies, so the run succeeds with
    // nothing counted.
    EXPECT_THAT(count(true), FieldsAre(0u, 0u, 0, 0));
    FillTaxTable({{.law = SocialSecurityCompanyLaw, .effectiveBegin = Day(4, 15), .effectiveEnd = Day(12, 31)}});
    // Rosa's paychecks of May and June give her 2 x 100.10 = 200.20; the one of March is too
    // early. The company's 400.40 is twice that, because each employee was announced twice.
    EXPECT_THAT(count(true), FieldsAre(2u, 4u, 400.4, 200.2));
    // Three queries still work and the next one fails. What had been gathered until then must not
    // be reported.
    FailQuery(QueryFailure::Fails, 3);
    EXPECT_THAT(count(false), FieldsAre(0u, 0u, 0, 0));
}

TEST_F(PayrollTotals, ABatchOfFormsCountsOnlyItsEmployeesButAllPayments) {
    // The amounts are 1, 2 and 4, so each sum below shows exactly which employees were included.
    Book({rosa, Day(1, 5), {{"Salary", 1'00}}});
    Book({tomas, Day(1, 5), {{"Salary", 2'00}}});
    Book({"Emil Dorn", Day(1, 5), {{"Salary", 4'00}}}); // inactive
    Book({.date = Day(2, 15), .lines = {{withholding, 5'00}}, .view = TVIEW_LIABCHECK});
    params.w2BatchFilter = 1;
    // The range goes by last name, without regard to case, and the upper end takes in names that
    // begin with it: "b" to "d" holds Berg and Dorn, 2 + 4 = 6. "Bat" comes before Berg, so only
    // Albers is left.
    for (const auto& [from, to, gross] : {std::tuple{"A", "Z", 7}, {"b", "d", 6}, {"A", "Bat", 1}, {"X", "Z", 0}}) {
        params.filterFrom = from;
        params.filterTo = to;
        // The payment belongs to no employee, so it is counted even when the range matches nobody.
        EXPECT_EQ(Accumulate().GetCompanyTaxPaymentTotalsList().GetTotalsCount(), 1u);
        EXPECT_EQ(General().empty() ? 0 : General().at(0).GetGrossPay(), gross) << from << " to " << to;
    }
}

TEST_F(PayrollTotals, EveryRunStartsEmptyAndAFailedReadLeavesNoPartialSums) {
    Book(
        {rosa, Day(1, 5), {{.item = "Hourly", .amount = 9'00, .minutes = 60}, {"Counter Tips", 1}, {withholding, -1}}});
    Book({.date = Day(2, 15), .lines = {{withholding, 5'00}}, .view = TVIEW_LIABCHECK});
    params.hours = params.tipsSubjectToTax = true;
    params.monthsWorked = PayrollTotalsCalcParams::MonthsOfCompany;
    // Counting the queries of one good run tells the loop below how many places there are to fail
    // at.
    const std::uint32_t before = QueriesRun();
    Accumulate();
    const std::uint32_t queries = QueriesRun() - before;
    // Keeps the loop from passing without having tested much, should the run make fewer queries.
    ASSERT_GE(queries, 9u);
    for (std::uint32_t skip = 0; skip < queries; ++skip) {
        FailQuery(QueryFailure::Fails, skip);
        // Runs the same accumulator again and not a new one, so sums that are left from the good
        // run would be found as well.
        EXPECT_FALSE(totals->AccumulateTotals()) << "query " << skip;
        EXPECT_TRUE(IsEmpty()) << "query " << skip;
    }
    Refuse(StoreOperation::Read, {.table = "pay_item"});
    EXPECT_FALSE(totals->AccumulateTotals());
    // The progress dialog has to be closed on the failing paths too.
    EXPECT_EQ(OpenWorkingDialogs(), 0);

    // Two runs in a row still give 9.00 + 0.01 = 9.01, so the second does not add to the first.
    for (std::int32_t run = 0; run < 2; ++run) ASSERT_TRUE(totals->AccumulateTotals());
    EXPECT_EQ(General().at(0).GetGrossPay(), 9.01);
    // With this kind of connection the run reports success but gathers nothing, and it clears the
    // sums of the run before. With the company closed it succeeds as well.
    DBMgr::TheConnection().kind = DBMgr::OldIndexFile;
    EXPECT_TRUE(totals->AccumulateTotals());
    EXPECT_TRUE(IsEmpty());
    CompanyFile::Close();
    EXPECT_TRUE(totals->AccumulateTotals());
}

} // namespace
