#include "host/dialogkit/fields.h"

#include "host/hostbase/money.h"
#include "host/hostbase/texts.h"

std::string ShowAmount(const BalType& amount) { return Money2Str(amount); }

bool ReadDate(const std::string& text, DateType32& date) {
    if (text.find_first_not_of(' ') != std::string::npos) return StringToDate(text, date);
    date.SetZero();
    return true;
}

std::string TruncateToBytes(const std::string& text, std::size_t maxBytes) {
    if (text.size() <= maxBytes) return text;
    std::string cut(maxBytes + 1, '\0');
    CopyText(cut.data(), static_cast<std::uint32_t>(cut.size()), text);
    return cut.c_str();
}
