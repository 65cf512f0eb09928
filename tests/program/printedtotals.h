/*
 * Turns the fixed-width text that a step printed into named amounts in cents. FiguresOf cuts every
 * line into a name and two columns with Cell, parses the amounts with CentsOf, and builds each key
 * from the last heading.
 */
#pragma once
// Reads the output of the step "totals".
#include "tests/fixture/randomyear.h"
#include "tests/program/program.h"

#include <sstream>

inline std::string Cell(const std::string& line, std::size_t at, std::size_t width) {
    // Short lines are normal; without the min, substr would throw when the column starts past the
    // end.
    const std::string cell = line.substr(std::min(at, line.size()), width);
    const std::size_t first = cell.find_first_not_of(' ');
    return first == std::string::npos ? "" : cell.substr(first, cell.find_last_not_of(' ') - first + 1);
}

inline std::int64_t CentsOf(std::string amount) {
    // Dropping the separators gives cents only with two decimals: "1,234.50" becomes 123450, but
    // "12" would become 12.
    std::erase_if(amount, [](char character) { return character == ',' || character == '.'; });
    return amount.empty() ? 0 : std::stoll(amount);
}

inline Figures FiguresOf(const Outcome& outcome) {
    constexpr std::size_t nameWidth = 36, columnWidth = 17;
    EXPECT_EQ(outcome.code, 0) << outcome.text;
    Figures figures;
    std::istringstream lines(outcome.text);
    std::string heading;
    for (std::string line; std::getline(lines, line);) {
        const std::string name = Cell(line, 0, nameWidth), first = Cell(line, nameWidth, columnWidth);
        const std::string second = Cell(line, nameWidth + columnWidth, columnWidth);
        // An unindented line only sets the heading for the indented lines below it; its own
        // columns are ignored.
        if (!line.starts_with("  ")) {
            heading = name;
        } else if (heading.starts_with("Tax payments")) {
            // Here the first column is part of the key and the second holds the amount.
            AddFigure(figures, first.empty() ? name : name + "/" + first, CentsOf(second));
        } else {
            AddFigure(figures, heading + "/" + name, CentsOf(first));
            AddFigure(figures, heading + "/" + name + "/tax", CentsOf(second));
        }
    }
    return figures;
}
