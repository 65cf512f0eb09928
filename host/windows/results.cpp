#include "host/windows/results.h"

#include "host/small/statereset.h"

#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <new>

namespace {

constinit std::atomic<std::int64_t> openStrings = 0;
constinit bool errorsReturn = false;

constexpr char32_t replacementCharacter = 0xFFFD;

// Removes the next character from the text and returns it; invalid bytes are consumed one at a time.
char32_t NextCharacter(std::string_view& text) {
    const auto first = static_cast<unsigned char>(text.front());
    const std::size_t length = first < 0x80 ? 1 : first >= 0xF0 ? 4 : first >= 0xE0 ? 3 : 2;
    char32_t value = length == 1 ? first : first & (0xFF >> (length + 1));
    bool good = length == 1 || (first >= 0xC2 && first <= 0xF4 && length <= text.size());
    for (std::size_t at = 1; good && at < length; ++at) {
        const auto next = static_cast<unsigned char>(text[at]);
        good = (next & 0xC0) == 0x80;
        value = value << 6 | (next & 0x3F);
    }
    static constexpr char32_t least[] = {0, 0, 0x80, 0x800, 0x10000};
    good = good && value >= least[length] && value <= 0x10FFFF && (value & ~0x7FFu) != 0xD800;
    text.remove_prefix(good ? length : 1);
    return good ? value : replacementCharacter;
}

void Append(std::string& text, char32_t value) {
    if (value < 0x80) {
        text += static_cast<char>(value);
        return;
    }
    const int more = value < 0x800 ? 1 : value < 0x10000 ? 2 : 3;
    static constexpr unsigned char lead[] = {0, 0xC0, 0xE0, 0xF0};
    text += static_cast<char>(lead[more] | value >> (6 * more));
    for (int left = more - 1; left >= 0; --left) text += static_cast<char>(0x80 | (value >> (6 * left) & 0x3F));
}

std::string Describe(HRESULT error) {
    char text[32];
    std::snprintf(text, sizeof text, "Error 0x%08X", static_cast<std::uint32_t>(error));
    return text;
}

} // namespace

_com_error::_com_error(HRESULT error) : m_error(error), m_message(Describe(error)) {}

void RaiseComError(HRESULT error) {
    if (!errorsReturn) throw _com_error(error);
}

void LetComErrorsReturn(bool on) { errorsReturn = on; }

std::u16string WideText(std::string_view text) {
    std::u16string wide;
    wide.reserve(text.size());
    while (!text.empty()) {
        const char32_t value = NextCharacter(text);
        if (value < 0x10000) {
            wide += static_cast<char16_t>(value);
            continue;
        }
        wide += static_cast<char16_t>(0xD800 + ((value - 0x10000) >> 10));
        wide += static_cast<char16_t>(0xDC00 + ((value - 0x10000) & 0x3FF));
    }
    return wide;
}

std::string NarrowText(std::u16string_view text) {
    std::string narrow;
    narrow.reserve(text.size());
    for (std::size_t at = 0; at < text.size(); ++at) {
        const char32_t unit = text[at];
        if ((unit & ~0x7FFu) != 0xD800) {
            Append(narrow, unit);
            continue;
        }
        const bool pair = unit < 0xDC00 && at + 1 < text.size() && (text[at + 1] & ~0x3FFu) == 0xDC00;
        Append(narrow, pair ? 0x10000 + ((unit - 0xD800) << 10) + (text[at + 1] - 0xDC00u) : replacementCharacter);
        at += pair;
    }
    return narrow;
}

BSTR SysAllocString(const char16_t* text) {
    if (!text) return nullptr;
    const std::size_t bytes = (std::char_traits<char16_t>::length(text) + 1) * sizeof(char16_t);
    auto* copy = static_cast<BSTR>(std::malloc(bytes));
    if (!copy) return nullptr;
    std::memcpy(copy, text, bytes);
    ++openStrings;
    return copy;
}

void SysFreeString(BSTR text) {
    if (!text) return;
    std::free(text);
    --openStrings;
}

std::int64_t OpenStrings() { return openStrings; }

const StateReset stateReset([] { errorsReturn = false; });
