#pragma once
// The text of a report, in columns counted by characters. It has a limit: what would reach it is left out whole.
#include "api.h"

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

enum class Align : std::uint8_t { Starts, Ends, Centres }; // where the column lies in the text

class PAYROLL_API ReportText {
public:
    static constexpr std::size_t unlimited = std::string::npos;
    explicit ReportText(std::size_t limit = 65000) : m_limit(limit) {}

    void AppendText(std::string_view text);
    // Into the last line; what it held from there on gives way.
    void AppendColumnText(std::string_view text, std::int32_t column, Align align = Align::Starts);
    void AppendNewlines(std::int32_t count);
    void AppendSeparator();
    void AppendReport(std::string_view report) { m_text += report; } // whole: it has had a limit of its own

    const std::string& Text() const { return m_text; }
    bool IsEmpty() const { return m_text.empty(); }
    void Clear() { m_text.clear(); }

private:
    std::size_t m_limit;
    std::string m_text;
};
