#include "host/windows/html.h"

#include "host/small/statereset.h"
#include "host/windows/characters.h"

#include <strings.h>
#include <algorithm>
#include <array>
#include <cctype>
#include <map>

namespace {

constinit bool refused = false;

// Elements that have no content and no end tag.
constexpr std::array<std::string_view, 13> voidElements = {
    "area", "base", "br", "col", "embed", "hr", "img", "input", "link", "meta", "source", "track", "wbr"};

// Elements that start and end a line.
constexpr std::array<std::string_view, 15> blockElements = {
    "blockquote", "div", "h1", "h2", "h3", "h4", "h5", "h6", "hr", "li", "ol", "p", "table", "tr", "ul"};

bool IsBlank(char character) { return std::isspace(static_cast<unsigned char>(character)) != 0; }

} // namespace

// Parses a page in one pass. An element ends at its own end tag or at that of an enclosing element.
class HtmlReader {
public:
    explicit HtmlReader(std::string_view html) : m_rest(html) {}

    std::vector<HtmlElement> Read() {
        while (!m_rest.empty()) {
            if (m_rest[0] != '<' || m_rest.size() < 2 || !IsMarkup(m_rest[1])) TakeText();
            else if (m_rest[1] == '!' || m_rest[1] == '?') SkipPast(m_rest.substr(0, 4) == "<!--" ? "-->" : ">");
            else if (m_rest[1] == '/') TakeEnd();
            else TakeElement();
        }
        while (!m_open.empty()) CloseLast();
        const auto text = std::make_shared<const std::string>(std::move(m_text));
        for (HtmlElement& element : m_elements) element.m_pageText = text;
        return std::move(m_elements);
    }

    std::string ReadPlainText() {
        Read();
        return m_plain.substr(0, m_plain.find_last_not_of(" \n") + 1);
    }

private:
    static bool IsMarkup(char character) {
        return character == '/' || character == '!' || character == '?' ||
               std::isalpha(static_cast<unsigned char>(character));
    }
    void Skip(std::size_t count) { m_rest.remove_prefix(std::min(count, m_rest.size())); }
    void SkipPast(std::string_view end) {
        const auto at = m_rest.find(end);
        Skip(at == std::string_view::npos ? m_rest.size() : at + end.size());
    }
    void SkipBlanks() {
        while (!m_rest.empty() && IsBlank(m_rest[0])) Skip(1);
    }
    std::string_view Take(std::string_view until) {
        const std::string_view taken = m_rest.substr(0, m_rest.find_first_of(until));
        Skip(taken.size());
        return taken;
    }

    void TakeText() {
        const std::string_view text = m_rest.substr(0, m_rest.find('<', 1));
        const std::string decoded = DecodeEntities(text, Markup::Html);
        m_text += decoded;
        if (m_open.empty() || m_elements[m_open.back()].m_name != "title") AddPlain(decoded);
        Skip(text.size());
    }
    void AddPlain(std::string_view text) {
        for (const char character : text) {
            if (!IsBlank(character)) m_plain += character;
            else if (!m_plain.empty() && !IsBlank(m_plain.back())) m_plain += ' ';
        }
    }
    void BreakPlainAt(const std::string& tag) {
        if (tag == "td" || tag == "th") return AddPlain(" ");
        if (tag != "br" && std::ranges::count(blockElements, tag) == 0) return;
        if (m_plain.ends_with(' ')) m_plain.pop_back();
        if (!m_plain.empty() && (tag == "br" || !m_plain.ends_with('\n'))) m_plain += '\n';
    }
    void TakeEnd() {
        Skip(2);
        const std::string name = LowerCase(Take(" \t\r\n>"));
        SkipPast(">");
        BreakPlainAt(name);
        Close(name);
    }
    // Closes the innermost open element with that name, and those within it.
    void Close(const std::string& name) {
        if (m_openByName[name] == 0) return;
        while (m_elements[m_open.back()].m_name != name) CloseLast();
        CloseLast();
    }
    void CloseLast() {
        HtmlElement& last = m_elements[m_open.back()];
        last.m_end = m_text.size();
        --m_openByName[last.m_name];
        m_open.pop_back();
    }
    void TakeAttribute(HtmlElement& element) {
        const std::string name = LowerCase(Take(" \t\r\n=>/"));
        SkipBlanks();
        std::string value;
        if (!m_rest.empty() && m_rest[0] == '=') {
            Skip(1);
            SkipBlanks();
            const char quote = m_rest.empty() ? '\0' : m_rest[0];
            const bool quoted = quote == '"' || quote == '\'';
            if (quoted) Skip(1);
            value = DecodeEntities(Take(quoted ? std::string_view(&quote, 1) : " \t\r\n>"), Markup::Html);
            if (quoted) Skip(1);
        }
        if (!name.empty()) element.m_attributes.emplace_back(name, std::move(value));
    }
    void TakeElement() {
        HtmlElement element;
        Skip(1);
        element.m_name = LowerCase(Take(" \t\r\n/>"));
        for (SkipBlanks(); !m_rest.empty() && m_rest[0] != '>'; SkipBlanks()) {
            if (m_rest[0] == '/' || m_rest[0] == '=') Skip(1);
            else TakeAttribute(element);
        }
        Skip(1);
        const std::string name = element.m_name;
        BreakPlainAt(name);
        if ((name == "td" || name == "th") && !m_plain.empty() && !m_plain.ends_with('\n')) AddPlain("| ");
        if (name == "a") Close(name); // links do not nest
        element.m_begin = element.m_end = m_text.size();
        m_elements.push_back(std::move(element));
        if (std::find(voidElements.begin(), voidElements.end(), name) != voidElements.end()) return;
        if (name == "script" || name == "style") { // their content is not page text
            const std::string end = "</" + name;
            while (!m_rest.empty() && strncasecmp(m_rest.data(), end.c_str(), std::min(m_rest.size(), end.size())) != 0)
                Skip(1);
        }
        m_open.push_back(m_elements.size() - 1);
        ++m_openByName[name];
    }

    std::string_view m_rest;
    std::vector<HtmlElement> m_elements;
    std::vector<std::size_t> m_open;                 // positions in m_elements
    std::map<std::string, std::size_t> m_openByName; // how many of them have each name
    std::string m_text;
    std::string m_plain; // with blanks collapsed and lines broken
};

std::string HtmlToPlainText(std::string_view html) { return HtmlReader(html).ReadPlainText(); }

std::optional<std::string> HtmlElement::Attribute(const char* name) const {
    for (const auto& [found, value] : m_attributes)
        if (strcasecmp(found.c_str(), name) == 0) return value;
    return {};
}

HRESULT HtmlDocument::write(const char* html) {
    if (refused) return E_FAIL;
    m_source += html ? html : "";
    return S_OK;
}

std::vector<HtmlElement> HtmlDocument::Elements() const { return HtmlReader(m_source).Read(); }

void HtmlDocument::Fail(bool refuse) { refused = refuse; }

const StateReset stateReset([] { refused = false; });
