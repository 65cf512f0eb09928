#pragma once
// Reading the words of a typed line.
#include "host/windows/characters.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace terminal {

std::string Trimmed(std::string_view text);
std::string TakeWord(std::string& line); // leaves the trimmed rest in `line`
std::optional<std::int32_t> ToNumber(std::string_view word);

// The position of the name that `typed` selects: an equal one, else the only one that is equal in another letter
// case, else, with `allowStart`, the only one that starts with it.
std::optional<std::int32_t> FindName(const std::vector<std::string>& names, const std::string& typed, bool allowStart);

} // namespace terminal
