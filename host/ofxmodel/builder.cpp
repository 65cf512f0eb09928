/*
 * Turns a tree of objects into OFX text at the end of an OEBuffer. Build writes the header lines
 * and hands the file to WriteObject, whose Writer walks the tree recursively. An aggregate gets a
 * start tag line, its content and an end tag line, while a value is one line with a start tag
 * only. Each line is written through a raw pointer into space reserved for its worst case, and
 * counts as content only once FinishLine has run.
 */
#include "host/ofxmodel/builder.h"

#include "host/ofxmodel/dictionary.h"
#include "host/ofxmodel/file.h"
#include "host/ofxmodel/testhooks.h"

#include <algorithm>
#include <cstring>
#include <new>
#include <utility>

namespace {

// An upload has millions of short lines. Tags and line ends are therefore copied with their padding, which needs no
// call of memcpy; the next text overwrites the padding.
struct LineEnd {
    char text[2];
    // How many bytes of `text` count; FinishLine copies both regardless.
    std::uint8_t length;
};
// Indexed by OEBuildStringCrLfOpt: none, CR LF, LF.
constexpr LineEnd lineEnds[] = {{{}, 0}, {{'\r', '\n'}, 2}, {{'\n'}, 1}};
constexpr std::uint32_t spaceForTagLine = sizeof(ofx::Element::endTag) + sizeof(LineEnd::text);

class Writer {
public:
    // An unknown line end option selects entry 0, so the index stays inside the table.
    Writer(OEBuffer& out, OEBuildStringCrLfOpt lineEnd, bool masked)
        : m_out(out),
          m_lineEnd(lineEnds[lineEnd == OELineEndCrLf || lineEnd == OELineEndLf ? lineEnd : 0]),
          m_masked(masked) {}

    // An unknown type returns before anything is written. When only the content fails, the end tag
    // still follows, so the tags stay balanced.
    bool Write(const OEDataObj& object) {
        const ofx::Element* const element = ofx::FindElement(object.GetType());
        if (!element) return false;
        FinishLine(StartTag(m_out.Reserve(spaceForTagLine), *element));
        const bool good = WriteContent(object);
        FinishLine(EndTag(m_out.Reserve(spaceForTagLine), *element));
        return good;
    }

    bool WriteContent(const OEDataObj& object) {
        const OEContent& content = object.GetContent();
        const ofx::Aggregate* const aggregate = ofx::FindAggregate(object.GetType());
        if (!aggregate || aggregate->leading.empty()) return WriteElements(content, [](OETagID) { return true; });
        const auto leading = aggregate->leading;
        bool good = true;
        // One pass for each leading tag, then one for the rest: with leading A, B, the values C,
        // B, A come out as A, B, C. The call stands before `&& good` so that a failure does not
        // keep later elements from being written.
        for (const OETagID next : leading)
            good = WriteElements(content, [next](OETagID tag) { return tag == next; }) && good;
        const auto isOther = [leading](OETagID tag) { return std::ranges::find(leading, tag) == leading.end(); };
        return WriteElements(content, isOther) && good;
    }

private:
    template <class Filter>
    bool WriteElements(const OEContent& content, Filter wanted) {
        bool good = true;
        for (const OEValue value : content.values) {
            if (!wanted(value.tag)) continue;
            const ofx::Element* const element = ofx::FindElement(value.tag);
            // An element with words holds a number, which goes out as its word.
            if (element) WriteValue(*element, element->words.empty() ? value.text : element->WordFor(value.text));
            else good = false;
        }
        for (const OEContent::Child& child : content.children)
            if (wanted(child.object->GetType())) good = Write(*child.object) && good;
        return good;
    }

    // A text grows to at most five times its length ("&amp;").
    void WriteValue(const ofx::Element& element, std::string_view text) {
        // Keeps the sum below within 32 bits: 536870911 * 5 + 34 is 2684354589.
        if (text.size() > UINT32_MAX / 8) throw std::bad_alloc();
        char* at = StartTag(m_out.Reserve(static_cast<std::uint32_t>(text.size()) * 5 + spaceForTagLine), element);
        if (m_masked && element.secret) {
            std::memset(at, 'x', text.size());
            at += text.size();
        } else if (element.kind == ofx::Kind::Text || element.kind == ofx::Kind::Texts) {
            at = Escape(at, text);
        } else {
            at = Copy(at, text);
        }
        FinishLine(at);
    }

    static char* Copy(char* at, std::string_view text) {
        std::memcpy(at, text.data(), text.size());
        return at + text.size();
    }

    // Takes the name and its ">" from the end tag, skipping "</". With a name of 4 letters the
    // result is 6 bytes past the start, and 7 for EndTag; the padding copied beyond that is
    // overwritten.
    static char* StartTag(char* at, const ofx::Element& element) {
        constexpr std::size_t beforeName = 2; // "</"
        *at++ = '<';
        std::memcpy(at, element.endTag + beforeName, sizeof element.endTag - beforeName);
        return at + element.length + 1;
    }

    static char* EndTag(char* at, const ofx::Element& element) {
        std::memcpy(at, element.endTag, sizeof element.endTag);
        return at + element.length + 3;
    }

    static char* Escape(char* at, std::string_view text) {
        for (const char character : text) {
            if (character == '&') at = Copy(at, "&amp;");
            else if (character == '<') at = Copy(at, "&lt;");
            else if (character == '>') at = Copy(at, "&gt;");
            else *at++ = character;
        }
        return at;
    }

    // Adds everything written since the last call to the content. If the content has 100 bytes and
    // `at` is at 106, LF gives 106 + 1 - 100 = 7. It must run before the next Reserve, which would
    // otherwise return the same place again.
    void FinishLine(char* at) {
        std::memcpy(at, m_lineEnd.text, sizeof m_lineEnd.text);
        m_out.Grow(static_cast<std::uint32_t>(at + m_lineEnd.length - m_out.GetData()) - m_out.GetLength());
    }

    OEBuffer& m_out;
    LineEnd m_lineEnd;
    bool m_masked;
};

} // namespace

bool WriteObject(const OEDataObj& object, OEBuffer& out, OEBuildStringCrLfOpt lineEnd, bool masked) {
    Writer writer(out, lineEnd, masked);
    // A file and an object of unknown type have no tag of their own.
    return object.GetType() == OE_ID_UNKNOWN ? writer.WriteContent(object) : writer.Write(object);
}

OEBuilder::OEBuilder(OEBuildStringCrLfOpt lineEnd, std::int32_t) : m_lineEnd(lineEnd) {}
OEBuilder::~OEBuilder() = default;

OEBuildStatus OEBuilder::Build(OEFile* file, OEBuffer* out) {
    // The exchange clears the forced status, so it affects a single build.
    if (const auto forced = std::exchange(OETestHooks::Get().build, std::nullopt)) return *forced;
    if (!file || !out) return OEBuildUnknownTag;
    try {
        std::string header;
        // Header lines end in CR LF whatever m_lineEnd says; that option applies to the objects.
        for (const auto& [name, value] : file->GetHeaders()) header += name + ":" + value + "\r\n";
        header += "\r\n";
        out->Append(header.data(), static_cast<std::uint32_t>(header.size()));
        // On failure the text written so far stays in `out`.
        return WriteObject(*file, *out, m_lineEnd, false) ? OEBuildGood : OEBuildUnknownTag;
    } catch (const std::bad_alloc&) {
        return OEBuildNoMemory;
    }
}
