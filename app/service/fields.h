#pragma once
// How the service and its starter talk: one thing a line, its fields parted by tabs. The first one is a word.
#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

namespace fields {

inline constexpr std::string_view End = "."; // closes each answer
inline constexpr char Refused = '!';         // begins an answer that says why not

inline void Append(std::string& line, std::string_view field) {
    if (!line.empty()) line += '\t';
    for (const char letter : field) {
        if (letter == '\n') line += "\\n";
        else if (letter == '\t') line += "\\t";
        else if (letter == '\\') line += "\\\\";
        else line += letter;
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
        const char letter = line[at];
        if (letter == '\t') values.emplace_back();
        else if (letter != '\\' || at + 1 == line.size()) values.back() += letter;
        else if (const char what = line[++at]; what == 'n') values.back() += '\n';
        else values.back() += what == 't' ? '\t' : what;
    }
    return values;
}

} // namespace fields
