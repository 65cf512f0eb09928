#include "host/hostbase/typedamount.h"

#include <algorithm>
#include <cstdint>
#include <string_view>

namespace {

constexpr std::size_t maxDecimals = 5;
constexpr std::uint32_t fractionsPerCent = 1000;
constexpr std::int64_t wholeLimit = 1'000'000'000'000; // far above any payroll, far below an overflow

// A typed number with at most five decimals.
struct Digits {
    bool negative = false;
    bool percent = false;
    std::int64_t whole = 0;
    std::uint32_t fraction = 0; // hundred-thousandths
};

// Removes the leading characters that are among `allowed` and returns them.
std::string_view TakeAll(std::string_view& text, std::string_view allowed) {
    const std::string_view taken = text.substr(0, text.find_first_not_of(allowed));
    text.remove_prefix(taken.size());
    return taken;
}

// Commas may only separate thousands: whoever types "12,50" does not mean 1250.
bool IsGroupedByThousands(std::string_view whole) {
    constexpr std::size_t groupSize = 4; // a comma and three digits
    if (whole.find(',') == whole.npos) return true;
    for (std::size_t at = 0; at < whole.size(); ++at) {
        if ((whole[at] == ',') != ((whole.size() - at) % groupSize == 0)) return false;
    }
    return whole.front() != ',' && whole.front() != '0';
}

// A sign and "$" may precede the number, and "%" or "$" may follow it. Blanks may surround them.
bool ReadDigits(std::string_view text, Digits& digits) {
    const std::string_view prefix = TakeAll(text, "+-$ ");
    const std::string_view whole = TakeAll(text, "0123456789,");
    const std::string_view point = TakeAll(text, ".");
    const std::string_view decimals = TakeAll(text, "0123456789");
    const std::string_view suffix = TakeAll(text, "%$ ");
    if (!text.empty() || (whole.empty() && decimals.empty()) || !IsGroupedByThousands(whole)) return false;
    if (point.size() > 1 || decimals.size() > maxDecimals || std::ranges::count(suffix, '%') > 1) return false;
    if (prefix.find_first_of("+-") != prefix.find_last_of("+-")) return false;
    digits.negative = prefix.find('-') != prefix.npos;
    digits.percent = suffix.find('%') != suffix.npos;
    for (const char digit : whole) {
        if (digit != ',') digits.whole = digits.whole * 10 + (digit - '0');
        if (digits.whole >= wholeLimit) return false;
    }
    for (std::size_t at = 0; at < maxDecimals; ++at)
        digits.fraction =
            digits.fraction * 10 + static_cast<std::uint32_t>(at < decimals.size() ? decimals[at] - '0' : 0);
    return true;
}

} // namespace

bool ReadAmount(const std::string& text, bool percentage, BalType& amount) {
    if (text.find_first_not_of(' ') == std::string::npos) {
        constexpr std::uint8_t emptied = BalType::NotEntered | BalType::NoValue;
        amount = percentage ? BalType{emptied | BalType::Percentage | BalType::Quantity, 0} : refBalEmptyDollar;
        return true;
    }
    Digits digits;
    if (!ReadDigits(text, digits)) return false;
    if (percentage || digits.percent) {
        amount = QntyCreate(!digits.negative, digits.whole, digits.fraction, true);
        return true;
    }
    if (amount.IsQuantity()) {
        amount = QntyCreate(!digits.negative, digits.whole, digits.fraction, false);
        return true;
    }
    if (digits.fraction % fractionsPerCent != 0) return false; // there is no half cent
    const std::int64_t cents = digits.whole * 100 + digits.fraction / fractionsPerCent;
    amount = BalFromCents(digits.negative ? -cents : cents);
    return true;
}
