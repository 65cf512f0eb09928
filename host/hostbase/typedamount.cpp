#include "host/hostbase/typedamount.h"

#include <cstdint>

namespace {

constexpr std::int32_t maxDecimals = 5;
constexpr std::uint32_t fractionsPerCent = 1000;
constexpr std::int64_t wholeLimit = 1'000'000'000'000; // far above any payroll, far below an overflow

// A typed number with at most five decimals. ReadDigits skips "$", "," and blanks, and fails on any other character.
struct Digits {
    bool negative = false;
    bool percent = false;
    bool any = false;
    std::int64_t whole = 0;
    std::uint32_t fraction = 0; // hundred-thousandths
};

bool ReadDigits(const std::string& text, Digits& digits) {
    std::int32_t decimals = -1; // -1 = before the point
    std::uint32_t placeValue = 10'000;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const char c = text[i];
        if (c >= '0' && c <= '9') {
            if (digits.percent || decimals == maxDecimals) return false;
            digits.any = true;
            if (decimals < 0) {
                digits.whole = digits.whole * 10 + (c - '0');
                if (digits.whole >= wholeLimit) return false;
                continue;
            }
            digits.fraction += static_cast<std::uint32_t>(c - '0') * placeValue;
            placeValue /= 10;
            ++decimals;
        } else if (c == '.' && decimals < 0) {
            decimals = 0;
        } else if (c == '%' && digits.any && !digits.percent) {
            digits.percent = true;
        } else if ((c == '-' || c == '+') && !digits.any && decimals < 0) {
            digits.negative = c == '-';
        } else if (c != '$' && c != ',' && c != ' ') {
            return false;
        }
    }
    return true;
}

} // namespace

bool ReadAmount(const std::string& text, bool percentage, BalType& amount) {
    Digits digits;
    if (!ReadDigits(text, digits)) return false;
    if (!digits.any) {
        if (text.find_first_not_of(' ') != std::string::npos) return false;
        constexpr std::uint8_t emptied = BalType::NotEntered | BalType::NoValue;
        amount = percentage ? BalType{emptied | BalType::Percentage | BalType::Quantity, 0} : refBalEmptyDollar;
        return true;
    }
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
