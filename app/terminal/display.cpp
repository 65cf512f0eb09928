#include "app/terminal/display.h"

#include "app/terminal/words.h"
#include "host/dialogkit/wizard.h"
#include "host/windows/characters.h"

#include <algorithm>
#include <iostream>
#include <string_view>

namespace terminal {

namespace {

constexpr std::size_t numberWidth = 7;
constexpr std::size_t textWidth = 76;
constexpr std::int32_t linesPerPage = 15;
constexpr std::size_t namesInSummary = 6;

std::string Padding(std::string_view text, std::size_t width) {
    return std::string(width - std::min(width, CountCharacters(text)), ' ');
}

std::string Numbered(std::int32_t number, const std::string& text) {
    const std::string digits = std::to_string(number);
    return Padding(digits, numberWidth) + digits + "  " + text;
}

std::string Indented(const std::string& text) { return std::string(numberWidth + 2, ' ') + text; }

Lines Split(std::string_view text) {
    Lines lines;
    while (!text.empty()) {
        lines.emplace_back(text.substr(0, text.find('\n')));
        text.remove_prefix(std::min(lines.back().size() + 1, text.size()));
    }
    return lines;
}

// Texts of forms have two kinds of markup: "<BR>" for a line break and "&&" for an ampersand.
std::string WithoutMarkup(const std::string& text) {
    constexpr std::string_view lineBreak = "<br>";
    const std::string lower = LowerCase(text);
    std::string plain;
    for (std::size_t at = 0; at < text.size(); ++at) {
        const bool breaks = lower.compare(at, lineBreak.size(), lineBreak) == 0;
        plain += breaks ? '\n' : text[at];
        if (breaks) at += lineBreak.size() - 1;
        else if (text.compare(at, 2, "&&") == 0) ++at;
    }
    return plain;
}

// Breaks a line at blanks, and puts `indent` before each part.
void AppendWrapped(Lines& lines, std::string line, const std::string& indent) {
    const std::size_t width = textWidth + 2 - indent.size();
    while (CountCharacters(line) > width) {
        const std::size_t blank = line.rfind(' ', width);
        if (blank == std::string::npos || blank == 0) break;
        lines.push_back(indent + line.substr(0, blank));
        line.erase(0, blank + 1);
    }
    lines.push_back(indent + line);
}

Lines Paragraphs(const std::string& text) {
    Lines lines;
    for (const std::string& line : Split(WithoutMarkup(text))) AppendWrapped(lines, line, "  ");
    return lines;
}

std::string CaptionOf(const FormDriver& form, std::int16_t object) {
    std::string caption = WithoutMarkup(form.Caption(object));
    if (caption.ends_with(':')) caption.pop_back();
    return caption;
}

// The part of `total` lines that one page shows.
struct Page {
    Page(std::int32_t number, std::int32_t total)
        : number(number),
          count(std::max(1, (total + linesPerPage - 1) / linesPerPage)),
          first(std::min(number - 1, count) * linesPerPage),
          end(std::min(total, first + linesPerPage)) {}

    bool Exists() const { return number <= count; }
    void AddFooter(std::int16_t object, Lines& lines) const {
        if (count == 1) return;
        std::string footer = "Page " + std::to_string(number) + " of " + std::to_string(count);
        if (number < count) footer += "; the next: show " + std::to_string(object) + " " + std::to_string(number + 1);
        lines.push_back(Indented(footer));
    }

    std::int32_t number, count, first, end;
};

// Returns no lines for a page that does not exist.
Lines Paged(std::int16_t object, const std::string& head, const Lines& all, std::int32_t number) {
    const Page page(std::max(number, 1), static_cast<std::int32_t>(all.size()));
    if (!page.Exists()) return {};
    Lines lines{head};
    for (std::int32_t i = page.first; i < page.end; ++i) lines.push_back(Indented(all[static_cast<std::size_t>(i)]));
    page.AddFooter(object, lines);
    return lines;
}

// --- tables and lists

void AppendColumn(Lines& lines, const Lines& cells) {
    std::size_t width = 0;
    for (const std::string& cell : cells) width = std::max(width, CountCharacters(cell));
    lines.resize(cells.size());
    for (std::size_t i = 0; i < cells.size(); ++i) lines[i] += cells[i] + Padding(cells[i], width + 2);
}

// The heading of a column that can be changed starts with the column's number.
Lines ColumnCells(const FormDriver& form, std::int16_t object, std::int32_t column, const Page& page) {
    const TableColumnKind kind = form.ColumnKind(object, column);
    const std::string number = kind == TableColumnKind::ReadOnly ? "" : std::to_string(column + 1) + " ";
    Lines cells{number + form.Heading(object, column)};
    for (std::int32_t row = page.first; row < page.end; ++row) {
        const std::string text = form.Cell(object, row, column);
        cells.push_back(kind != TableColumnKind::CheckBox ? text : text == "0" ? "[ ]" : "[x]");
    }
    return cells;
}

Lines Grid(const FormDriver& form, std::int16_t object, const Page& page) {
    Lines numbers{"  Row"};
    for (std::int32_t row = page.first; row < page.end; ++row)
        numbers.push_back((row == form.CurrentRow(object) ? "> " : "  ") + std::to_string(row + 1));
    Lines grid;
    AppendColumn(grid, numbers);
    for (std::int32_t column = 0; column < form.Columns(object); ++column) {
        if (form.ColumnKind(object, column) != TableColumnKind::Hidden)
            AppendColumn(grid, ColumnCells(form, object, column, page));
    }
    if (form.Kind(object) == ObjectKind::List) grid.erase(grid.begin()); // a list has no headings
    for (std::string& line : grid) line.erase(line.find_last_not_of(' ') + 1);
    return grid;
}

std::string Joined(const std::vector<std::string>& names, std::size_t count) {
    std::string text;
    for (std::size_t i = 0; i < std::min(count, names.size()); ++i) text += (i ? ", " : "") + names[i];
    return text;
}

Lines TableLines(const FormDriver& form, std::int16_t object, const std::string& head, std::int32_t number,
                 bool allChoices) {
    const std::int32_t rows = form.Rows(object);
    const Page page(
        number > 0 ? number : std::max(0, std::min(form.CurrentRow(object), rows - 1)) / linesPerPage + 1, rows);
    if (!page.Exists()) return {};
    if (rows <= 0) return {head + ": none"};
    Lines lines{head};
    for (const std::string& line : Grid(form, object, page)) lines.push_back(Indented(line));
    page.AddFooter(object, lines);
    for (std::int32_t column = 0; column < form.Columns(object); ++column) {
        const std::vector<std::string> names = form.ColumnChoices(object, column);
        if (names.empty()) continue;
        AppendWrapped(lines,
                      "Column " + std::to_string(column + 1) +
                          " takes: " + (allChoices ? Joined(names, names.size()) : Summary(names)),
                      Indented(""));
    }
    return lines;
}

// --- fields

std::string Mark(const FormDriver& form, std::int16_t object) {
    if (form.Kind(object) == ObjectKind::CheckBox) return form.IsTicked(object) ? "[x] " : "[ ] ";
    return form.IsTicked(object) ? "(*) " : "( ) ";
}

Lines FieldLines(const FormDriver& form, std::int16_t object, const std::string& state, std::int32_t page,
                 bool allChoices) {
    const std::string caption = Numbered(object, CaptionOf(form, object));
    const Lines text = Split(form.Text(object));
    if (text.size() > 1) return Paged(object, caption + ":" + state, text, page);
    const std::string head = caption + ": [" + (text.empty() ? "" : text.front()) + "]" + state;
    Lines choices = form.Choices(object);
    if (!allChoices && !choices.empty()) {
        Lines lines{head};
        AppendWrapped(lines, "One of: " + Summary(choices), Indented(""));
        return lines;
    }
    for (std::size_t i = 0; i < choices.size(); ++i) choices[i] = std::to_string(i + 1) + "  " + choices[i];
    return Paged(object, head, choices, page);
}

Lines LinesOf(const FormDriver& form, std::int16_t object, std::int32_t page, bool allChoices) {
    if (!form.IsShown(object)) return {};
    const std::string state = form.IsEnabled(object) ? "" : "  (not available)";
    const std::string caption = CaptionOf(form, object);
    switch (form.Kind(object)) {
    case ObjectKind::Label: return Paragraphs(form.Text(object));
    case ObjectKind::Value: return {Indented(caption + ": " + form.Text(object))};
    case ObjectKind::Button: return {Numbered(object, "<" + caption + ">" + state)};
    case ObjectKind::CheckBox:
    case ObjectKind::RadioButton: return {Numbered(object, Mark(form, object) + caption + state)};
    case ObjectKind::Edit:
    case ObjectKind::Choice:
    case ObjectKind::PickList: return FieldLines(form, object, state, page, allChoices);
    case ObjectKind::List:
    case ObjectKind::Table: return TableLines(form, object, Numbered(object, caption + state), page, allChoices);
    case ObjectKind::Progress: return {Indented(std::to_string(form.Value(object)) + "%")};
    case ObjectKind::Picture:
    case ObjectKind::Area:
    case ObjectKind::Group: break;
    }
    return caption.empty() ? Lines() : Lines{Numbered(object, caption + state)};
}

const ObjectView* Find(const View& view, std::int16_t object) {
    const auto found = std::ranges::find(view, object, &ObjectView::object);
    return found == view.end() ? nullptr : &*found;
}

Lines ChangedLines(const ObjectView* before, const ObjectView& after) {
    if (!before || before->lines.size() != after.lines.size()) return after.lines;
    if (before->lines == after.lines) return {};
    Lines changed;
    for (std::size_t i = 0; i < after.lines.size(); ++i)
        if (i < after.headLines || before->lines[i] != after.lines[i]) changed.push_back(after.lines[i]);
    return changed;
}

} // namespace

View ViewOf(const FormDriver& form) {
    View view;
    std::int16_t lastGroup = 0;
    for (const std::int16_t object : form.Objects()) {
        if (object == PaneTitleObject && form.Kind(object) == ObjectKind::Label) continue; // part of the title
        ObjectView one{object, LinesOf(form, object, 0, false)};
        if (one.lines.empty()) continue;
        if (form.Kind(object) == ObjectKind::Table) one.headLines = 2;
        if (form.Kind(object) == ObjectKind::Label) one.headLines = one.lines.size();
        const std::int16_t group = form.Group(object);
        if (group && lastGroup && group != lastGroup) one.lines.insert(one.lines.begin(), "");
        lastGroup = group;
        view.push_back(std::move(one));
    }
    return view;
}

Lines PageOf(const FormDriver& form, std::int16_t object, std::int32_t page) {
    return LinesOf(form, object, page, true);
}

void Print(const Lines& lines) {
    for (const std::string& line : lines) std::cout << line << "\n";
}

void Print(const View& view) {
    for (const ObjectView& object : view) Print(object.lines);
}

bool PrintChanges(const View& before, const View& after) {
    const auto isGone = [&after](const ObjectView& old) { return !Find(after, old.object); };
    if (std::ranges::any_of(before, isGone)) {
        Print(after);
        return true;
    }
    bool changed = false;
    for (const ObjectView& object : after) {
        const Lines lines = ChangedLines(Find(before, object.object), object);
        Print(lines);
        changed = changed || !lines.empty();
    }
    return changed;
}

std::string NameOf(const FormDriver& form, std::int16_t object) {
    const std::string caption = CaptionOf(form, object);
    return std::to_string(object) + (caption.empty() ? "" : " \"" + caption + "\"");
}

std::string Summary(const std::vector<std::string>& names) {
    const std::string first = Joined(names, namesInSummary);
    if (names.size() <= namesInSummary) return first;
    return first + " and " + std::to_string(names.size() - namesInSummary) + " more (show lists them)";
}

} // namespace terminal
