/*
 * Turns amounts and rates into decimal text. Money2Str works on the integer parts from ExtractBal,
 * while Float2String starts from the float's shortest digits. Both produce at least two decimals
 * and let DropZeros trim the surplus.
 */
#include "host/hostbase/money.h"

#include "host/corekit/format.h"
#include "host/hostbase/texts.h"

#include <charconv>
#include <string>

namespace {

constexpr std::uint32_t amountBufferSize = 32;

// "1234567" -> "1,234,567"
std::string WithSeparators(std::string digits) {
    // Works from the right, so that earlier insertions don't shift later places: with seven
    // digits, commas go in at 4 and then at 1.
    for (std::size_t at = digits.size(); at > 3;) digits.insert(at -= 3, ",");
    return digits;
}

// Removes trailing zeros, but keeps at least two decimals.
void DropZeros(std::string& text) {
    // The text must contain a point. In "12.50000" it is at 2, so `two` is 5 and "12.50" remains.
    const std::size_t two = text.find('.') + 3;
    while (text.size() > two && text.back() == '0') text.pop_back();
}

} // namespace

Util::TString Money2Str(const BalType& amount, std::uint32_t flags) {
    if (amount.flags & (BalType::NoValue | BalType::NotValid)) return {};
    const bool asData = (flags & MoneyAsData) != 0;
    std::int64_t whole = 0;
    std::uint32_t fraction = 0;
    BalKind kind{};
    ExtractBal(amount, whole, fraction, kind);

    std::string text = std::to_string(whole);
    if (!asData) text = WithSeparators(std::move(text));
    const std::size_t places = kind == BalQuantity ? 5 : 2;
    const std::string decimals = std::to_string(fraction);
    // Pads on the left: a fraction of 5 with two places becomes ".05". The fraction may not have
    // more digits than `places`, as the subtraction is unsigned.
    text.append(1, '.').append(places - decimals.size(), '0').append(decimals);
    DropZeros(text);
    // The sign comes after the grouping, because WithSeparators would turn "-123456" into
    // "-,123,456".
    if (amount.IsNegative()) text.insert(0, "-");
    if (amount.IsPercentage() && !asData) text += '%';
    return text;
}

void Float2String(float value, char* out, std::int32_t) {
    char digits[64] = {};
    // Uses the shortest digits that round-trip, so that 7.65 shows no binary rounding error.
    auto end = std::to_chars(digits, digits + sizeof digits, value, std::chars_format::fixed).ptr;
    std::string text(digits, end);
    std::size_t point = text.find('.');
    if (point == std::string::npos) {
        point = text.size();
        text += '.';
    }
    // Only longer fractions are rounded, to five decimals: 0.1234567 gives "0.12346".
    if (text.size() - point - 1 > 5) text = Util::FormatText("%.5f", static_cast<double>(value));
    while (text.size() - point - 1 < 2) text += '0';
    DropZeros(text);
    CopyText(out, amountBufferSize, text);
}
