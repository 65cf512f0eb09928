#pragma once
// The protocol between the service and its parent process: lines of tab-separated fields, the first a keyword.
#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

namespace fields {

inline constexpr std::string_view End = "."; // ends each response
inline constexpr char Refused = '!';         // begins an error response

inline void Append(std::string& line, std::string_view field) {
    if (!line.empty()) line += '\t';
    for (const char character : field) {
        if (character == '\n') line += "\\n";
        else if (character == '\t') line += "\\t";
        else if (character == '\\') line += "\\\\";
        else line += character;
    }
}

inline std::string Join(std::initializer_list<std::string_view> values) {
    std::string line;
    for (const std::string_view value : values) Append(line, value);
    return line;
}

inline std::vector<std::string> Split(std::string_view line) {
    std::vector<std::string> values(1);
    for (std::size_t at = 0; at < line.size(); ++at) {
        const char character = line[at];
        if (character == '\t') values.emplace_back();
        else if (character != '\\' || at + 1 == line.size()) values.back() += character;
        else if (const char what = line[++at]; what == 'n') values.back() += '\n';
        else values.back() += what == 't' ? '\t' : what;
    }
    return values;
}

} // namespace fields
