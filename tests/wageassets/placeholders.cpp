// A text must have the placeholders that its "use" column names, in that order.
#include "host/wageassets/resources.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cctype>
#include <fstream>
#include <string>
#include <vector>

namespace {

struct Row {
    std::string number, use, text;
};

std::vector<Row> ReadTable(const std::string& name, std::size_t useColumn) {
    std::ifstream file(std::string(SOURCE_FOLDER) + "/tools/" + name);
    std::vector<Row> rows;
    for (std::string line; std::getline(file, line);) {
        if (!line.starts_with("| ") || line.starts_with("| No.")) continue;
        std::vector<std::string> cells;
        for (std::size_t start = 1, end; (end = line.find(" |", start)) != std::string::npos; start = end + 2)
            cells.push_back(line.substr(start, end - start));
        rows.push_back({cells.at(0), cells.at(useColumn), cells.back()});
    }
    return rows;
}

// "%s", "%lld" or "%1", without widths; "%%" is none.
std::vector<std::string> Placeholders(const std::string& text) {
    std::vector<std::string> found;
    for (std::size_t at = 0; (at = text.find('%', at)) != std::string::npos;) {
        const std::size_t conversion = text.find_first_not_of("0123456789.-", at + 1);
        if (conversion != std::string::npos && text.compare(conversion, 3, "lld") == 0) found.emplace_back("%lld");
        else if (conversion != std::string::npos && std::string("sdu").find(text[conversion]) != std::string::npos &&
                 (conversion == at + 1 || conversion > at + 2))
            found.push_back({'%', text[conversion]});
        else if (text[at + 1] >= '1' && text[at + 1] <= '9') found.push_back({'%', text[at + 1]});
        at += 2;
    }
    return found;
}

// "%s item, limit" names two strings, so repeats of a kind count once, and the text may not have more placeholders than
// the use names values. Numbered placeholders may come in any order.
std::vector<std::string> Kinds(std::vector<std::string> placeholders) {
    if (!placeholders.empty() && std::isdigit(static_cast<unsigned char>(placeholders[0][1])))
        std::sort(placeholders.begin(), placeholders.end());
    placeholders.erase(std::unique(placeholders.begin(), placeholders.end()), placeholders.end());
    return placeholders;
}

std::size_t CountNamedValues(const std::string& use) {
    const std::size_t start = use.find('%');
    return start == std::string::npos
               ? 0
               : 1 + static_cast<std::size_t>(
                         std::count(use.begin() + static_cast<std::ptrdiff_t>(start), use.end(), ','));
}

void CheckTable(const std::string& name, std::size_t useColumn) {
    const std::vector<Row> rows = ReadTable(name, useColumn);
    ASSERT_GT(rows.size(), 300u) << name;
    std::string group;
    for (const Row& row : rows) {
        if (row.number.find("**") != std::string::npos) {
            group = row.use;
            continue;
        }
        const std::vector<std::string> inText = Placeholders(row.text);
        if (inText.empty() && row.text.find('"') == std::string::npos) continue; // no text of its own
        const std::string where = name + " " + row.number + ": " + row.use + " / " + row.text;
        if (Placeholders(row.use).empty() && !Placeholders(group).empty()) {
            for (const std::string& one : inText) // the group names them for all its texts
                EXPECT_NE(group.find(one), std::string::npos) << where;
            continue;
        }
        EXPECT_EQ(Kinds(inText), Kinds(Placeholders(row.use))) << where;
        EXPECT_LE(inText.size(), CountNamedValues(row.use)) << where;
    }
}

TEST(Placeholders, OfTextsMatchTheUseColumn) { CheckTable("texts.md", 2); }
TEST(Placeholders, OfFormsMatchTheUseColumn) { CheckTable("forms.md", 3); }

TEST(Forms, EveryLabelHasATextOrIsFilledByItsProcedure) {
    for (const Row& row : ReadTable("forms.md", 2)) {
        if (!row.use.starts_with(" label") || row.use.find("filled") != std::string::npos) continue;
        const auto labels = std::ranges::count(row.number, ',') + 1;
        EXPECT_GE(std::ranges::count(row.text, '"'), 2 * labels) << row.number;
    }
}

} // namespace
