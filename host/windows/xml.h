#pragma once
// A read-only XML document. DTDs and external entities are never loaded, and namespaces are not resolved: names compare
// as written, prefix included.
#include "host/windows/results.h"

#include <memory>
#include <string>
#include <vector>

namespace pugi {
struct xml_node_struct;
}

#pragma GCC visibility push(default)

struct XmlAttribute {
    std::string name;
    std::string value;
};

// An element; empty if nothing matched. It is valid until its document is destroyed or loads another text.
class XmlNode {
public:
    XmlNode() = default;
    explicit XmlNode(pugi::xml_node_struct* node) : m_node(node) {}
    explicit operator bool() const { return m_node != nullptr; }

    std::string name() const;
    std::string baseName() const; // without prefix
    std::string text() const;     // includes the descendants
    std::vector<XmlAttribute> attributes() const;
    std::string attribute(const char* name) const; // "" when absent
    std::vector<XmlNode> children() const;         // the direct child elements

private:
    pugi::xml_node_struct* m_node = nullptr;
};

class XmlDocument {
public:
    XmlDocument();
    ~XmlDocument();
    XmlDocument(const XmlDocument&) = delete;
    XmlDocument& operator=(const XmlDocument&) = delete;

    HRESULT loadXML(const char* text); // S_FALSE when not well-formed; the document is empty then
    XmlNode documentElement() const;
    // "//" and a name, anywhere in the document, then the names of children: "//S:Envelope/S:Body".
    XmlNode selectSingleNode(const char* path) const;

private:
    struct Impl;
    std::unique_ptr<Impl> m_impl;
};

namespace Util::MSXML_XML {
std::unique_ptr<XmlDocument> CreateDOMDocumentPtr(); // null = creation failed
}
void RefuseXmlDocuments(bool refuse); // for tests

#pragma GCC visibility pop
