#include "host/ofxmodel/amount.h"

#include "host/ofxmodel/dictionary.h"

#include <algorithm>
#include <charconv>
#include <cstdlib>
#include <limits>

namespace {

constexpr std::int32_t maxDecimals = 18;

__int128 TimesPowerOfTen(__int128 value, std::int32_t places) {
    for (; places > 0; --places) value *= 10;
    return value;
}

} // namespace

OEPayrollAmount::OEPayrollAmount(std::int64_t whole, OEPrecisionInteger fraction) : m_dollar(true) {
    const std::int32_t decimals = std::clamp<std::int32_t>(fraction.GetDecimals(), 0, maxDecimals);
    SetValue(TimesPowerOfTen(whole, decimals) + fraction.GetValue(), decimals);
}

// Rounds away trailing decimals until the value fits in 64 bits, and saturates if it still does not.
void OEPayrollAmount::SetValue(__int128 value, std::int32_t decimals) {
    const auto fits = [&] { return value <= INT64_MAX && value >= -INT64_MAX; };
    while (decimals > 0 && !fits()) {
        const auto last = static_cast<std::int32_t>(value % 10);
        value /= 10;
        if (last >= 5) ++value;
        if (last <= -5) --value;
        --decimals;
    }
    m_value = fits() ? static_cast<std::int64_t>(value) : value > 0 ? INT64_MAX : -INT64_MAX;
    m_decimals = static_cast<std::int16_t>(decimals);
}

std::int64_t OEPayrollAmount::GetDigits() const { return m_empty ? 0 : std::abs(m_value); }

void OEPayrollAmount::Negate() { m_value = -m_value; }

void OEPayrollAmount::Add(const OEPayrollAmount& other) {
    if (other.m_empty) return;
    if (m_empty) {
        *this = other;
        return;
    }
    const std::int32_t decimals = std::max(m_decimals, other.m_decimals);
    SetValue(
        TimesPowerOfTen(m_value, decimals - m_decimals) + TimesPowerOfTen(other.m_value, decimals - other.m_decimals),
        decimals);
}

bool operator==(const OEPayrollAmount& a, const OEPayrollAmount& b) {
    if (a.m_empty || b.m_empty) return a.m_empty == b.m_empty;
    const std::int32_t decimals = std::max(a.m_decimals, b.m_decimals);
    return TimesPowerOfTen(a.m_value, decimals - a.m_decimals) == TimesPowerOfTen(b.m_value, decimals - b.m_decimals);
}

OEString OEPayrollAmount::GetText() const {
    TextSpace space;
    return OEString(WriteText(space));
}

std::string_view OEPayrollAmount::WriteText(TextSpace& space) const {
    if (m_empty) return {};
    const std::size_t minPlaces = m_dollar && !m_percent ? 2 : 0;
    std::uint64_t digits = static_cast<std::uint64_t>(std::abs(m_value));
    std::size_t places = static_cast<std::size_t>(m_decimals);
    for (; places > minPlaces && digits % 10 == 0; --places) digits /= 10;
    // The text is written from its end.
    char* at = std::end(space);
    if (m_percent) *--at = '%';
    for (std::size_t place = places; place < minPlaces; ++place) *--at = '0';
    for (std::size_t place = 0; place < places; ++place, digits /= 10) *--at = static_cast<char>('0' + digits % 10);
    if (places != 0 || minPlaces != 0) *--at = '.';
    do *--at = static_cast<char>('0' + digits % 10);
    while ((digits /= 10) != 0);
    if (m_value < 0) *--at = '-';
    return {at, std::end(space)};
}

std::optional<OEPayrollAmount> OEPayrollAmount::Read(std::string_view text) {
    OEPayrollAmount amount;
    if (text.empty() || text == ofx::NoValue) {
        amount.SetEmpty();
        return amount;
    }
    if (text.ends_with('%')) {
        amount.m_percent = true;
        text.remove_suffix(1);
    }
    const bool negative = text.starts_with('-');
    if (negative || text.starts_with('+')) text.remove_prefix(1);
    const std::size_t point = std::min(text.find('.'), text.size());
    const std::string_view after = text.substr(std::min(point + 1, text.size()));
    std::uint64_t digits = 0;
    for (std::size_t at = 0; at < text.size(); ++at) {
        if (at == point) continue;
        const std::uint64_t digit = static_cast<std::uint8_t>(text[at] - '0');
        if (digit > 9 || digits > (std::uint64_t{INT64_MAX} - digit) / 10) return std::nullopt;
        digits = digits * 10 + digit;
    }
    if (text.size() == (point < text.size()) || after.size() > maxDecimals) return std::nullopt;
    amount.m_value = negative ? -static_cast<std::int64_t>(digits) : static_cast<std::int64_t>(digits);
    amount.m_decimals = static_cast<std::int16_t>(after.size());
    amount.m_dollar = !amount.m_percent && after.size() <= 2;
    return amount;
}
