#include "host/windows/characters.h"

#include <algorithm>
#include <charconv>
#include <cstdint>

namespace {

constexpr char32_t lastCharacter = 0x10FFFF;
constexpr char32_t firstSurrogate = 0xD800, lastSurrogate = 0xDFFF; // halves of UTF-16 pairs, not characters

bool IsCharacter(char32_t value) { return value <= lastCharacter && (value < firstSurrogate || value > lastSurrogate); }

struct Entity {
    char32_t character;
    std::string_view name;
};
constexpr Entity entities[] = {{'&', "&amp;"}, {'<', "&lt;"}, {'>', "&gt;"}, {'"', "&quot;"}, {'\'', "&apos;"}};

// `entity` includes its "&" and ";".
std::optional<char32_t> DecodeEntity(std::string_view entity, Markup markup) {
    for (const Entity& known : entities)
        if (known.name == entity) return known.character;
    if (markup == Markup::Html && entity == "&nbsp;") return U' ';
    if (!entity.starts_with("&#")) return {};
    entity.remove_prefix(2);
    entity.remove_suffix(1);
    const bool hex = entity.starts_with('x') || entity.starts_with('X');
    if (hex) entity.remove_prefix(1);
    std::uint32_t value = 0;
    const auto [end, error] = std::from_chars(entity.data(), entity.data() + entity.size(), value, hex ? 16 : 10);
    if (error != std::errc() || end != entity.data() + entity.size() || value == 0 || !IsCharacter(value)) return {};
    return static_cast<char32_t>(value);
}

} // namespace

std::optional<char32_t> TakeCharacter(std::string_view& text) {
    const auto first = static_cast<unsigned char>(text.front());
    const std::size_t length = first < 0x80 ? 1 : first >= 0xF0 ? 4 : first >= 0xE0 ? 3 : 2;
    char32_t value = length == 1 ? first : first & (0xFF >> (length + 1));
    bool good = length == 1 || (first >= 0xC2 && first <= 0xF4 && length <= text.size());
    for (std::size_t at = 1; good && at < length; ++at) {
        good = !StartsCharacter(text[at]);
        value = value << 6 | (text[at] & 0x3F);
    }
    static constexpr char32_t leastOfLength[] = {0, 0, 0x80, 0x800, 0x10000};
    good = good && value >= leastOfLength[length] && IsCharacter(value);
    text.remove_prefix(good ? length : 1);
    return good ? std::optional(value) : std::nullopt;
}

void AppendCharacter(std::string& text, char32_t character) {
    const int more = character < 0x80 ? 0 : character < 0x800 ? 1 : character < 0x10000 ? 2 : 3;
    static constexpr unsigned char lead[] = {0, 0xC0, 0xE0, 0xF0};
    text += static_cast<char>(lead[more] | character >> (6 * more));
    for (int left = more - 1; left >= 0; --left) text += static_cast<char>(0x80 | (character >> (6 * left) & 0x3F));
}

std::size_t CountCharacters(std::string_view text) {
    return static_cast<std::size_t>(std::ranges::count_if(text, StartsCharacter));
}

std::string_view FirstCharacters(std::string_view text, std::size_t count) {
    const auto end = std::ranges::find_if(text, [&](char byte) { return StartsCharacter(byte) && count-- == 0; });
    return {text.begin(), end};
}

std::string_view FirstBytes(std::string_view text, std::size_t maxBytes) {
    if (text.size() <= maxBytes) return text;
    while (maxBytes > 0 && !StartsCharacter(text[maxBytes])) --maxBytes;
    return text.substr(0, maxBytes);
}

std::string LowerCase(std::string_view text) {
    std::string lower(text);
    for (char& byte : lower)
        if (byte >= 'A' && byte <= 'Z') byte = static_cast<char>(byte - 'A' + 'a');
    return lower;
}

std::string DecodeEntities(std::string_view text, Markup markup) {
    constexpr std::size_t longest = 12; // "&#x0010FFFF;"
    std::string decoded;
    for (std::size_t start; (start = text.find('&')) != text.npos;) {
        decoded += text.substr(0, start);
        text.remove_prefix(start);
        const std::size_t end = text.substr(0, longest).find(';');
        const auto character = end == text.npos ? std::nullopt : DecodeEntity(text.substr(0, end + 1), markup);
        AppendCharacter(decoded, character.value_or(U'&'));
        text.remove_prefix(character ? end + 1 : 1);
    }
    return decoded.append(text);
}

std::string_view EntityFor(char32_t character) {
    for (const Entity& known : entities)
        if (known.character == character) return known.name;
    return {};
}
