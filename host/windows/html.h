#pragma once
// The document of a web page: its elements with their attributes and texts, as a browser would read them. Nothing is
// drawn, fetched or run.
#include "host/windows/results.h"

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#pragma GCC visibility push(default)

class HtmlElement {
public:
    const std::string& Name() const { return m_name; } // in lower case
    std::optional<std::string> Attribute(const char* name) const;
    std::string InnerText() const { return m_pageText->substr(m_begin, m_end - m_begin); } // includes the descendants

private:
    friend class HtmlReader;
    std::string m_name;
    std::vector<std::pair<std::string, std::string>> m_attributes;
    std::shared_ptr<const std::string> m_pageText; // of all elements: copies of their parts could be quadratic in size
    std::size_t m_begin = 0, m_end = 0;            // of the element's part
};

class HtmlDocument {
public:
    HRESULT write(const char* html);           // appends to the document
    std::vector<HtmlElement> Elements() const; // in document order
    const std::string& Source() const { return m_source; }

    static void Fail(bool refuse); // for tests: every write fails

private:
    std::string m_source;
};

// The text of a page or fragment as a browser would break it into lines, without its markup.
std::string HtmlToPlainText(std::string_view html);

#pragma GCC visibility pop
