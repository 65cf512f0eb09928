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

unsigned char Lower(char character) {
    const auto byte = static_cast<unsigned char>(character);
    return byte >= 'A' && byte <= 'Z' ? static_cast<unsigned char>(byte - 'A' + 'a') : byte;
}

bool EqualIgnoringCase(char a, char b) { return Lower(a) == Lower(b); }

struct Entity {
    char character;
    std::string_view name;
};
constexpr std::array<Entity, 5> entities = {{
    {'&', "&amp;"},
    {'<', "&lt;"},
    {'>', "&gt;"},
    {'"', "&quot;"},
    {'\'', "&apos;"},
}};

std::string Utf8(std::uint32_t character) {
    if (character < 0x80) return {static_cast<char>(character)};
    std::string text;
    const int more = character < 0x800 ? 1 : character < 0x10000 ? 2 : 3;
    static constexpr std::uint8_t leads[] = {0, 0xC0, 0xE0, 0xF0};
    text += static_cast<char>(leads[more] | (character >> (6 * more)));
    for (int rest = more - 1; rest >= 0; --rest) text += static_cast<char>(0x80 | ((character >> (6 * rest)) & 0x3F));
    return text;
}

// Decodes "&#65;" or "&#x41;"; returns nullopt if the entity is not a valid character reference.
std::optional<std::string> DecodeNumericEntity(std::string_view entity) {
    if (!entity.starts_with("&#")) return {};
    entity.remove_prefix(2);
    entity.remove_suffix(1);
    const bool hex = entity.starts_with('x') || entity.starts_with('X');
    if (hex) entity.remove_prefix(1);
    std::uint32_t character = 0;
    const auto [end, error] = std::from_chars(entity.data(), entity.data() + entity.size(), character, hex ? 16 : 10);
    if (error != std::errc() || end != entity.data() + entity.size()) return {};
    if (character == 0 || character > 0x10FFFF || (character >= 0xD800 && character < 0xE000)) return {};
    return Utf8(character);
}

std::optional<std::string> DecodeEntity(std::string_view entity) {
    for (const auto& known : entities)
        if (known.name == entity) return std::string{known.character};
    return DecodeNumericEntity(entity);
}

} // namespace

std::int32_t CompareStrings(TextView a, TextView b, std::int32_t mode) {
    if (mode != CaseIgnored) return a.compare(b);
    const std::size_t both = std::min(a.size(), b.size());
    for (std::size_t i = 0; i < both; ++i)
        if (!EqualIgnoringCase(a[i], b[i])) return Lower(a[i]) < Lower(b[i]) ? -1 : 1;
    return a.size() == b.size() ? 0 : a.size() < b.size() ? -1 : 1;
}

std::int64_t FindString(TextView text, TextView part, std::int64_t start, std::int32_t mode) {
    const auto from = static_cast<std::size_t>(std::max<std::int64_t>(start, 0));
    if (from > text.size()) return -1;
    if (mode != CaseIgnored) {
        const std::size_t found = text.find(part, from);
        return found == std::string_view::npos ? -1 : static_cast<std::int64_t>(found);
    }
    const auto found = std::search(text.begin() + from, text.end(), part.begin(), part.end(), EqualIgnoringCase);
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
    for (const char character : text) {
        const auto byte = static_cast<unsigned char>(character);
        const bool unescaped = (Lower(character) >= 'a' && Lower(character) <= 'z') || (byte >= '0' && byte <= '9') ||
                               std::strchr("-_.~", character) || (character == '+' && rules == UriKeepPlus);
        if (unescaped) out += character;
        else out.append({'%', digits[byte >> 4], digits[byte & 15]});
    }
    return TString(out);
}

TString XMLEncode(TextView text) {
    std::string out;
    for (const char character : text) {
        const auto known = std::find_if(
            entities.begin(), entities.end(), [character](const Entity& each) { return each.character == character; });
        const auto byte = static_cast<unsigned char>(character);
        if (known != entities.end()) out += known->name;
        else out += byte < 0x20 && !std::strchr("\t\n\r", character) ? ' ' : character;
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
        const auto decoded = end == std::string_view::npos ? std::nullopt : DecodeEntity(rest.substr(0, end + 1));
        if (decoded) out += *decoded;
        else out += rest.substr(0, 1);
        rest.remove_prefix(std::min(decoded ? end + 1 : 1, rest.size()));
    }
    return TString(out);
}

TString Guid() { return TString(NewUuidText()); }

BSTR AllocBSTRFromString(TextView text) { return SysAllocString(WideText(text).c_str()); }

char* AllocStringFromBSTR(BSTR wide) { return AllocateText(wide ? NarrowText(wide) : std::string()); }

} // namespace Util

void StringConvertCRAndLFToSpaces(Util::TString& text) {
    std::string line = text;
    std::replace(line.begin(), line.end(), '\r', ' ');
    std::replace(line.begin(), line.end(), '\n', ' ');
    if (text != line) text = line;
}
