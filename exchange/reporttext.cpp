#include "exchange/reporttext.h"

#include "host/windows/characters.h"

#include <algorithm>

namespace {

std::int64_t Width(std::string_view text) { return static_cast<std::int64_t>(CountCharacters(text)); }

// Returns the byte offset of the character with that index.
std::size_t Offset(std::string_view text, std::int64_t number) {
    return FirstCharacters(text, static_cast<std::size_t>(number)).size();
}

constexpr std::size_t maxLineSize = 500;
constexpr char separator[] = "\n-------------------------------------------------------------------\n";

} // namespace

void ReportText::AppendText(std::string_view text) {
    if (m_text.size() + text.size() < m_limit) m_text += text;
}

void ReportText::AppendColumnText(std::string_view text, std::int32_t column, Align align) {
    if (m_text.size() + maxLineSize >= m_limit) return;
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

void ReportText::AppendSeparator() {
    if (m_text.size() < m_limit) m_text += separator;
}
