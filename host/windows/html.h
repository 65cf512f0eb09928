#pragma once
// The document of a web page: its elements with their attributes and texts, as a browser would read them. Nothing is
// drawn, fetched or run.
#include "host/windows/results.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#pragma GCC visibility push(default)

class HtmlElement {
public:
    const std::string& Name() const { return name_; } // in lower case
    std::optional<std::string> Attribute(const char* name) const;
    const std::string& InnerText() const { return text_; } // of the element and all in it

private:
    friend class HtmlReader;
    std::string name_;
    std::vector<std::pair<std::string, std::string>> attributes_;
    std::string text_;
};

class HtmlDocument {
public:
    HRESULT write(const char* html); // what is written adds to what is there
    std::vector<HtmlElement> Elements() const; // in document order
    const std::string& Source() const { return source_; }

    static void Fail(bool refuse); // for tests: every write fails

private:
    std::string source_;
};

#pragma GCC visibility pop
