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

std::atomic<bool> loggerOn = true;

std::string_view Trimmed(std::string_view text) {
    const auto blank = [](char at) { return at == ' ' || at == '\n' || at == '\r' || at == '\t'; };
    while (!text.empty() && blank(text.front())) text.remove_prefix(1);
    while (!text.empty() && blank(text.back())) text.remove_suffix(1);
    return text;
}

void AppendUnescaped(std::string& out, std::string_view text) {
    static constexpr std::pair<std::string_view, char> escapes[] = {{"&amp;", '&'}, {"&lt;", '<'}, {"&gt;", '>'}};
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

OEString Shown(const ofx::Element& element, std::string_view value) {
    return OEString(element.secret ? std::string(value.size(), 'x') : std::string(value));
}

// Aggregates that are open stand on a stack. The values of all of them wait in two lists of which each open
// aggregate has the part from its own start on; an object gets its values once, when its aggregate ends.
class Reader {
public:
    Reader(std::string_view text, OEFile& file, bool request, std::vector<OEParseException>* notes)
        : text_(text), file_(file), request_(request), notes_(notes) {}

    OEParseStatus Read() {
        const OEParseStatus status = ReadAll();
        if (!open_.empty()) failing_ = open_.back().object;
        while (!open_.empty()) Close();
        return status;
    }

    OEDataObj* Failing() const { return failing_; }

private:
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
            const std::size_t start = text_.find('<', at_);
            const std::size_t end = start == text_.npos ? text_.npos : text_.find('>', start);
            if (end == text_.npos) return AtEnd();
            const std::string_view name = text_.substr(start + 1, end - start - 1);
            at_ = end + 1;
            if (open_.empty()) {
                if (name == "OFX") StartBlock();
                continue;
            }
            if (name.starts_with('/')) {
                if (name.substr(1) != open_.back().name) return NoteStrayEnd(name, start);
                Close();
                continue;
            }
            const ofx::Element* const element = ofx::FindElement(name);
            if (!element || !Belongs(*element)) LeaveOut(element, name, start);
            else if (element->kind == ofx::Kind::Aggregate) Start(*element);
            else if (!ReadValue(*element, start)) return OEParseBadValue;
        }
    }

    OEParseStatus AtEnd() const {
        if (!open_.empty()) return OEParseCutOff;
        if (!anyBlock_) return OEParseNoOfx;
        return leftOut_ ? OEParseUnknownLeft : OEParseGood;
    }

    void StartBlock() {
        anyBlock_ = true;
        OEDataObj* block = nullptr;
        if (request_) block = new OERequest;
        else block = new OEResponse;
        Attach(file_, ofx::OfxBlock | OEContent::List, block);
        Push(block, *ofx::FindAggregate(ofx::OfxBlock), "OFX");
    }

    void Start(const ofx::Element& element) {
        const Open& parent = open_.back();
        const ofx::Aggregate& aggregate = *ofx::FindAggregate(element.tag);
        OEDataObj* const object = aggregate.make();
        Attach(*parent.object, element.tag | (parent.aggregate->Lists(element) ? OEContent::List : 0), object);
        Push(object, aggregate, element.Name());
    }

    static void Attach(OEDataObj& parent, std::uint32_t key, OEDataObj* child) {
        std::unique_ptr<OEDataObj> held(child);
        parent.GetContent().children.push_back({key, child});
        static_cast<void>(held.release());
    }

    void Push(OEDataObj* object, const ofx::Aggregate& aggregate, std::string_view name) {
        open_.push_back({object, &aggregate, name, values_.size(), texts_.size(), true});
    }

    void Close() {
        const Open& last = open_.back();
        OEContent& content = last.object->GetContent();
        if (!last.sorted) SortValues(last.firstValue);
        content.values.assign(values_.begin() + static_cast<std::ptrdiff_t>(last.firstValue), values_.end());
        content.texts.assign(texts_, last.firstText);
        values_.resize(last.firstValue);
        texts_.resize(last.firstText);
        SortChildren(content.children);
        open_.pop_back();
    }

    // Of a value that came twice the last one holds.
    void SortValues(std::size_t first) {
        const auto from = values_.begin() + static_cast<std::ptrdiff_t>(first);
        std::stable_sort(from, values_.end(), [](const auto& a, const auto& b) { return a.tag < b.tag; });
        auto kept = from;
        for (auto value = from; value != values_.end(); ++value) {
            const bool last = value + 1 == values_.end() || value[1].tag != value->tag;
            if (last || ofx::FindElement(value->tag)->kind == ofx::Kind::Texts) *kept++ = *value;
        }
        values_.erase(kept, values_.end());
    }

    static void SortChildren(std::vector<OEContent::Child>& children) {
        const auto before = [](const auto& a, const auto& b) { return a.key < b.key; };
        if (!std::ranges::is_sorted(children, before)) std::ranges::stable_sort(children, before);
        auto kept = children.begin();
        for (auto child = children.begin(); child != children.end(); ++child) {
            const bool last = child + 1 == children.end() || child[1].key != child->key;
            if (last || child->key >= OEContent::List) *kept++ = *child;
            else delete child->object;
        }
        children.erase(kept, children.end());
    }

    // Requests and responses have message sets of their own.
    bool Belongs(const ofx::Element& element) const {
        const ofx::Aggregate& parent = *open_.back().aggregate;
        if (!parent.Holds(element)) return false;
        if (parent.tag != ofx::OfxBlock) return true;
        static const ofx::Aggregate& requestSet = *ofx::FindAggregate(OE_ID_HALVPS_PAYROLLMSGSRQV1);
        return ofx::SameClass(*ofx::FindAggregate(element.tag), requestSet) == request_;
    }

    bool ReadValue(const ofx::Element& element, std::size_t start) {
        if (element.kind == ofx::Kind::Raw) {
            ReadRaw(element);
            return true;
        }
        const std::size_t stop = std::min(text_.find('<', at_), text_.size());
        const std::string_view value = element.NumberFor(Trimmed(text_.substr(at_, stop - at_)));
        at_ = stop;
        SkipEndTag(element.Name());
        if (!CanRead(element.kind, value)) {
            Note({"value cannot be read", open_.back().aggregate->tag, {}, OEString(element.Name()),
                  Shown(element, value), static_cast<std::uint32_t>(start)});
            return false;
        }
        const std::size_t offset = texts_.size();
        if (element.kind <= ofx::Kind::Texts && std::memchr(value.data(), '&', value.size()))
            AppendUnescaped(texts_, value);
        else texts_ += value;
        Keep(element, offset);
        return true;
    }

    // It may hold tags of its own, so it runs to its own end tag; without one it is a value like any other.
    void ReadRaw(const ofx::Element& element) {
        const std::size_t own = NextEnd(element.Name());
        const std::size_t offset = texts_.size();
        if (own < NextEnd(open_.back().name)) {
            const std::size_t end = own + element.length + 3;
            texts_ += text_.substr(at_, end - at_);
            at_ = end;
        } else {
            const std::size_t stop = std::min(text_.find('<', at_), text_.size());
            texts_ += Trimmed(text_.substr(at_, stop - at_));
            at_ = stop;
        }
        Keep(element, offset);
    }

    void Keep(const ofx::Element& element, std::size_t offset) {
        Open& parent = open_.back();
        if (values_.size() > parent.firstValue) {
            const std::uint16_t before = values_.back().tag;
            const bool again = element.tag == before && element.kind != ofx::Kind::Texts;
            if (element.tag < before || again) parent.sorted = false;
        }
        values_.push_back({element.tag, 0, static_cast<std::uint32_t>(offset - parent.firstText),
                           static_cast<std::uint32_t>(texts_.size() - offset)});
    }

    bool SkipEndTag(std::string_view name) {
        const std::string_view rest = text_.substr(at_, name.size() + 3);
        if (!rest.starts_with("</") || !rest.ends_with('>') || rest.substr(2, name.size()) != name) return false;
        at_ += rest.size();
        return true;
    }

    // Nobody says whether an unknown element is a value without end tag or an aggregate. It is an aggregate when
    // another tag follows at once and its own end tag comes before that of the aggregate around it.
    void LeaveOut(const ofx::Element* element, std::string_view name, std::size_t start) {
        leftOut_ = true;
        const std::size_t stop = std::min(text_.find('<', at_), text_.size());
        const std::string_view value = Trimmed(text_.substr(at_, stop - at_));
        Note({"unknown element left out", open_.back().aggregate->tag, OEString(name), {},
              element ? Shown(*element, value) : OEString(), static_cast<std::uint32_t>(start)});
        at_ = stop;
        if (SkipEndTag(name) || !value.empty() || bare_.contains(name)) return;
        if (!SkipAggregate(name)) bare_.insert(name);
    }

    bool SkipAggregate(std::string_view name) {
        const std::string startTag = "<" + std::string(name) + ">";
        const std::size_t before = at_;
        for (std::size_t depth = 1; depth > 0;) {
            const std::size_t end = NextEnd(name);
            if (end >= NextEnd(open_.back().name)) {
                at_ = before;
                return false;
            }
            const std::size_t inner = text_.substr(0, end).find(startTag, at_);
            if (inner != text_.npos) {
                ++depth;
                at_ = inner + startTag.size();
            } else {
                --depth;
                at_ = end + startTag.size() + 1;
            }
        }
        return true;
    }

    // Where the next end tag of that name starts. Each name is looked for only once in any stretch of the text, and
    // not for any number of names, so that no input makes this slow.
    std::size_t NextEnd(std::string_view name) {
        constexpr std::size_t mostNames = 64;
        auto known = std::ranges::find(ends_, name, &std::pair<std::string_view, std::size_t>::first);
        if (known != ends_.end() && known->second >= at_) return known->second;
        if (known == ends_.end()) {
            if (ends_.size() == mostNames) return text_.npos;
            known = ends_.insert(known, {name, 0});
        }
        return known->second = text_.find("</" + std::string(name) + ">", at_);
    }

    OEParseStatus NoteStrayEnd(std::string_view name, std::size_t start) {
        Note({"end tag without its start tag", open_.back().aggregate->tag, OEString(name), {}, {},
              static_cast<std::uint32_t>(start)});
        return OEParseStrayEnd;
    }

    void Note(OEParseException note) {
        if (notes_ && notes_->size() < OESimpleParser::NoteLimit) notes_->push_back(std::move(note));
    }

    std::string_view text_;
    std::size_t at_ = 0;
    OEFile& file_;
    bool request_;
    std::vector<OEParseException>* notes_;
    std::vector<Open> open_;
    std::vector<OEContent::Value> values_;
    std::string texts_;
    std::vector<std::pair<std::string_view, std::size_t>> ends_;
    std::unordered_set<std::string_view> bare_; // unknown values without end tag
    OEDataObj* failing_ = nullptr;
    bool anyBlock_ = false;
    bool leftOut_ = false;
};

} // namespace

bool OEParseLogger::IsOn() {
    return loggerOn;
}

void OEParseLogger::SetOn(bool on) {
    loggerOn = on;
}

OEParseStatus OESimpleParser::Parse(OEBuffer* text, OEFileRs* file) {
    return text && file ? Run(text, *file, false) : OEParseNoOfx;
}

OEParseStatus OESimpleParser::Parse(OEBuffer* text, OEFileRq* file) {
    return text && file ? Run(text, *file, true) : OEParseNoOfx;
}

OEParseStatus OESimpleParser::Run(const OEBuffer* text, OEFile& file, bool request) {
    notes_.clear();
    failing_ = nullptr;
    const std::optional<OEParseStatus> forced = std::exchange(OETestHooks::Get().parse, std::nullopt);
    if (text->GetLength() > SizeLimit) return OEParseNoMemory;
    try {
        Reader reader(text->View(), file, request, logging_ && OEParseLogger::IsOn() ? &notes_ : nullptr);
        const OEParseStatus status = reader.Read();
        failing_ = reader.Failing();
        return forced.value_or(status);
    } catch (const std::bad_alloc&) {
        return OEParseNoMemory;
    }
}
