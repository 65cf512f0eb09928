/*
 * Builds the object tree of a file in one forward scan over the tags. Run sets up a Reader, which
 * pushes an aggregate on a stack at its start tag, collects the values that follow, and moves them
 * into the object when the end tag closes it. Elements that are unknown or in the wrong place are
 * skipped and noted; an unreadable value or a stray end tag stops the scan. Whatever is still open
 * is then closed as well, so the file keeps all that was read up to that point. Children are
 * attached unsorted and put in key order on closing, as the lookups of the objects require.
 */
#include "host/ofxmodel/parser.h"

#include "host/ofxmodel/dictionary.h"
#include "host/ofxmodel/testhooks.h"

#include <algorithm>
#include <atomic>
#include <charconv>
#include <cstring>
#include <new>
#include <unordered_set>
#include <utility>

namespace {

// Shared by all parsers. Notes are collected if this switch and the parser's own are both on.
std::atomic<bool> loggerOn = true;

std::string_view Trimmed(std::string_view text) {
    const auto blank = [](char at) { return at == ' ' || at == '\n' || at == '\r' || at == '\t'; };
    while (!text.empty() && blank(text.front())) text.remove_prefix(1);
    while (!text.empty() && blank(text.back())) text.remove_suffix(1);
    return text;
}

void AppendUnescaped(std::string& out, std::string_view text) {
    static constexpr std::pair<std::string_view, char> escapes[] = {{"&amp;", '&'}, {"&lt;", '<'}, {"&gt;", '>'}};
    // Replaced text is not scanned again, so "&amp;lt;" becomes "&lt;" and not "<". An ampersand
    // that starts none of the known escapes is kept as it is.
    for (;;) {
        const std::size_t plain = std::min(text.find('&'), text.size());
        out += text.substr(0, plain);
        text.remove_prefix(plain);
        if (text.empty()) return;
        const auto starts = [&](const auto& escape) { return text.starts_with(escape.first); };
        const auto found = std::ranges::find_if(escapes, starts);
        const bool known = found != std::end(escapes);
        out += known ? found->second : '&';
        text.remove_prefix(known ? found->first.size() : 1);
    }
}

// The whole text must be a number in the range of the type. For a 16-bit unsigned type "65535"
// passes, while "65536", "-1", "+1", "12a" and an empty text fail.
template <class Number>
bool IsNumber(std::string_view text) {
    Number number;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    return error == std::errc() && end == text.data() + text.size() && !text.empty();
}

bool CanRead(ofx::Kind kind, std::string_view text) {
    switch (kind) {
    case ofx::Kind::Amount:
    case ofx::Kind::Quantity: return OEPayrollAmount::Read(text).has_value();
    case ofx::Kind::Date: return OEDateTimeBase::Read(text).has_value();
    case ofx::Kind::Flag: return text == "Y" || text == "N";
    case ofx::Kind::Enum: return IsNumber<std::uint16_t>(text);
    case ofx::Kind::Count: return IsNumber<std::int32_t>(text);
    default: return true;
    }
}

// A secret value keeps its length but none of its characters: "1234" is noted as "xxxx".
OEString Masked(const ofx::Element& element, std::string_view value) {
    return OEString(element.secret ? std::string(value.size(), 'x') : std::string(value));
}

// Open aggregates are kept on a stack. Their values are collected in m_values and m_texts, where each aggregate owns
// the part from its own start index on; an object gets its values at once when its aggregate ends.
class Reader {
public:
    Reader(std::string_view text, OEFile& file, bool request, std::vector<OEParseException>* notes)
        : m_text(text), m_file(file), m_request(request), m_notes(notes) {}

    OEParseStatus Read() {
        const OEParseStatus status = ReadAll();
        // Must be taken before the stack is emptied. An open object is the last child attached to
        // its parent, so the removal of duplicates in SortChildren keeps it and the pointer stays
        // valid. After a complete text the stack is empty and the pointer null.
        if (!m_open.empty()) m_failing = m_open.back().object;
        while (!m_open.empty()) Close();
        return status;
    }

    OEDataObj* Failing() const { return m_failing; }

private:
    // Holds an offset and not a view, because m_texts may move in memory while it grows.
    struct Value {
        std::uint16_t tag;
        std::size_t offset; // in m_texts
        std::size_t length;
    };
    struct Open {
        OEDataObj* object;
        const ofx::Aggregate* aggregate;
        std::string_view name;
        std::size_t firstValue;
        std::size_t firstText;
        bool sorted;
    };

    OEParseStatus ReadAll() {
        for (;;) {
            const std::size_t start = m_text.find('<', m_at);
            const std::size_t end = start == m_text.npos ? m_text.npos : m_text.find('>', start);
            // A "<" without a later ">" counts as the end of the text, like having no further tag.
            if (end == m_text.npos) return AtEnd();
            const std::string_view name = m_text.substr(start + 1, end - start - 1);
            m_at = end + 1;
            // Outside a block all tags but the block's start are passed over, which also skips
            // header lines. A further block may follow a closed one.
            if (m_open.empty()) {
                if (name == "OFX") StartBlock();
                continue;
            }
            if (name.starts_with('/')) {
                // ReadValue and LeaveOut consume the end tags of values, so an end tag met here
                // has to belong to the innermost open aggregate.
                if (name.substr(1) != m_open.back().name) return NoteStrayEnd(name, start);
                Close();
                continue;
            }
            const ofx::Element* const element = ofx::FindElement(name);
            // An element that is known but not allowed in this place is left out in the same way
            // as an unknown one.
            if (!element || !Belongs(*element)) LeaveOut(element, name, start);
            else if (element->kind == ofx::Kind::Aggregate) Start(*element);
            else if (!ReadValue(*element, start)) return OEParseBadValue;
        }
    }

    OEParseStatus AtEnd() const {
        // The order is a ranking: a text that breaks off is reported as cut off even if elements
        // were skipped before.
        if (!m_open.empty()) return OEParseCutOff;
        if (!m_anyBlock) return OEParseNoOfx;
        return m_leftOut ? OEParseUnknownSkipped : OEParseGood;
    }

    void StartBlock() {
        m_anyBlock = true;
        OEDataObj* block = nullptr;
        if (m_request) block = new OERequest;
        else block = new OEResponse;
        // The block goes to the file before it is filled, so the file owns it however the parse
        // ends.
        Attach(m_file, ofx::OfxBlock | OEContent::List, block);
        Push(block, *ofx::FindAggregate(ofx::OfxBlock), "OFX");
    }

    void Start(const ofx::Element& element) {
        // Refers to an entry of m_open, which may be reallocated by Push. It must not be used
        // after that call.
        const Open& parent = m_open.back();
        const ofx::Aggregate& aggregate = *ofx::FindAggregate(element.tag);
        OEDataObj* const object = aggregate.make();
        // The parent's aggregate decides whether the element is a list entry, which may occur many
        // times, or a single child, of which the last one wins.
        Attach(*parent.object, element.tag | (parent.aggregate->Lists(element) ? OEContent::List : 0), object);
        Push(object, aggregate, element.Name());
    }

    static void Attach(OEDataObj& parent, std::uint32_t key, OEDataObj* child) {
        // Keeps the child from leaking if push_back runs out of memory; once the parent holds it,
        // the guard lets go.
        std::unique_ptr<OEDataObj> held(child);
        parent.GetContent().children.push_back({key, child});
        static_cast<void>(held.release());
    }

    void Push(OEDataObj* object, const ofx::Aggregate& aggregate, std::string_view name) {
        m_open.push_back({object, &aggregate, name, m_values.size(), m_texts.size(), true});
    }

    // The innermost aggregate owns the tail of both collections, since aggregates inside it have
    // already cut off theirs. If it started at value 2 and read three more, values 2 to 4 go to
    // the object and the collection shrinks back to 2, where the parent goes on.
    void Close() {
        const Open& last = m_open.back();
        OEContent& content = last.object->GetContent();
        if (!last.sorted) SortValues(last.firstValue);
        // Comes after SortValues, which may drop values. The text size is an upper bound then,
        // because the texts of dropped values are still counted.
        content.values.Reserve(m_values.size() - last.firstValue, m_texts.size() - last.firstText);
        for (const Value& value : std::span(m_values).subspan(last.firstValue))
            content.values.Add({value.tag, false, std::string_view(m_texts).substr(value.offset, value.length)});
        m_values.resize(last.firstValue);
        m_texts.resize(last.firstText);
        SortChildren(content.children);
        m_open.pop_back();
    }

    // If a value occurs twice, the last one wins.
    void SortValues(std::size_t first) {
        const auto from = m_values.begin() + static_cast<std::ptrdiff_t>(first);
        // Must be stable: equal tags stay in the order of the text, so the last of a run is the
        // last one read. Tags 7, 3, 7 become 3, 7, 7, and the first 7 is dropped.
        std::stable_sort(from, m_values.end(), [](const auto& a, const auto& b) { return a.tag < b.tag; });
        auto kept = from;
        for (auto value = from; value != m_values.end(); ++value) {
            const bool last = value + 1 == m_values.end() || value[1].tag != value->tag;
            // Elements of kind Texts may repeat and keep all their values.
            if (last || ofx::FindElement(value->tag)->kind == ofx::Kind::Texts) *kept++ = *value;
        }
        m_values.erase(kept, m_values.end());
    }

    static void SortChildren(OEContent::Children& children) {
        const auto before = [](const auto& a, const auto& b) { return a.key < b.key; };
        // Children often arrive in order, and then the check saves the sort.
        if (!std::ranges::is_sorted(children, before)) std::ranges::stable_sort(children, before);
        auto kept = children.begin();
        for (auto child = children.begin(); child != children.end(); ++child) {
            const bool last = child + 1 == children.end() || child[1].key != child->key;
            // List entries all stay. Of several single children with one key the last is kept and
            // the others are deleted here, as the vector owns them. `kept` cannot overtake
            // `child`, so no unread entry is overwritten.
            if (last || child->key >= OEContent::List) *kept++ = *child;
            else delete child->object;
        }
        children.erase(kept, children.end());
    }

    // Requests and responses have message sets of their own.
    bool Belongs(const ofx::Element& element) const {
        const ofx::Aggregate& parent = *m_open.back().aggregate;
        if (!parent.Holds(element)) return false;
        // The direction matters just at the top level of a block; deeper down it is enough that
        // the parent holds the element.
        if (parent.tag != ofx::OfxBlock) return true;
        static const ofx::Aggregate& requestSet = *ofx::FindAggregate(OE_ID_HALVPS_PAYROLLMSGSRQV1);
        // Comparing the class with that of the request set yields true for request sets. In a
        // response file the result has to be false for the element to belong.
        return ofx::SameClass(*ofx::FindAggregate(element.tag), requestSet) == m_request;
    }

    bool ReadValue(const ofx::Element& element, std::size_t start) {
        if (element.kind == ofx::Kind::Raw) {
            ReadRaw(element);
            return true;
        }
        // A value has no need of an end tag: it runs to the next "<" or to the end of the text,
        // and a matching end tag is consumed if present.
        const std::size_t stop = std::min(m_text.find('<', m_at), m_text.size());
        const std::string_view value = element.NumberFor(Trimmed(m_text.substr(m_at, stop - m_at)));
        m_at = stop;
        SkipEndTag(element.Name());
        // Checked on the text before escapes are replaced. A failure ends the whole parse, and the
        // note shows the value masked if the element is secret.
        if (!CanRead(element.kind, value)) {
            Note({"value cannot be read",
                  m_open.back().aggregate->tag,
                  {},
                  OEString(element.Name()),
                  Masked(element, value),
                  static_cast<std::uint32_t>(start)});
            return false;
        }
        const std::size_t offset = m_texts.size();
        // Depends on the order of the kinds: those up to Texts are free text and may hold escapes.
        // The search for an ampersand lets other values be appended in one step.
        if (element.kind <= ofx::Kind::Texts && std::memchr(value.data(), '&', value.size()))
            AppendUnescaped(m_texts, value);
        else m_texts += value;
        Keep(element, offset);
        return true;
    }

    // A raw value may contain tags, so it runs to its own end tag; without one it is read like any other value.
    void ReadRaw(const ofx::Element& element) {
        const std::size_t own = NextEnd(element.Name());
        const std::size_t offset = m_texts.size();
        // The own end tag counts only if it comes before that of the enclosing aggregate; a later
        // one belongs to another element. If neither is found, both positions are equal and the
        // value is read up to the next tag.
        if (own < NextEnd(m_open.back().name)) {
            // The stored text includes the end tag, which is three characters longer than the
            // name: with a name of 4 letters and the tag at 100, the value ends at 107.
            const std::size_t end = own + element.length + 3;
            m_texts += m_text.substr(m_at, end - m_at);
            m_at = end;
        } else {
            const std::size_t stop = std::min(m_text.find('<', m_at), m_text.size());
            m_texts += Trimmed(m_text.substr(m_at, stop - m_at));
            m_at = stop;
        }
        Keep(element, offset);
    }

    void Keep(const ofx::Element& element, std::size_t offset) {
        Open& parent = m_open.back();
        // Without this check the value would be compared with one of an enclosing aggregate. Tags
        // 3, 5, 5 need a sort pass unless the element is of kind Texts; so do 3, 7, 5. Once
        // cleared, the flag stays cleared.
        if (m_values.size() > parent.firstValue) {
            const std::uint16_t before = m_values.back().tag;
            const bool again = element.tag == before && element.kind != ofx::Kind::Texts;
            if (element.tag < before || again) parent.sorted = false;
        }
        m_values.push_back({element.tag, offset, m_texts.size() - offset});
    }

    bool SkipEndTag(std::string_view name) {
        // "</" and ">" make the three extra characters. The tag has to follow at once and match
        // exactly; otherwise the position stays and false is returned.
        const std::string_view rest = m_text.substr(m_at, name.size() + 3);
        if (!rest.starts_with("</") || !rest.ends_with('>') || rest.substr(2, name.size()) != name) return false;
        m_at += rest.size();
        return true;
    }

    // An unknown element may be a value without an end tag or an aggregate. It counts as an aggregate if another tag
    // follows directly and its end tag comes before that of the enclosing aggregate.
    void LeaveOut(const ofx::Element* element, std::string_view name, std::size_t start) {
        m_leftOut = true;
        const std::size_t stop = std::min(m_text.find('<', m_at), m_text.size());
        const std::string_view value = Trimmed(m_text.substr(m_at, stop - m_at));
        // The value is noted just for a known element, since for an unknown one there is no
        // telling whether it is secret.
        Note({"unknown element left out",
              m_open.back().aggregate->tag,
              OEString(name),
              {},
              element ? Masked(*element, value) : OEString(),
              static_cast<std::uint32_t>(start)});
        m_at = stop;
        // The order counts: the end tag is consumed first, even behind a value. A name already
        // found to have no end tag of its own is not searched for again.
        if (SkipEndTag(name) || !value.empty() || m_bare.contains(name)) return;
        if (!SkipAggregate(name)) m_bare.insert(name);
    }

    // Skips to the matching end tag, counting nested aggregates of the same name. After the first
    // start tag, "<A></A></A>" takes the depth from 1 to 2, back to 1 and to 0. If no end tag
    // comes before that of the enclosing aggregate, the position is restored.
    bool SkipAggregate(std::string_view name) {
        const std::string startTag = "<" + std::string(name) + ">";
        const std::size_t before = m_at;
        for (std::size_t depth = 1; depth > 0;) {
            const std::size_t end = NextEnd(name);
            if (end >= NextEnd(m_open.back().name)) {
                m_at = before;
                return false;
            }
            const std::size_t inner = m_text.substr(0, end).find(startTag, m_at);
            if (inner != m_text.npos) {
                ++depth;
                m_at = inner + startTag.size();
            } else {
                --depth;
                // An end tag is one character longer than the start tag, for the slash.
                m_at = end + startTag.size() + 1;
            }
        }
        return true;
    }

    // Returns the position of the next end tag with this name. Results are cached and the number of names is limited,
    // so that no input makes the search slow.
    std::size_t NextEnd(std::string_view name) {
        constexpr std::size_t maxNames = 64;
        auto known = std::ranges::find(m_ends, name, &std::pair<std::string_view, std::size_t>::first);
        // A stored position holds until the scan has passed it. A failed search is stored as npos,
        // which is beyond any position, so it is not repeated.
        if (known != m_ends.end() && known->second >= m_at) return known->second;
        if (known == m_ends.end()) {
            // Once 64 names are stored, a new one is treated as having no end tag.
            if (m_ends.size() == maxNames) return m_text.npos;
            known = m_ends.insert(known, {name, 0});
        }
        return known->second = m_text.find("</" + std::string(name) + ">", m_at);
    }

    OEParseStatus NoteStrayEnd(std::string_view name, std::size_t start) {
        Note({"end tag without its start tag",
              m_open.back().aggregate->tag,
              OEString(name),
              {},
              {},
              static_cast<std::uint32_t>(start)});
        return OEParseStrayEnd;
    }

    void Note(OEParseException note) {
        if (m_notes && m_notes->size() < OESimpleParser::NoteLimit) m_notes->push_back(std::move(note));
    }

    // The names in m_ends and m_bare may be views into this text, so it must outlive the reader.
    std::string_view m_text;
    std::size_t m_at = 0;
    OEFile& m_file;
    bool m_request;
    std::vector<OEParseException>* m_notes;
    std::vector<Open> m_open;
    std::vector<Value> m_values;
    std::string m_texts;
    std::vector<std::pair<std::string_view, std::size_t>> m_ends;
    std::unordered_set<std::string_view> m_bare; // unknown values without end tag
    OEDataObj* m_failing = nullptr;
    bool m_anyBlock = false;
    bool m_leftOut = false;
};

} // namespace

bool OEParseLogger::IsOn() { return loggerOn; }

void OEParseLogger::SetOn(bool on) { loggerOn = on; }

OEParseStatus OESimpleParser::Parse(OEBuffer* text, OEFileRs* file) {
    return text && file ? Run(text, *file, false) : OEParseNoOfx;
}

OEParseStatus OESimpleParser::Parse(OEBuffer* text, OEFileRq* file) {
    return text && file ? Run(text, *file, true) : OEParseNoOfx;
}

OEParseStatus OESimpleParser::Run(const OEBuffer* text, OEFile& file, bool request) {
    // Notes and the failing object describe the latest run; those of an earlier one are dropped
    // even if this run fails at once.
    m_notes.clear();
    m_failing = nullptr;
    // Taken before the size check, so that a forced status cannot carry over to a later parse. The
    // text is still read and the file filled; the forced status just replaces the result, and
    // running out of memory takes precedence over it.
    const std::optional<OEParseStatus> forced = std::exchange(OETestHooks::Get().parse, std::nullopt);
    if (text->GetLength() > SizeLimit) return OEParseNoMemory;
    try {
        Reader reader(text->View(), file, request, m_logging && OEParseLogger::IsOn() ? &m_notes : nullptr);
        const OEParseStatus status = reader.Read();
        m_failing = reader.Failing();
        return forced.value_or(status);
    } catch (const std::bad_alloc&) {
        return OEParseNoMemory;
    }
}
