// The step "totals".
#include "tests/fixture/randomyear.h"
#include "tests/program/printedtotals.h"
#include "tests/program/program.h"

#include <gmock/gmock.h>

namespace {

using testing::HasSubstr;

class TotalsOfARandomYear : public ProgramTest, public testing::WithParamInterface<std::uint32_t> {};

TEST_P(TotalsOfARandomYear, EqualPlainSqlAndTheQuartersAddUp) {
    constexpr std::int32_t year = RandomYear::year;
    ASSERT_EQ(Run({"show"}).code, 0);
    CompanyFile::Open(state + "/bakery.company");
    const RandomYear payroll(GetParam());

    const Figures ofYear = FiguresOf(Run({"totals", std::to_string(year)}));
    EXPECT_GT(ofYear.size(), 100u);
    EXPECT_EQ(ofYear, FiguresBySql({1, 1, year}, {12, 31, year}));
    Figures sum;
    for (std::int32_t i = 0; i < 4; ++i) {
        const Figures ofQuarter = FiguresOf(Run({"totals", std::to_string(year), std::to_string(i + 1), "bakery"}));
        EXPECT_EQ(ofQuarter, FiguresBySql({3 * i + 1, 1, year}, {3 * i + 3, 31, year})) << "quarter " << i + 1;
        for (const auto& [key, cents] : ofQuarter) AddFigure(sum, key, cents);
    }
    EXPECT_EQ(sum, ofYear);
    CompanyFile::Close();
}
INSTANTIATE_TEST_SUITE_P(Seeds, TotalsOfARandomYear, testing::Values(1u, 2u, 3u));

using Totals = ProgramTest;

TEST_F(Totals, TakeThisYearUnlessAnotherIsNamed) {
    EXPECT_THAT(Run({"totals", "garage"}).text, HasSubstr("Garage: payroll from 01/01/2025 to 12/31/2025\n\nAll emp"));
    EXPECT_THAT(Run({"totals", "2019", "garage"}).text, HasSubstr("Nobody was paid"));
    for (const Arguments& wrong : std::vector<Arguments>{
             {"totals", "25"}, {"totals", "2025", "5"}, {"totals", "2025", "0"}, {"totals", "garage", "2025"}}) {
        EXPECT_EQ(Run(wrong).code, 2) << wrong.back();
    }
}

} // namespace
