/*
 * Formats error codes and converts and copies text. WideText and NarrowText work through their
 * input one code point at a time, so a bad sequence costs only its own place in the result.
 * SysAllocString and SysFreeString belong in pairs, since both change the one count that
 * OpenStrings reports.
 */
#include "host/windows/results.h"

#include "host/windows/characters.h"

#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <new>

namespace {

constinit std::atomic<std::int64_t> openStrings = 0;

constexpr char32_t replacementCharacter = 0xFFFD;

std::string Describe(HRESULT error) {
    char text[32];
    std::snprintf(text, sizeof text, "Error 0x%08X", static_cast<std::uint32_t>(error));
    return text;
}

} // namespace

_com_error::_com_error(HRESULT error) : m_error(error), m_message(Describe(error)) {}

void RaiseComError(HRESULT error) { throw _com_error(error); }

std::u16string WideText(std::string_view text) {
    std::u16string wide;
    wide.reserve(text.size());
    while (!text.empty()) {
        // TakeCharacter has to shorten `text` even when it returns nothing, or this loop would not
        // end.
        const char32_t value = TakeCharacter(text).value_or(replacementCharacter);
        if (value < 0x10000) {
            wide += static_cast<char16_t>(value);
            continue;
        }
        // Above U+FFFF a surrogate pair is needed: U+1F600 leaves 0xF600, which gives 0xD83D and
        // 0xDE00.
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
            AppendCharacter(narrow, unit);
            continue;
        }
        // A high half counts only with a low half right after it. A lone half is replaced, and the
        // next unit is then read on its own.
        const bool pair = unit < 0xDC00 && at + 1 < text.size() && (text[at + 1] & ~0x3FFu) == 0xDC00;
        AppendCharacter(
            narrow, pair ? 0x10000 + ((unit - 0xD800) << 10) + (text[at + 1] - 0xDC00u) : replacementCharacter);
        at += pair;
    }
    return narrow;
}

BSTR SysAllocString(const char16_t* text) {
    if (!text) return nullptr;
    // The added unit is the terminating zero, so "ab" takes 6 bytes.
    const std::size_t bytes = (std::char_traits<char16_t>::length(text) + 1) * sizeof(char16_t);
    auto* copy = static_cast<BSTR>(std::malloc(bytes));
    if (!copy) return nullptr;
    std::memcpy(copy, text, bytes);
    ++openStrings;
    return copy;
}

void SysFreeString(BSTR text) {
    // Null was never counted, so it must not lower the count.
    if (!text) return;
    std::free(text);
    --openStrings;
}

std::int64_t OpenStrings() { return openStrings; }
