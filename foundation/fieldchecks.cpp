#include "foundation/fieldchecks.h"

#include <cstddef>
#include <string_view>

bool IsStringBlank(const char* text) {
    return !text || std::string_view(text).find_first_not_of(" \t\n") == std::string_view::npos;
}

bool IsValidStateIDFormat(const char* text) {
    constexpr std::size_t minLength = 5, maxLength = 15, maxNonDigits = 3;
    if (!text) return true;
    std::size_t length = 0, nonDigits = 0;
    for (const char c : std::string_view(text)) {
        if (c == ' ' || c == '-' || c == '.') continue;
        ++length;
        if (c < '0' || c > '9') ++nonDigits;
    }
    return length >= minLength && length <= maxLength && nonDigits <= maxNonDigits;
}
