/*
 * Checks codes as text, digit by digit, and rewrites accepted ones with their usual punctuation.
 * AllDigits tests a run of fixed length, Digits drops everything else, and IsNumberOf combines the
 * two to accept a number with or without its dashes. SSNType and FederalIDType work on the
 * caller's own text by reference, so that text must outlive them.
 */
#include "host/hostbase/codes.h"

#include "host/hostbase/texts.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <string>
#include <string_view>

namespace {

bool IsDigit(char character) { return character >= '0' && character <= '9'; }

bool AllDigits(std::string_view text, std::size_t count) {
    return text.size() == count && std::ranges::all_of(text, IsDigit);
}

std::string Digits(std::string_view text) {
    std::string digits;
    std::ranges::copy_if(text, std::back_inserter(digits), IsDigit);
    return digits;
}

// Whether the text has `count` digits, either alone or with a "-" after each of the given digit counts.
bool IsNumberOf(std::string_view text, std::size_t count, std::initializer_list<std::size_t> dashes) {
    if (AllDigits(text, count)) return true;
    if (text.size() != count + dashes.size()) return false;
    std::size_t before = 0;
    for (std::size_t dash : dashes) {
        // `before` counts the dashes already passed: for {3, 5} they must stand at indexes 3 and
        // 6, as in "123-45-6789".
        if (text[dash + before++] != '-') return false;
    }
    // The length is already known, so finding `count` digits proves that nothing but digits
    // surrounds the dashes.
    return AllDigits(Digits(text), count);
}

template <class T>
bool WholeNumber(std::string_view text, T& out) {
    T number{};
    const auto [stop, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    // from_chars stops at the first character that does not belong to the number, so "12a" is
    // caught by comparing `stop` with the end.
    if (text.empty() || error != std::errc() || stop != text.data() + text.size()) return false;
    out = number;
    return true;
}

} // namespace

bool IsValidZipUS(Util::TextView text) {
    if (AllDigits(text, 5)) return true;
    return text.size() == 10 && text[5] == '-' && AllDigits(text.substr(0, 5), 5) && AllDigits(text.substr(6), 4);
}

void FormatUSPhoneNumber(char* text, std::uint32_t size) {
    const std::string digits = Digits(text);
    // A letter or "+" may mark an extension or a country code, which the reformatting would lose.
    if (digits.size() != 10 || std::strpbrk(text, "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ+")) return;
    const std::string phone = "(" + digits.substr(0, 3) + ") " + digits.substr(3, 3) + "-" + digits.substr(6);
    // The result has 14 characters, so the buffer needs at least 15 with the terminator; a smaller
    // one keeps its text.
    if (phone.size() < size) CopyText(text, size, phone);
}

bool ACHCheckDigitOK(Util::TextView text) {
    if (!AllDigits(text, 9)) return false;
    constexpr std::int32_t weights[] = {3, 7, 1};
    std::int32_t sum = 0;
    // For 123456780 the sum is 3+14+3+12+35+6+21+56+0 = 150, a multiple of 10, so the number
    // passes.
    for (std::size_t i = 0; i < 9; ++i) sum += (text[i] - '0') * weights[i % 3];
    // Nine zeros would also give a multiple of 10; the test for a positive sum refuses them.
    return sum > 0 && sum % 10 == 0;
}

bool SSNType::IsValid(std::int32_t) const { return IsNumberOf(m_text, 9, {3, 5}); }

void SSNType::Normalize() {
    if (!IsValid()) return;
    const std::string digits = Digits(m_text);
    m_text = digits.substr(0, 3) + "-" + digits.substr(3, 2) + "-" + digits.substr(5);
}

bool FederalIDType::IsValid(std::int32_t) const { return IsNumberOf(m_text, 9, {2}); }

void FederalIDType::Normalize() {
    if (!IsValid()) return;
    const std::string digits = Digits(m_text);
    m_text = digits.substr(0, 2) + "-" + digits.substr(2);
}

bool StringToVXTypeConverter::StringToLong(Util::TextView text, std::int32_t& out) { return WholeNumber(text, out); }

bool StringToVXTypeConverter::StringToLong(Util::TextView text, std::uint32_t& out) { return WholeNumber(text, out); }
