#pragma once
// Splits text into fields, such as the lists in settings files.
#include <string_view>
#include <vector>

// Returns the text without leading and trailing white space.
inline std::string_view Trimmed(std::string_view text) {
    constexpr std::string_view blanks = " \t\n\v\f\r";
    const std::size_t first = text.find_first_not_of(blanks);
    return first == text.npos ? "" : text.substr(first, text.find_last_not_of(blanks) - first + 1);
}

// Returns all fields, trimmed, including empty ones. The views point into `text`.
inline std::vector<std::string_view> Fields(std::string_view text, char separator) {
    std::vector<std::string_view> fields;
    for (;;) {
        const std::size_t end = text.find(separator);
        fields.push_back(Trimmed(text.substr(0, end)));
        if (end == text.npos) return fields;
        text.remove_prefix(end + 1);
    }
}
