#include "exchange/reporttext.h"

#include "exchange/summarytextformatter.h"
#include "host/windows/characters.h"

#include <algorithm>

namespace {

std::int64_t Width(std::string_view text) { return static_cast<std::int64_t>(CountCharacters(text)); }

// Returns the byte offset of the character with that index.
std::size_t Offset(std::string_view text, std::int64_t number) {
    return FirstCharacters(text, static_cast<std::size_t>(number)).size();
}

constexpr char separator[] = "\n-------------------------------------------------------------------\n";

} // namespace

std::string ReportText::Text() const {
    if (m_text.size() <= m_limit) return m_text;
    constexpr std::size_t noteSize = 40; // "... and 1234567 more lines"
    const std::size_t end = m_text.rfind('\n', m_limit - noteSize) + 1;
    const std::string_view rest = std::string_view(m_text).substr(end);
    const auto lines = std::ranges::count(rest, '\n') + (rest.ends_with('\n') ? 0 : 1);
    return m_text.substr(0, end) + "... and " + Counted(static_cast<std::uint32_t>(lines), "more line") + "\n";
}

void ReportText::AppendText(std::string_view text) { m_text += text; }

void ReportText::AppendColumnText(std::string_view text, std::int32_t column, Align align) {
    const std::int64_t before = align == Align::Starts ? 0 : align == Align::Ends ? Width(text) : Width(text) / 2;
    const std::int64_t start = std::max<std::int64_t>(column - before, 0);
    const std::size_t line = m_text.rfind('\n') + 1; // the first line begins at 0
    const std::int64_t width = Width(std::string_view(m_text).substr(line));
    if (width < start) m_text.append(static_cast<std::size_t>(start - width), ' ');
    else m_text.resize(line + Offset(std::string_view(m_text).substr(line), start));
    m_text += text;
}

void ReportText::AppendAmountLine(std::string_view label, std::string_view amount) {
    AppendText(label);
    AppendColumnText(amount, amountColumn, Align::Ends);
    AppendNewlines(1);
}

void ReportText::AppendNewlines(std::int32_t count) {
    if (count >= 1) AppendText(std::string(static_cast<std::size_t>(count), '\n'));
}

void ReportText::AppendSeparator() { m_text += separator; }
