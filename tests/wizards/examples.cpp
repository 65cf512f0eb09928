// The checkup agrees with the example companies to the cent.
#include "app/example/example.h"
#include "app/host/edits.h"
#include "app/host/host.h"
#include "host/postings/paycheck.h"
#include "host/storehost/statement.h"
#include "host/wagecalc/taxtablefile.h"
#include "tests/fixture/fixture.h"
#include "wizards/paydiag.h"

#include <gmock/gmock.h>

namespace {

std::int64_t CountTransactions() {
    Statement count("SELECT count(*) FROM trans");
    return count.Step() ? count.Int(0) : -1;
}

// The correction mode has no tolerance, and both modes book wrong wage bases.
void ExpectNothingFoundOrBooked() {
    const std::int64_t transactions = CountTransactions();
    for (const bool correct : {false, true}) {
        CWizPayDiag checkup;
        if (correct) checkup.SetWizStartMode(CheckupStartMode::AllPeriods);
        ASSERT_TRUE(checkup.PayDiagInit() && checkup.EmployeeInit(correct, nullptr, nullptr, false));
        EXPECT_TRUE(checkup.VerifyEmpTrans(checkup.GetToday(), true, CWizPayDiag::allEmployees, false));
        EXPECT_EQ(checkup.GetProblemMask(), CheckupResult::Completed);
        EXPECT_THAT(checkup.GetLeftOver().notChecked, testing::IsEmpty());
    }
    EXPECT_EQ(CountTransactions(), transactions);
}

// Repeats the newest payroll one pay period later, and returns its date.
DateType32 PayAgain() {
    std::vector<std::unique_ptr<CPaycheck>> copies;
    Statement newest("SELECT rec FROM trans WHERE view = ?1 AND date = (SELECT max(date) FROM trans WHERE view = ?1)");
    newest.Bind(1, TVIEW_PAYCHECK);
    while (newest.Step()) copies.push_back(host::CopyPaycheck(static_cast<std::uint32_t>(newest.Int(0))));
    const host::CheckedPayDate date(DateAdd(copies.at(0)->GetDate(), example::payPeriodDays));
    for (const auto& copy : copies) EXPECT_TRUE(host::SaveWithNewTaxes(*copy, date));
    return date.Date();
}

const std::pair<const char*, void (*)()> examples[] = {
    {"bakery", [] { example::MakeBakery(":memory:"); }},     {"garage", [] { example::MakeGarage(":memory:"); }},
    {"bookshop", [] { example::MakeBookshop(":memory:"); }}, {"florist", [] { example::MakeFlorist(":memory:"); }},
    {"cafe", [] { example::MakeCafe(":memory:"); }},
};

// The days have the next payrolls in the same quarter, at the Social Security limit, and in the next quarter or year.
TEST_F(PayrollTest, TheCheckupFindsAndBooksNothingInTheExamplesAlsoAfterMorePayrolls) {
    ASSERT_TRUE(LoadTaxTable());
    for (const DateType32 day : {DateType32(1, 2, 2025), {3, 27, 2028}, {7, 25, 2025}, {12, 16, 2026}}) {
        for (const auto& [name, make] : examples) {
            SCOPED_TRACE(std::string(name) + " on " + DateToString(day, FourDigitYear).str());
            StopClockAt(day);
            make();
            ExpectNothingFoundOrBooked();
            PayAgain();
            StopClockAt(PayAgain());
            ExpectNothingFoundOrBooked();
            host::CloseCompany();
        }
    }
}

} // namespace
