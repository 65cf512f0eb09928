#pragma once
// The text of a report, with columns counted in characters. Text that would reach the size limit is dropped entirely.
#include "api.h"

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

enum class Align : std::uint8_t { Starts, Ends, Centres }; // whether the text starts, ends or is centred at the column

class PAYROLL_API ReportText {
public:
    static constexpr std::size_t defaultLimit = 65000;
    static constexpr std::size_t unlimited = std::string::npos;
    static constexpr std::int32_t amountColumn = 44;
    explicit ReportText(std::size_t limit = defaultLimit) : m_limit(limit) {}

    void AppendText(std::string_view text);
    // Writes into the last line, replacing its contents from that position on.
    void AppendColumnText(std::string_view text, std::int32_t column, Align align = Align::Starts);
    void AppendAmountLine(std::string_view label, std::string_view amount); // the amount ends at amountColumn
    void AppendNewlines(std::int32_t count);
    void AppendSeparator();
    void AppendReport(std::string_view report) { m_text += report; } // unlimited: `report` was already limited

    const std::string& Text() const { return m_text; }
    bool IsEmpty() const { return m_text.empty(); }
    void Clear() { m_text.clear(); }

private:
    std::size_t m_limit;
    std::string m_text;
};
