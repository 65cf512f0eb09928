#pragma once
// An OFX string that owns its text. It treats the special markers as ordinary text.
#include <cstdint>
#include <string>
#include <string_view>

#pragma GCC visibility push(default)

class OEString {
public:
    OEString() = default;
    OEString(const char* text) : m_text(text ? text : "") {}
    OEString(std::string text) : m_text(std::move(text)) {}
    explicit OEString(std::string_view text) : m_text(text) {}

    OEString& operator+=(const OEString& other) {
        m_text += other.m_text;
        return *this;
    }
    friend bool operator==(const OEString&, const OEString&) = default;
    friend bool operator==(const OEString& text, const char* other) { return text.m_text == (other ? other : ""); }

    bool IsEmpty() const { return m_text.empty(); }
    std::uint32_t GetLength() const { return static_cast<std::uint32_t>(m_text.size()); }
    const char* GetText() const { return m_text.c_str(); }
    std::string_view View() const { return m_text; }

private:
    std::string m_text;
};

#pragma GCC visibility pop
