#include "host/corekit/text.h"

#include "host/corekit/memory.h"
#include "host/windows/identifiers.h"

#include <algorithm>
#include <array>
#include <cctype>
#include <charconv>
#include <cstring>
#include <optional>
#include <string>

namespace Util {

namespace {

unsigned char Lower(char letter) {
    const auto byte = static_cast<unsigned char>(letter);
    return byte >= 'A' && byte <= 'Z' ? static_cast<unsigned char>(byte + 32) : byte;
}

bool SameLetter(char a, char b) { return Lower(a) == Lower(b); }

struct Entity {
    char letter;
    std::string_view name;
};
constexpr std::array<Entity, 5> entities = {{
    {'&', "&amp;"},
    {'<', "&lt;"},
    {'>', "&gt;"},
    {'"', "&quot;"},
    {'\'', "&apos;"},
}};

std::string Utf8(std::uint32_t letter) {
    if (letter < 0x80) return {static_cast<char>(letter)};
    std::string text;
    const int more = letter < 0x800 ? 1 : letter < 0x10000 ? 2 : 3;
    static constexpr std::uint8_t leads[] = {0, 0xC0, 0xE0, 0xF0};
    text += static_cast<char>(leads[more] | (letter >> (6 * more)));
    for (int rest = more - 1; rest >= 0; --rest) text += static_cast<char>(0x80 | ((letter >> (6 * rest)) & 0x3F));
    return text;
}

// The letter of "&#65;" or "&#x41;"; nothing when it names none.
std::optional<std::string> Numbered(std::string_view entity) {
    if (!entity.starts_with("&#")) return {};
    entity.remove_prefix(2);
    entity.remove_suffix(1);
    const bool hex = entity.starts_with('x') || entity.starts_with('X');
    if (hex) entity.remove_prefix(1);
    std::uint32_t letter = 0;
    const auto [end, error] = std::from_chars(entity.data(), entity.data() + entity.size(), letter, hex ? 16 : 10);
    if (error != std::errc() || end != entity.data() + entity.size()) return {};
    if (letter == 0 || letter > 0x10FFFF || (letter >= 0xD800 && letter < 0xE000)) return {};
    return Utf8(letter);
}

std::optional<std::string> Meaning(std::string_view entity) {
    for (const auto& known : entities)
        if (known.name == entity) return std::string{known.letter};
    return Numbered(entity);
}

} // namespace

std::int32_t CompareStrings(TextView a, TextView b, std::int32_t mode) {
    if (mode != CaseIgnored) return a.compare(b);
    const std::size_t both = std::min(a.size(), b.size());
    for (std::size_t i = 0; i < both; ++i)
        if (!SameLetter(a[i], b[i])) return Lower(a[i]) < Lower(b[i]) ? -1 : 1;
    return a.size() == b.size() ? 0 : a.size() < b.size() ? -1 : 1;
}

std::int64_t FindString(TextView text, TextView part, std::int64_t start, std::int32_t mode) {
    const auto from = static_cast<std::size_t>(std::max<std::int64_t>(start, 0));
    if (from > text.size()) return -1;
    if (mode != CaseIgnored) {
        const std::size_t found = text.find(part, from);
        return found == std::string_view::npos ? -1 : static_cast<std::int64_t>(found);
    }
    const auto found = std::search(text.begin() + from, text.end(), part.begin(), part.end(), SameLetter);
    return found == text.end() && !part.empty() ? -1 : found - text.begin();
}

void TrimLeft(char* text) {
    if (!text) return;
    const char* first = text;
    while (std::isspace(static_cast<unsigned char>(*first))) ++first;
    std::memmove(text, first, std::strlen(first) + 1);
}

void TrimRight(char* text) {
    if (!text) return;
    char* end = text + std::strlen(text);
    while (end > text && std::isspace(static_cast<unsigned char>(end[-1]))) --end;
    *end = 0;
}

TString EncodeURIComponent(TextView text, std::int32_t rules) {
    static constexpr char digits[] = "0123456789ABCDEF";
    std::string out;
    for (const char letter : text) {
        const auto byte = static_cast<unsigned char>(letter);
        const bool stays = (Lower(letter) >= 'a' && Lower(letter) <= 'z') || (byte >= '0' && byte <= '9') ||
                           std::strchr("-_.~", letter) || (letter == '+' && rules == 1);
        if (stays) out += letter;
        else out.append({'%', digits[byte >> 4], digits[byte & 15]});
    }
    return TString(out);
}

TString XMLEncode(TextView text) {
    std::string out;
    for (const char letter : text) {
        const auto known = std::find_if(
            entities.begin(), entities.end(), [letter](const Entity& each) { return each.letter == letter; });
        const auto byte = static_cast<unsigned char>(letter);
        if (known != entities.end()) out += known->name;
        else out += byte < 0x20 && !std::strchr("\t\n\r", letter) ? ' ' : letter;
    }
    return TString(out);
}

TString XMLDecode(TextView text) {
    constexpr std::size_t longest = 12; // "&#x0010FFFF;"
    std::string out;
    std::string_view rest = text;
    while (!rest.empty()) {
        const std::size_t plain = std::min(rest.find('&'), rest.size());
        out += rest.substr(0, plain);
        rest.remove_prefix(plain);
        const std::size_t end = rest.substr(0, longest).find(';');
        const auto meaning = end == std::string_view::npos ? std::nullopt : Meaning(rest.substr(0, end + 1));
        if (meaning) out += *meaning;
        else out += rest.substr(0, 1);
        rest.remove_prefix(std::min(meaning ? end + 1 : 1, rest.size()));
    }
    return TString(out);
}

TString Guid() { return TString(NewUuidText()); }

BSTR AllocBSTRFromString(TextView text) { return SysAllocString(WideText(text).c_str()); }

char* AllocStringFromBSTR(BSTR wide) { return GiveText(wide ? NarrowText(wide) : std::string()); }

} // namespace Util

void StringConvertCRAndLFToSpaces(Util::TString& text) {
    std::string line = text;
    std::replace(line.begin(), line.end(), '\r', ' ');
    std::replace(line.begin(), line.end(), '\n', ' ');
    if (text != line) text = line;
}
