#pragma once
// A text of the exchange, with its own copy. The markers that travel in texts are ordinary text here.
#include <cstdint>
#include <string>
#include <string_view>

#pragma GCC visibility push(default)

class OEString {
public:
    OEString() = default;
    OEString(const char* text) : text_(text ? text : "") {}
    OEString(std::string text) : text_(std::move(text)) {}
    explicit OEString(std::string_view text) : text_(text) {}

    OEString& operator+=(const OEString& other) {
        text_ += other.text_;
        return *this;
    }
    OEString& operator+=(const char* text) {
        if (text) text_ += text;
        return *this;
    }
    friend bool operator==(const OEString&, const OEString&) = default;
    friend bool operator==(const OEString& text, const char* other) { return text.text_ == (other ? other : ""); }

    bool IsEmpty() const { return text_.empty(); }
    void Clear() { text_.clear(); }
    std::uint32_t GetLength() const { return static_cast<std::uint32_t>(text_.size()); }
    const char* GetText() const { return text_.c_str(); }
    std::string_view View() const { return text_; }

private:
    std::string text_;
};

#pragma GCC visibility pop
