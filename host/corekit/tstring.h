#pragma once
// The string type of the host's interfaces: a pointer into a reference-counted, copy-on-write block. A text ends at its
// first zero byte; null reads as empty. Strings may be used only on the host's thread.
//
// Block layout: u16 reference count, u8 flags (0x01 always, 0x08 = static: never counted or freed), u8 overhead (36), 4
// bytes unused, u64 length with the terminator, u64 block size, u32 guard, 4 bytes unused; the text at offset 32; a
// guard at the end.
#include "host/corekit/format.h"
#include "host/desk/types.h"

#include <compare>
#include <concepts>
#include <cstdint>
#include <cstring>
#include <iosfwd>
#include <string>
#include <string_view>
#include <vector>

#pragma GCC visibility push(default)

namespace Util {

// A parameter type that accepts any string without copying it.
class TextView : public std::string_view {
public:
    constexpr TextView() = default;
    constexpr TextView(const char* text) : std::string_view(text ? std::string_view(text) : std::string_view()) {}
    template <class T>
        requires(std::convertible_to<const T&, std::string_view> && !std::convertible_to<const T&, const char*>)
    constexpr TextView(const T& text) : std::string_view(static_cast<std::string_view>(text)) {}
};

class TString {
public:
    TString() : m_text(GetEmptyRep()) {}
    TString(const TString& other) : m_text(Share(other)) {}
    TString(TString&& other) noexcept : m_text(other.m_text) { other.m_text = nullptr; }
    TString(const char* text, std::uint64_t count = 0); // count 0 = the whole text
    TString(std::string_view text);
    TString(const std::string& text) : TString(std::string_view(text)) {}
    TString(std::nullptr_t) : TString() {}
    ~TString() { Drop(); }

    TString& operator=(const TString& other);
    TString& operator=(TString&& other) noexcept;
    TString& operator+=(const TString& other);
    TString& operator+=(const char* text); // may point into this string
    TString& operator+=(const std::string& text) { return *this += text.c_str(); }

    const char* c_str() const { return m_text ? m_text : ""; }
    std::uint64_t GetLength() const {
        if (!m_text) return 0;
        std::uint64_t length;
        std::memcpy(&length, m_text - lengthOffset, sizeof length);
        return length ? length - 1 : 0;
    }
    bool IsEmpty() const { return GetLength() == 0; }
    std::string str() const { return {c_str(), GetLength()}; }
    operator std::string() const { return str(); }
    operator std::string_view() const { return {c_str(), GetLength()}; }

    void Release(); // empties the string and releases its block
    void Empty();
    void TrimLeft();
    void TrimRight();
    // Unshares the block and gives it a capacity of `need` bytes, terminator included.
    void MakeWritable(bool discard, std::uint64_t need);
    // Overwrites the characters, also for strings that share them, and releases the block. For secrets.
    void Wipe();

    // Formats like printf; the arguments may be this string's own text. A null format empties the string.
    template <class... Arguments>
    void Format(TString format, const Arguments&... arguments) {
        TakeFormatted(FormatTyped(format.c_str(), arguments...));
    }
    void LoadStringA(Module module, std::int16_t list, std::int16_t entry); // no change for an unknown entry
    std::int64_t Tokenize(const char* delimiters, std::vector<TString>& tokens) const;

    static char* GetEmptyRep() { return m_empty ? m_empty : MakeEmptyRep(); }

private:
    static char* MakeEmptyRep();
    static char* Share(const TString& other);
    void Drop() noexcept;
    void TakeFormatted(char* text);

    static constexpr std::int32_t lengthOffset = 24; // bytes from the block's length field to the text

    static char* m_empty;
    char* m_text;
};

// Strings compare by unsigned bytes and can be map keys.
template <class T>
concept Textual = !std::same_as<T, TString> && std::convertible_to<const T&, TextView>;
inline bool operator==(const TString& a, const TString& b) { return std::string_view(a) == std::string_view(b); }
inline std::strong_ordering operator<=>(const TString& a, const TString& b) {
    return std::string_view(a) <=> std::string_view(b);
}
template <Textual T>
bool operator==(const TString& a, const T& b) {
    return std::string_view(a) == std::string_view(TextView(b));
}
template <Textual T>
std::strong_ordering operator<=>(const TString& a, const T& b) {
    return std::string_view(a) <=> std::string_view(TextView(b));
}

TString Join(std::string_view a, std::string_view b);
inline TString operator+(const TString& a, const TString& b) { return Join(a, b); }
template <Textual T>
TString operator+(const TString& a, const T& b) {
    return Join(a, TextView(b));
}
template <Textual T>
TString operator+(const T& a, const TString& b) {
    return Join(TextView(a), b);
}

std::ostream& operator<<(std::ostream& out, const TString& text);

} // namespace Util

#pragma GCC visibility pop
