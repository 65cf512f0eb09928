#include "host/corekit/text.h"

#include "host/corekit/memory.h"
#include "host/windows/characters.h"
#include "host/windows/identifiers.h"

#include <algorithm>
#include <cctype>
#include <cstring>
#include <string>

namespace Util {

namespace {

unsigned char Lower(char character) {
    const auto byte = static_cast<unsigned char>(character);
    return byte >= 'A' && byte <= 'Z' ? static_cast<unsigned char>(byte - 'A' + 'a') : byte;
}

bool EqualIgnoringCase(char a, char b) { return Lower(a) == Lower(b); }

bool IsAllowedInXml(char32_t character) {
    constexpr char32_t firstNonCharacter = 0xFFFE, lastNonCharacter = 0xFFFF;
    if (character < ' ') return character == '\t' || character == '\n' || character == '\r';
    return character < firstNonCharacter || character > lastNonCharacter;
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
    while (!text.empty()) {
        const char32_t character = TakeCharacter(text).value_or(U' ');
        const std::string_view entity = EntityFor(character);
        if (!entity.empty()) out += entity;
        else AppendCharacter(out, IsAllowedInXml(character) ? character : U' ');
    }
    return TString(out);
}

TString XMLDecode(TextView text) { return TString(DecodeEntities(text, Markup::Xml)); }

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
