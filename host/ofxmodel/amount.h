#pragma once
// An OFX amount: a decimal number that may be dollars or a percentage. An empty amount is a value too: it means "none",
// which is not zero.
#include "host/ofxmodel/string.h"

#include <cstdint>
#include <optional>
#include <string_view>

#pragma GCC visibility push(default)

class OEPrecisionInteger {
public:
    OEPrecisionInteger(std::int64_t value, std::int16_t decimals) : m_value(value), m_decimals(decimals) {}
    std::int64_t GetValue() const { return m_value; }
    std::int16_t GetDecimals() const { return m_decimals; }

private:
    std::int64_t m_value;
    std::int16_t m_decimals;
};

class OEPayrollAmount {
public:
    static constexpr std::int32_t DollarType = 1;

    explicit OEPayrollAmount(std::int32_t type = DollarType) : m_dollar(type == DollarType) {} // zero
    OEPayrollAmount(std::int64_t whole, OEPrecisionInteger fraction);                          // their sum, in dollars

    bool IsEmpty() const { return m_empty; }
    void SetEmpty(bool empty = true) { m_empty = empty; }
    bool IsDollar() const { return m_dollar; }
    void SetDollar(bool dollar = true) { m_dollar = dollar; }
    bool IsPercent() const { return m_percent; }
    void SetPercent(bool percent = true) { m_percent = percent; }

    std::int64_t GetDigits() const; // without sign and decimal point
    std::int16_t GetDecimals() const { return m_decimals; }
    std::int16_t GetSign() const { return m_empty || m_value >= 0 ? 1 : -1; }
    bool IsZero() const { return !m_empty && m_value == 0; }

    void Negate();
    void Add(const OEPayrollAmount& other); // an empty amount counts as zero; two empty ones stay empty

    // Compares the values regardless of their decimal places; an empty amount equals only another empty one.
    friend bool operator==(const OEPayrollAmount& a, const OEPayrollAmount& b);

    OEString GetText() const; // "12.34", "-0.5", "5.5%", "" when empty
    // The same text without a string: it is written somewhere into `space`.
    using TextSpace = char[32]; // 19 digits, two added zeros, sign, point and percent sign fit
    std::string_view WriteText(TextSpace& space) const;

    // "" and the no-value marker read as an empty amount. The result is in dollars, unless it is a percentage or has
    // more than two decimals.
    static std::optional<OEPayrollAmount> Read(std::string_view text);

private:
    void SetValue(__int128 value, std::int32_t decimals);

    std::int64_t m_value = 0;
    std::int16_t m_decimals = 0;
    bool m_empty = false;
    bool m_dollar;
    bool m_percent = false;
};

#pragma GCC visibility pop
