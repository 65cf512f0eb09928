#pragma once
// The base of all OFX objects: an aggregate that stores its elements by tag, in the text form in which they are sent.
// The classes in objects.h only add named, typed accessors.
#include "host/ofxmodel/amount.h"
#include "host/ofxmodel/blockpool.h"
#include "host/ofxmodel/codes.h"
#include "host/ofxmodel/datetime.h"
#include "host/ofxmodel/string.h"
#include "host/ofxmodel/values.h"
#include "ofxmodel/tags.h"

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#pragma GCC visibility push(default)

class OEFactory;
class OEDataObj;

// The content of an object: its values, then its aggregates and its lists, each by ascending tag.
struct OEContent {
    struct Child {
        std::uint32_t key; // the tag, plus List for list entries, which therefore sort last
        OEDataObj* object;
    };
    static constexpr std::uint32_t List = 0x10000;
    using Children = std::vector<Child, ofx::PoolAllocator<Child>>;

    Children children;
    OEValues values;
};

class OEDataObj {
public:
    static OEFactory* GetFactory(); // may be null

    explicit OEDataObj(OETagID type = OE_ID_UNKNOWN);
    virtual ~OEDataObj(); // deletes everything below
    OEDataObj(const OEDataObj&) = delete;
    OEDataObj& operator=(const OEDataObj&) = delete;

    // Objects are allocated from a pool.
    static void* operator new(std::size_t size);
    static void operator delete(void* object, std::size_t size);

    OETagID GetType() const { return m_type; } // the element under which the object is written
    void SetType(OETagID type) { m_type = type; }
    // Sets the tag of a message set, or of the transaction that a transaction request carries.
    void SetTag(OETagID tag);

    // Whether the element was set or parsed, whatever its value; for a list, whether it has an entry.
    bool ValidateTag(OETagID element) const;
    bool IsTagRequired(OETagID element) const;
    virtual bool AllRequiredPresent() const; // checks this object only, not its children
    virtual bool AnyValidPresent() const;

    const OEContent& GetContent() const { return m_content; }
    OEContent& GetContent() { return m_content; } // for the parser
    // Deletes the children for which `isRemoved` returns true.
    void RemoveChildren(const std::function<bool(const OEContent::Child&)>& isRemoved);

protected:
    void PutText(OETagID tag, const OEString& text);
    void AddText(OETagID tag, const OEString& text);
    void PutAmount(OETagID tag, const OEPayrollAmount& amount);
    void PutAmountText(OETagID tag, const OEString& text);
    void PutDate(OETagID tag, const OEDateTimeBase& date);
    void PutFlag(OETagID tag, bool flag);
    void PutNumber(OETagID tag, std::int32_t number);

    // A missing element reads as "", empty, false or 0.
    std::uint32_t NumOf(OETagID tag) const;
    OEString TextOf(OETagID tag, std::uint32_t index = 0) const; // an empty text reads as ofx::EmptyText
    bool HasText(OETagID tag, const OEString& text) const;       // among the element's texts
    OEString RawOf(OETagID tag) const;
    OEPayrollAmount AmountOf(OETagID tag) const;
    OEPayrollAmount QuantityOf(OETagID tag) const;
    OEDateTimeBase DateOf(OETagID tag) const;
    bool FlagOf(OETagID tag) const;
    std::int32_t NumberOf(OETagID tag) const;

    // The parent owns what it is given. A second Give deletes the earlier child, unless it is the same.
    void Give(OETagID tag, OEDataObj* child);
    void GiveEither(OETagID tag, OETagID other, OEDataObj* child); // one slot shared by two elements
    void Add(OETagID tag, OEDataObj* child);
    void AddAny(OEDataObj* child); // under its own tag
    OEDataObj* ChildOf(OETagID tag) const;
    OEDataObj* EitherOf(OETagID tag, OETagID other) const;
    std::uint32_t NumChildrenOf(OETagID tag) const;
    OEDataObj* ChildOf(OETagID tag, std::uint32_t index) const;
    std::uint32_t NumAny() const { return static_cast<std::uint32_t>(m_content.children.size()); }
    OEDataObj* AnyOf(std::uint32_t index) const;
    OEDataObj* AnyOfType(OETagID type) const;
    OEDataObj* Take(OETagID tag); // detaches the child; the caller owns it
    OEDataObj* Take(OETagID tag, std::uint32_t index);

private:
    [[no_unique_address]] OEContent m_content; // its last bytes are unused and hold m_type
    OETagID m_type;
};

#pragma GCC visibility pop
