#include "host/hostbase/dates.h"

#include "host/corekit/format.h"

#include <array>
#include <charconv>
#include <cstdio>
#include <cstring>
#include <optional>
#include <string_view>

namespace {

using Text = std::array<char, 12>;

Text Written(DateType32 date) {
    Text text{};
    if (!date.IsZero()) {
        std::snprintf(text.data(), text.size(), "%02u/%02u/%04u", date.GetMonth() % 100u, date.GetDay() % 100u,
                      date.GetYear() % 10000u);
    }
    return text;
}

// Three numbers parted by `mark`, each of one to `most` digits.
std::optional<std::array<std::int32_t, 3>> ThreeNumbers(std::string_view text, char mark,
                                                        const std::array<std::size_t, 3>& most) {
    std::array<std::int32_t, 3> numbers{};
    for (std::size_t i = 0; i < 3; ++i) {
        const std::size_t end = i < 2 ? text.find(mark) : text.size();
        if (end == std::string_view::npos || end == 0 || end > most[i]) return {};
        const auto [stop, error] = std::from_chars(text.data(), text.data() + end, numbers[i]);
        if (error != std::errc() || stop != text.data() + end || numbers[i] < 0) return {};
        text.remove_prefix(i < 2 ? end + 1 : end);
    }
    return numbers;
}

std::optional<DateType32> Read(std::string_view text) {
    DateType32 date;
    if (const auto us = ThreeNumbers(text, '/', {2, 2, 4}); us && text.size() - text.rfind('/') == 5) {
        date.Set((*us)[0], (*us)[1], (*us)[2]);
    } else if (const auto iso = ThreeNumbers(text, '-', {4, 2, 2}); iso && text.size() == 10) {
        date.Set((*iso)[1], (*iso)[2], (*iso)[0]);
    }
    if (!date.IsValid()) return {};
    return date;
}

} // namespace

Util::TString DateToString(DateType32 date, std::int32_t) { return Written(date).data(); }

void FormatDate(char* out, DateType32 date, std::int32_t) { std::strcpy(out, Written(date).data()); }

bool StringToDate(Util::TextView text, DateType32& out) {
    const auto date = Read(text);
    if (date) out = *date;
    return date.has_value();
}

DateType32 StringToDate(Util::TextView text) { return Read(text).value_or(DateType32()); }

Util::TString DMDateType::GetString() const {
    if (m_date.IsZero()) return {};
    return Util::FormatText("%04d-%02d-%02d", m_date.GetYear(), m_date.GetMonth(), m_date.GetDay());
}
