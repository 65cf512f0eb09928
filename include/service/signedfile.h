#pragma once
// The services catalogue contains a checksum of its own text: "Value" in the section "Control", which takes up its
// first three lines. The code that signs the file and the code that checks it share these definitions.
#include "foundation/fields.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace signedfile {

inline constexpr std::int32_t headerLines = 3;
inline constexpr std::uint32_t start = 20011;
inline constexpr std::uint32_t multiplier = 30011;
inline constexpr std::uint32_t addend = 40009;

// Returns the text that the checksum covers: everything after the header. Returns nothing if the file is too short or
// contains a 0x00 or 0xFF byte.
inline std::optional<std::string_view> Body(std::string_view file) {
    for (std::int32_t line = 0; line < headerLines; ++line) {
        const std::size_t end = file.find('\n');
        if (end == file.npos) return {};
        file.remove_prefix(end + 1);
    }
    if (file.find_first_of(std::string_view("\0\xFF", 2)) != file.npos) return {};
    return Trimmed(file);
}

// Sums pairs of bytes with wrapping 32-bit arithmetic. If the length is odd, the last byte is paired with a zero.
constexpr std::int32_t Checksum(std::string_view body) {
    const auto widened = [](std::uint32_t byte) { return static_cast<std::uint32_t>(static_cast<std::int8_t>(byte)); };
    std::uint32_t state = start;
    std::uint32_t sum = 0;
    for (std::size_t i = 0; i < body.size(); i += 2) {
        const std::uint32_t second = i + 1 < body.size() ? static_cast<std::uint8_t>(body[i + 1]) : 0;
        const std::uint32_t mixed = widened((state >> 8 ^ second) & 0xFF);
        sum += widened(static_cast<std::uint8_t>(body[i])) - mixed;
        state = (mixed + state) * multiplier + addend;
    }
    return static_cast<std::int32_t>(sum);
}

inline std::string Sign(std::string_view text) {
    const std::string_view body = Trimmed(text);
    return "[Control]\nValue=" + std::to_string(Checksum(body)) + "\n\n" + std::string(body) + "\n";
}

} // namespace signedfile
