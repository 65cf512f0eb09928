#pragma once
// The services catalogue carries a checksum of its own text: "Value" in the section "Control", which fills its first
// three lines. Whoever writes such a file and whoever checks it agree on what stands here.
#include "foundation/fields.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace signedfile {

inline constexpr std::uint32_t start = 20011;
inline constexpr std::uint32_t multiplier = 30011;
inline constexpr std::uint32_t addend = 40009;

// What the checksum covers: all behind the third line. Nothing when a file is too short for that, or holds bytes that
// no text has.
inline std::optional<std::string_view> Body(std::string_view file) {
    for (std::int32_t line = 0; line < 3; ++line) {
        const std::size_t end = file.find('\n');
        if (end == file.npos) return {};
        file.remove_prefix(end + 1);
    }
    if (file.find_first_of(std::string_view("\0\xFF", 2)) != file.npos) return {};
    return Trimmed(file);
}

// Over pairs of bytes, all in 32 bits that wrap; the last byte of an odd text is paired with a zero.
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
