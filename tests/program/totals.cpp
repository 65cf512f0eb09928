// The step "totals".
#include "tests/fixture/randomyear.h"
#include "tests/program/program.h"

#include <gmock/gmock.h>

#include <sstream>

namespace {

using testing::HasSubstr;

constexpr std::size_t nameWidth = 36, columnWidth = 17;

std::string Cell(const std::string& line, std::size_t at, std::size_t width) {
    const std::string cell = line.substr(std::min(at, line.size()), width);
    const std::size_t first = cell.find_first_not_of(' ');
    return first == std::string::npos ? "" : cell.substr(first, cell.find_last_not_of(' ') - first + 1);
}

std::int64_t CentsOf(std::string amount) {
    std::erase_if(amount, [](char character) { return character == ',' || character == '.'; });
    return amount.empty() ? 0 : std::stoll(amount);
}

Figures FiguresOf(const Outcome& outcome) {
    EXPECT_EQ(outcome.code, 0) << outcome.text;
    Figures figures;
    std::istringstream lines(outcome.text);
    std::string heading;
    for (std::string line; std::getline(lines, line);) {
        const std::string name = Cell(line, 0, nameWidth), first = Cell(line, nameWidth, columnWidth);
        const std::string second = Cell(line, nameWidth + columnWidth, columnWidth);
        if (!line.starts_with("  ")) {
            heading = name;
        } else if (heading.starts_with("Tax payments")) {
            AddFigure(figures, first.empty() ? name : name + "/" + first, CentsOf(second));
        } else {
            AddFigure(figures, heading + "/" + name, CentsOf(first));
            AddFigure(figures, heading + "/" + name + "/tax", CentsOf(second));
        }
    }
    return figures;
}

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
