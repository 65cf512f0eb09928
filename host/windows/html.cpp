#include "host/windows/html.h"

#include <algorithm>
#include <array>
#include <cctype>
#include <charconv>
#include <strings.h>

namespace {

constinit bool refused = false;

// Elements that have no content and no end tag.
constexpr std::array<std::string_view, 13> alone = {"area", "base", "br", "col", "embed", "hr", "img",
                                                    "input", "link", "meta", "source", "track", "wbr"};

std::string Lower(std::string_view text) {
    std::string lower(text);
    for (char& letter : lower) letter = static_cast<char>(std::tolower(static_cast<unsigned char>(letter)));
    return lower;
}

bool IsBlank(char letter) {
    return std::isspace(static_cast<unsigned char>(letter)) != 0;
}

// The named entities of XML, a fixed blank, and numbers; all else stays as it is.
std::string DecodeEntity(std::string_view name) {
    static constexpr std::pair<std::string_view, std::string_view> named[] = {
        {"amp", "&"}, {"lt", "<"}, {"gt", ">"}, {"quot", "\""}, {"apos", "'"}, {"nbsp", " "}};
    for (const auto& [entity, text] : named)
        if (name == entity) return std::string(text);
    const bool hexadecimal = name.size() > 2 && (name[1] == 'x' || name[1] == 'X');
    const char* begin = name.data() + (hexadecimal ? 2 : 1);
    const char* end = name.data() + name.size();
    std::uint32_t value = 0;
    if (name.size() < 2 || name[0] != '#' || std::from_chars(begin, end, value, hexadecimal ? 16 : 10).ptr != end)
        return '&' + std::string(name) + ';';
    if (value < 0x10000) return NarrowText(std::u16string(1, static_cast<char16_t>(value)));
    value = std::min(value, 0x10FFFFu) - 0x10000;
    const char16_t pair[] = {static_cast<char16_t>(0xD800 + (value >> 10)), static_cast<char16_t>(0xDC00 + (value & 0x3FF))};
    return NarrowText({pair, 2});
}

std::string Decode(std::string_view text) {
    std::string decoded;
    while (!text.empty()) {
        const auto begin = std::min(text.find('&'), text.size());
        decoded += text.substr(0, begin);
        text.remove_prefix(begin);
        const auto end = text.find(';');
        if (text.empty()) break;
        const bool entity = end != std::string_view::npos && end > 1 && end < 12;
        decoded += entity ? DecodeEntity(text.substr(1, end - 1)) : "&";
        text.remove_prefix(entity ? end + 1 : 1);
    }
    return decoded;
}

} // namespace

// Goes through a page once. An element ends with its end tag, or with that of one around it.
class HtmlReader {
public:
    explicit HtmlReader(std::string_view html) : rest_(html) {}

    std::vector<HtmlElement> Read() {
        while (!rest_.empty()) {
            if (rest_[0] != '<' || rest_.size() < 2 || !IsMarkup(rest_[1]))
                TakeText();
            else if (rest_[1] == '!' || rest_[1] == '?')
                SkipPast(rest_.substr(0, 4) == "<!--" ? "-->" : ">");
            else if (rest_[1] == '/')
                TakeEnd();
            else
                TakeElement();
        }
        while (!open_.empty()) CloseLast();
        return std::move(elements_);
    }

private:
    struct Open {
        std::size_t element;
        std::size_t begin; // of its text
    };

    static bool IsMarkup(char letter) {
        return letter == '/' || letter == '!' || letter == '?' || std::isalpha(static_cast<unsigned char>(letter));
    }
    void Skip(std::size_t count) { rest_.remove_prefix(std::min(count, rest_.size())); }
    void SkipPast(std::string_view end) {
        const auto at = rest_.find(end);
        Skip(at == std::string_view::npos ? rest_.size() : at + end.size());
    }
    void SkipBlanks() {
        while (!rest_.empty() && IsBlank(rest_[0])) Skip(1);
    }
    std::string_view Take(std::string_view until) {
        const std::string_view taken = rest_.substr(0, rest_.find_first_of(until));
        Skip(taken.size());
        return taken;
    }

    void TakeText() {
        const std::string_view text = rest_.substr(0, rest_.find('<', 1));
        text_ += Decode(text);
        Skip(text.size());
    }
    void TakeEnd() {
        Skip(2);
        const std::string name = Lower(Take(" \t\r\n>"));
        SkipPast(">");
        const auto same = [&](const Open& open) { return elements_[open.element].name_ == name; };
        const auto found = std::find_if(open_.rbegin(), open_.rend(), same);
        if (found == open_.rend()) return;
        const auto left = static_cast<std::size_t>(open_.rend() - found) - 1;
        while (open_.size() > left) CloseLast();
    }
    void CloseLast() {
        elements_[open_.back().element].text_ = text_.substr(open_.back().begin);
        open_.pop_back();
    }
    void TakeAttribute(HtmlElement& element) {
        const std::string name = Lower(Take(" \t\r\n=>/"));
        SkipBlanks();
        std::string value;
        if (!rest_.empty() && rest_[0] == '=') {
            Skip(1);
            SkipBlanks();
            const char quote = rest_.empty() ? '\0' : rest_[0];
            const bool quoted = quote == '"' || quote == '\'';
            if (quoted) Skip(1);
            value = Decode(Take(quoted ? std::string_view(&quote, 1) : " \t\r\n>"));
            if (quoted) Skip(1);
        }
        if (!name.empty()) element.attributes_.emplace_back(name, std::move(value));
    }
    void TakeElement() {
        HtmlElement element;
        Skip(1);
        element.name_ = Lower(Take(" \t\r\n/>"));
        for (SkipBlanks(); !rest_.empty() && rest_[0] != '>'; SkipBlanks()) {
            if (rest_[0] == '/' || rest_[0] == '=')
                Skip(1);
            else
                TakeAttribute(element);
        }
        Skip(1);
        const std::string name = element.name_;
        elements_.push_back(std::move(element));
        if (std::find(alone.begin(), alone.end(), name) != alone.end()) return;
        if (name == "script" || name == "style") { // its content is no text of the page
            const std::string end = "</" + name;
            while (!rest_.empty() && strncasecmp(rest_.data(), end.c_str(), std::min(rest_.size(), end.size())) != 0)
                Skip(1);
        }
        open_.push_back({elements_.size() - 1, text_.size()});
    }

    std::string_view rest_;
    std::vector<HtmlElement> elements_;
    std::vector<Open> open_;
    std::string text_;
};

std::optional<std::string> HtmlElement::Attribute(const char* name) const {
    for (const auto& [found, value] : attributes_)
        if (strcasecmp(found.c_str(), name) == 0) return value;
    return {};
}

HRESULT HtmlDocument::write(const char* html) {
    if (refused) return E_FAIL;
    source_ += html ? html : "";
    return S_OK;
}

std::vector<HtmlElement> HtmlDocument::Elements() const {
    return HtmlReader(source_).Read();
}

void HtmlDocument::Fail(bool refuse) {
    refused = refuse;
}
