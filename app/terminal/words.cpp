#include "app/terminal/words.h"

#include <algorithm>
#include <charconv>

namespace terminal {

namespace {

constexpr std::string_view blanks = " \t\r";

template <class Test>
std::optional<std::int32_t> FindOnly(const std::vector<std::string>& names, Test test) {
    if (std::ranges::count_if(names, test) != 1) return std::nullopt;
    return static_cast<std::int32_t>(std::ranges::find_if(names, test) - names.begin());
}

} // namespace

std::string Trimmed(std::string_view text) {
    text.remove_prefix(std::min(text.find_first_not_of(blanks), text.size()));
    return std::string(text.substr(0, text.find_last_not_of(blanks) + 1));
}

std::string TakeWord(std::string& line) {
    line = Trimmed(line);
    std::string word = line.substr(0, line.find_first_of(blanks));
    line = Trimmed(line.substr(word.size()));
    return word;
}

std::optional<std::int32_t> ToNumber(std::string_view word) {
    std::int32_t number = 0;
    const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), number);
    if (error != std::errc() || end != word.data() + word.size() || number < 0) return std::nullopt;
    return number;
}

std::optional<std::int32_t> FindName(const std::vector<std::string>& names, const std::string& typed, bool allowStart) {
    if (typed.empty()) return std::nullopt;
    const auto equal = std::ranges::find(names, typed);
    if (equal != names.end()) return static_cast<std::int32_t>(equal - names.begin());
    const std::string wanted = LowerCase(typed);
    const auto found = FindOnly(names, [&](const std::string& name) { return LowerCase(name) == wanted; });
    if (found || !allowStart) return found;
    return FindOnly(names, [&](const std::string& name) { return LowerCase(name).starts_with(wanted); });
}

} // namespace terminal
