/*
 * Wraps a pugixml tree for reading. loadXML parses a text and keeps the tree only if it has a
 * single root and limited depth; the queries then walk that tree. An XmlNode is a bare pointer
 * into it, turned back into a pugixml handle for each call. Later recursive walks rely on the
 * depth check made while loading.
 */
#include "host/windows/xml.h"

#include "host/small/statereset.h"

#include <algorithm>
#include <pugixml.hpp>
#include <span>
#include <string_view>

namespace {

constinit bool refused = false;

// Joins text in document order: "<a>x<b>y</b>z</a>" gives "xyz". It recurses once per level, which
// maxDepth bounds for a loaded document.
void AddText(const pugi::xml_node& node, std::string& text) {
    for (const pugi::xml_node& child : node.children()) {
        if (child.type() == pugi::node_pcdata || child.type() == pugi::node_cdata) text += child.value();
        AddText(child, text);
    }
}

// pugixml accepts a second root element and text outside the root, but neither is well-formed XML.
bool HasOneRoot(const pugi::xml_document& document) {
    const auto nodes = document.children();
    const auto elements = std::count_if(
        nodes.begin(), nodes.end(), [](const pugi::xml_node& node) { return node.type() == pugi::node_element; });
    const bool text = std::any_of(nodes.begin(), nodes.end(), [](const pugi::xml_node& node) {
        return node.type() == pugi::node_pcdata || node.type() == pugi::node_cdata;
    });
    return elements == 1 && !text;
}

// External input that nests deeper than any of our documents is refused.
constexpr std::int32_t maxDepth = 256;

// Walks the tree with a loop instead of recursion, because the depth is not yet known to be
// limited. Text counts as a level too: "<a><b>x</b></a>" has depth 3.
bool IsTooDeep(const pugi::xml_node& root) {
    std::int32_t depth = 1;
    for (pugi::xml_node node = root; node;) {
        if (node.first_child()) {
            if (++depth > maxDepth) return true;
            node = node.first_child();
            continue;
        }
        // Climbs to the nearest ancestor that has a next sibling, but not above the root, whose
        // own siblings are not part of the walk.
        while (node != root && !node.next_sibling()) {
            node = node.parent();
            --depth;
        }
        node = node == root ? pugi::xml_node() : node.next_sibling();
    }
    return false;
}

// Returns the first element reached by following these child names from the node.
pugi::xml_node Follow(const pugi::xml_node& node, std::span<const std::string> steps) {
    if (steps.empty()) return node;
    // If one child leads nowhere, the next of the same name is tried: in "<r><a/><a><b/></a></r>"
    // the path "r/a/b" is found through the second "a".
    for (const pugi::xml_node& child : node.children(steps[0].c_str()))
        if (const auto found = Follow(child, steps.subspan(1))) return found;
    return {};
}

std::vector<std::string> Steps(std::string_view path) {
    std::vector<std::string> steps;
    while (!path.empty()) {
        steps.emplace_back(path.substr(0, path.find('/')));
        // The last name has no slash after it, so the length is capped to what is left. "a/b" and
        // "a/b/" give the same two steps.
        path.remove_prefix(std::min(steps.back().size() + 1, path.size()));
    }
    return steps;
}

} // namespace

// A null pugixml handle answers with empty values, so an empty XmlNode can be queried without a
// check.
std::string XmlNode::name() const { return pugi::xml_node(m_node).name(); }

std::string XmlNode::baseName() const {
    const std::string whole = name();
    // Without a colon, find returns npos, and adding 1 wraps to 0, which keeps the whole name.
    return whole.substr(whole.find(':') + 1);
}

std::string XmlNode::text() const {
    std::string text;
    AddText(pugi::xml_node(m_node), text);
    return text;
}

std::vector<XmlAttribute> XmlNode::attributes() const {
    std::vector<XmlAttribute> all;
    for (const pugi::xml_attribute& attribute : pugi::xml_node(m_node).attributes())
        all.push_back({attribute.name(), attribute.value()});
    return all;
}

std::string XmlNode::attribute(const char* name) const { return pugi::xml_node(m_node).attribute(name).value(); }

std::vector<XmlNode> XmlNode::children() const {
    std::vector<XmlNode> all;
    for (const pugi::xml_node& child : pugi::xml_node(m_node).children())
        if (child.type() == pugi::node_element) all.emplace_back(child.internal_object());
    return all;
}

struct XmlDocument::Impl {
    pugi::xml_document document;
};

XmlDocument::XmlDocument() : m_impl(std::make_unique<Impl>()) {}
// Defined here because unique_ptr needs the complete Impl to delete it.
XmlDocument::~XmlDocument() = default;

HRESULT XmlDocument::loadXML(const char* text) {
    // parse_fragment keeps text outside the root in the tree. pugixml would otherwise drop it, and
    // HasOneRoot could not see it.
    const auto result = m_impl->document.load_string(text ? text : "", pugi::parse_default | pugi::parse_fragment);
    if (result && HasOneRoot(m_impl->document) && !IsTooDeep(m_impl->document.document_element())) return S_OK;
    m_impl->document.reset();
    // S_FALSE passes SUCCEEDED, so a caller has to compare with S_OK to notice a refused text.
    return S_FALSE;
}

XmlNode XmlDocument::documentElement() const { return XmlNode(m_impl->document.document_element().internal_object()); }

XmlNode XmlDocument::selectSingleNode(const char* path) const {
    std::string_view text(path ? path : "");
    const bool anywhere = text.substr(0, 2) == "//";
    // Removes 2, 1 or 0 characters; the comparison with "/" counts as 1 or 0.
    text.remove_prefix(anywhere ? 2 : text.substr(0, 1) == "/");
    const auto steps = Steps(text);
    // An empty path, "/" and "//" all end here, so steps[0] below exists.
    if (steps.empty()) return {};
    if (!anywhere) return XmlNode(Follow(m_impl->document, steps).internal_object());
    pugi::xml_node found;
    // The search goes on past an element that has the first name but not the rest of the path, and
    // stops at the first full match.
    m_impl->document.find_node([&](const pugi::xml_node& node) {
        if (steps[0] == node.name()) found = Follow(node, std::span(steps).subspan(1));
        return static_cast<bool>(found);
    });
    return XmlNode(found.internal_object());
}

std::unique_ptr<XmlDocument> Util::MSXML_XML::CreateDOMDocumentPtr() {
    return refused ? nullptr : std::make_unique<XmlDocument>();
}

void RefuseXmlDocuments(bool refuse) { refused = refuse; }

const StateReset stateReset([] { refused = false; });
