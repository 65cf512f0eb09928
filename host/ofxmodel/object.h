#pragma once
// Every object of the exchange: an aggregate that keeps its elements by tag, as the texts in which they travel. The
// classes in objects.h add nothing but accessors with names and types.
#include "host/ofxmodel/amount.h"
#include "host/ofxmodel/codes.h"
#include "host/ofxmodel/datetime.h"
#include "host/ofxmodel/string.h"
#include "ofxmodel/tags.h"

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#pragma GCC visibility push(default)

class OEFactory;
class OEDataObj;

// What stands in an object: its values by ascending tag, their texts one after the other, then its aggregates and
// its lists, each by ascending tag.
struct OEContent {
    struct Value {
        std::uint16_t tag;
        std::uint16_t plain; // an amount that does not count dollars
        std::uint32_t offset;
        std::uint32_t length;
    };
    struct Child {
        std::uint32_t key; // the tag; lists stand behind the others
        OEDataObj* object;
    };
    static constexpr std::uint32_t List = 0x10000;

    std::vector<Value> values;
    std::string texts;
    std::vector<Child> children;

    std::string_view TextOf(const Value& value) const { return {texts.data() + value.offset, value.length}; }
};

class OEDataObj {
public:
    static OEFactory* GetFactory(); // may be null

    explicit OEDataObj(OETagID type = OE_ID_UNKNOWN);
    virtual ~OEDataObj(); // deletes everything below
    OEDataObj(const OEDataObj&) = delete;
    OEDataObj& operator=(const OEDataObj&) = delete;

    OETagID GetType() const { return m_type; } // the element under which the object is written
    void SetType(OETagID type) { m_type = type; }
    void SetTag(OETagID tag); // a message set's own element; for a transaction request that of what it carries

    bool ValidateTag(OETagID element) const; // it was set or parsed, whatever its value; a list has an entry
    bool IsTagRequired(OETagID element) const;
    virtual bool AllRequiredPresent() const; // the object's own elements; children are asked by themselves
    virtual bool AnyValidPresent() const;

    const OEContent& GetContent() const { return m_content; }
    OEContent& GetContent() { return m_content; } // for the parser

protected:
    void PutText(OETagID tag, const OEString& text);
    void AddText(OETagID tag, const OEString& text);
    void PutAmount(OETagID tag, const OEPayrollAmount& amount);
    void PutAmountText(OETagID tag, const OEString& text);
    void PutDate(OETagID tag, const OEDateTimeBase& date);
    void PutFlag(OETagID tag, bool flag);
    void PutNumber(OETagID tag, std::int32_t number);

    // What is not there reads as "", empty, false or 0.
    std::uint32_t NumOf(OETagID tag) const;
    OEString TextOf(OETagID tag, std::uint32_t index = 0) const; // present but empty reads as its marker
    bool HasText(OETagID tag, const OEString& text) const;       // among the element's texts
    OEString RawOf(OETagID tag) const;
    OEPayrollAmount AmountOf(OETagID tag) const;
    OEPayrollAmount QuantityOf(OETagID tag) const;
    OEDateTimeBase DateOf(OETagID tag) const;
    bool FlagOf(OETagID tag) const;
    std::int32_t NumberOf(OETagID tag) const;

    // The parent owns what it is given. A second Give deletes the earlier child, unless it is the same.
    void Give(OETagID tag, OEDataObj* child);
    void GiveEither(OETagID tag, OETagID other, OEDataObj* child); // one place for two elements
    void Add(OETagID tag, OEDataObj* child);
    void AddAny(OEDataObj* child); // under its own tag
    OEDataObj* ChildOf(OETagID tag) const;
    OEDataObj* EitherOf(OETagID tag, OETagID other) const;
    std::uint32_t NumChildrenOf(OETagID tag) const;
    OEDataObj* ChildOf(OETagID tag, std::uint32_t index) const;
    std::uint32_t NumAny() const { return static_cast<std::uint32_t>(m_content.children.size()); }
    OEDataObj* AnyOf(std::uint32_t index) const;
    OEDataObj* AnyOfType(OETagID type) const;
    OEDataObj* Take(OETagID tag); // out of this object, alive
    OEDataObj* Take(OETagID tag, std::uint32_t index);

private:
    OETagID m_type;
    OEContent m_content;
};

#pragma GCC visibility pop
