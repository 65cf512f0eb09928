#pragma once
// The text of a report, with columns counted in characters. A report that is too long ends after a whole line, with
// the number of lines that were left out.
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
    void AppendReport(const ReportText& report) { m_text += report.m_text; } // all of it, also beyond its limit

    std::string Text() const;
    bool IsEmpty() const { return m_text.empty(); }
    void Clear() { m_text.clear(); }

private:
    std::size_t m_limit;
    std::string m_text;
};
