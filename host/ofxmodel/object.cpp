/*
 * Implements the storage shared by all data objects: element texts in one container and child
 * objects in one vector sorted by key. A single child is filed under its plain tag, a list entry
 * under the tag plus List. Setters turn typed values into text and getters read them back, with a
 * neutral result for missing or unreadable text. Give and Add hand a child to the parent, Take
 * hands it back, and the destructor deletes what is left. Lookups are binary searches, so any code
 * that changes the vector must restore the order by key.
 */
#include "host/ofxmodel/object.h"

#include "host/ofxmodel/blockpool.h"
#include "host/ofxmodel/dictionary.h"
#include "host/ofxmodel/objects.h"
#include "host/ofxmodel/testhooks.h"

#include <algorithm>
#include <atomic>
#include <charconv>

namespace {

std::atomic<std::int32_t> liveObjects = 0;

// Yields the run of children with this key, in the order in which they were added. An unsorted
// vector would give wrong results.
auto ChildrenOf(OEContent& content, std::uint32_t key) {
    return std::ranges::equal_range(content.children, key, {}, &OEContent::Child::key);
}

auto ChildrenOf(const OEContent& content, std::uint32_t key) {
    return std::ranges::equal_range(content.children, key, {}, &OEContent::Child::key);
}

std::string_view ValueOf(const OEContent& content, OETagID tag, std::uint32_t index = 0) {
    return content.values.Find(tag, index).text;
}

void PutValue(OEContent& content, OETagID tag, std::string_view text, bool plain = false) {
    content.values.Put({static_cast<std::uint16_t>(tag), plain, text});
}

void InsertChild(OEContent& content, std::uint32_t key, OEDataObj* child) {
    // Adding in ascending order appends without a search. Otherwise the child goes behind those
    // with the same key: with keys 5, 9, 9, a new 5 lands at position 1, so lists keep their
    // order.
    if (content.children.empty() || content.children.back().key <= key) content.children.push_back({key, child});
    else content.children.insert(ChildrenOf(content, key).end(), {key, child});
}

// Ownership passes to the caller, and later entries with the same key move down by one index. Null
// if there is no such entry.
OEDataObj* TakeChild(OEContent& content, std::uint32_t key, std::uint32_t index) {
    const auto found = ChildrenOf(content, key);
    if (index >= found.size()) return nullptr;
    OEDataObj* const child = found[index].object;
    content.children.erase(found.begin() + index);
    return child;
}

// Gives the child the tag under which its parent holds it, unless the child's class does not allow that tag.
void AssignTag(OEDataObj& child, OETagID tag) {
    // A child whose present type is no known aggregate takes any tag. Otherwise both tags must
    // belong to the same class; if not, the child keeps its type although it is filed under the
    // parent's tag.
    const ofx::Aggregate* const own = ofx::FindAggregate(child.GetType());
    const ofx::Aggregate* const place = ofx::FindAggregate(tag);
    if (!own || (place && ofx::SameClass(*own, *place))) child.SetType(tag);
}

} // namespace

OEFactory* OEDataObj::GetFactory() {
    static OEFactory factory;
    return OETestHooks::Get().noFactory ? nullptr : &factory;
}

// Relaxed order is enough, since the counter guards no other data.
OEDataObj::OEDataObj(OETagID type) : m_type(type) { liveObjects.fetch_add(1, std::memory_order_relaxed); }

OEDataObj::~OEDataObj() {
    for (const OEContent::Child& child : m_content.children) delete child.object;
    liveObjects.fetch_sub(1, std::memory_order_relaxed);
}

void* OEDataObj::operator new(std::size_t size) { return ofx::AllocateBlock(size); }

// The destructor is virtual, so `size` is that of the complete derived object and matches the size
// with which the block was allocated.
void OEDataObj::operator delete(void* object, std::size_t size) {
    if (object) ofx::FreeBlock(object, size);
}

std::int32_t OETestHooks::LiveObjects() { return liveObjects; }

void OEDataObj::SetTag(OETagID tag) {
    // A transaction request keeps its own type and passes the tag to its children. They all get
    // the same key, so the vector stays sorted.
    if (!dynamic_cast<OETransRq*>(this)) return SetType(tag);
    for (OEContent::Child& child : m_content.children) {
        child.key = tag;
        child.object->SetType(tag);
    }
}

// An element may be stored as a value, a single child or list entries, so three places are
// searched.
bool OEDataObj::ValidateTag(OETagID element) const {
    return m_content.values.Has(element) || !ChildrenOf(m_content, element).empty() ||
           !ChildrenOf(m_content, element | OEContent::List).empty();
}

bool OEDataObj::IsTagRequired(OETagID element) const { return ofx::IsRequired(m_type, element); }

bool OEDataObj::AllRequiredPresent() const { return ofx::HasRequired(*this, &ofx::Aggregate::required); }

bool OEDataObj::AnyValidPresent() const { return m_content.values.Count() != 0 || !m_content.children.empty(); }

void OEDataObj::RemoveChildren(const std::function<bool(const OEContent::Child&)>& isRemoved) {
    OEContent::Children kept, removed;
    // Splits the children first and deletes last, so the vector holds no pointer to a deleted
    // object while destructors run. Both halves keep their order by key.
    for (const OEContent::Child& child : m_content.children) (isRemoved(child) ? removed : kept).push_back(child);
    m_content.children = std::move(kept);
    for (const OEContent::Child& child : removed) delete child.object;
}

void OEDataObj::PutText(OETagID tag, const OEString& text) { PutValue(m_content, tag, text.View()); }

void OEDataObj::AddText(OETagID tag, const OEString& text) {
    m_content.values.Add({static_cast<std::uint16_t>(tag), false, text.View()});
}

void OEDataObj::PutAmount(OETagID tag, const OEPayrollAmount& amount) {
    OEPayrollAmount::TextSpace space;
    // An amount that is not in dollars is marked as plain, because AmountOf needs the mark to
    // restore that property from the text.
    PutValue(m_content, tag, amount.IsEmpty() ? ofx::NoValue : amount.WriteText(space), !amount.IsDollar());
}

void OEDataObj::PutAmountText(OETagID tag, const OEString& text) {
    // Text that cannot be read as an amount is stored as an empty amount, not as the text given.
    OEPayrollAmount none;
    none.SetEmpty();
    PutAmount(tag, OEPayrollAmount::Read(text.View()).value_or(none));
}

void OEDataObj::PutDate(OETagID tag, const OEDateTimeBase& date) { PutValue(m_content, tag, date.GetText().View()); }

void OEDataObj::PutFlag(OETagID tag, bool flag) { PutValue(m_content, tag, flag ? "Y" : "N"); }

void OEDataObj::PutNumber(OETagID tag, std::int32_t number) {
    // The longest number, -2147483648, has 11 characters, so the conversion cannot run out of
    // space. No terminator is written; the view ends at the returned pointer.
    char text[12];
    PutValue(m_content, tag, {text, std::to_chars(text, text + sizeof text, number).ptr});
}

std::uint32_t OEDataObj::NumOf(OETagID tag) const { return m_content.values.CountOf(tag); }

OEString OEDataObj::TextOf(OETagID tag, std::uint32_t index) const {
    const std::string_view text = ValueOf(m_content, tag, index);
    // Tells an element that is present but empty from a missing one: the first reads as EmptyText,
    // the second as "". RawOf makes no such difference.
    return OEString(text.empty() && index < NumOf(tag) ? ofx::EmptyText : text);
}

bool OEDataObj::HasText(OETagID tag, const OEString& text) const {
    // An element may occur several times, so all values are searched and not just the first one.
    for (const OEValue value : m_content.values) {
        if (value.tag == tag && value.text == text.View()) return true;
    }
    return false;
}

OEString OEDataObj::RawOf(OETagID tag) const { return OEString(ValueOf(m_content, tag)); }

OEPayrollAmount OEDataObj::AmountOf(OETagID tag) const {
    const OEValue found = m_content.values.Find(tag);
    std::optional<OEPayrollAmount> amount;
    // The tag is compared because Find also returns a value when the element is missing. A missing
    // element and unreadable text both end as an empty amount.
    if (found.tag == tag) amount = OEPayrollAmount::Read(found.text);
    if (!amount) {
        amount.emplace();
        amount->SetEmpty();
    } else if (found.plain) amount->SetDollar(false);
    return *amount;
}

OEPayrollAmount OEDataObj::QuantityOf(OETagID tag) const {
    OEPayrollAmount amount = AmountOf(tag);
    amount.SetDollar(false);
    return amount;
}

OEDateTimeBase OEDataObj::DateOf(OETagID tag) const {
    return OEDateTimeBase::Read(ValueOf(m_content, tag)).value_or(OEDateTimeBase());
}

bool OEDataObj::FlagOf(OETagID tag) const { return ValueOf(m_content, tag) == "Y"; }

std::int32_t OEDataObj::NumberOf(OETagID tag) const {
    const std::string_view text = ValueOf(m_content, tag);
    std::int32_t number = 0;
    // Reads leading digits and ignores the rest: "12abc" gives 12. Empty, non-numeric or
    // overflowing text leaves the 0.
    std::from_chars(text.data(), text.data() + text.size(), number);
    return number;
}

void OEDataObj::Give(OETagID tag, OEDataObj* child) {
    const auto found = ChildrenOf(m_content, tag);
    // Giving the same child again must stop here, or the next line would delete the object that is
    // about to be stored.
    if (!found.empty() && found.front().object == child) return;
    // Also clears the slot when the new child is null.
    delete TakeChild(m_content, tag, 0);
    if (!child) return;
    AssignTag(*child, tag);
    InsertChild(m_content, tag, child);
}

void OEDataObj::GiveEither(OETagID tag, OETagID other, OEDataObj* child) {
    // The child's own type picks the slot, with `tag` as the default. The opposite slot is then
    // emptied, so at most one of the two is filled; a null child empties both.
    const OETagID own = child && child->GetType() == other ? other : tag;
    const OETagID free = own == tag ? other : tag;
    // If the child itself sits in the slot to be emptied, it is detached without being deleted and
    // then filed in the other one.
    if (ChildOf(free) != child) delete Take(free);
    else Take(free);
    Give(own, child);
}

void OEDataObj::Add(OETagID tag, OEDataObj* child) {
    if (!child) return;
    AssignTag(*child, tag);
    InsertChild(m_content, tag | OEContent::List, child);
}

void OEDataObj::AddAny(OEDataObj* child) {
    // The key is taken from the type at this moment. A later SetType does not move the entry.
    if (child) InsertChild(m_content, child->GetType() | OEContent::List, child);
}

OEDataObj* OEDataObj::ChildOf(OETagID tag) const {
    const auto found = ChildrenOf(m_content, tag);
    return found.empty() ? nullptr : found.front().object;
}

OEDataObj* OEDataObj::EitherOf(OETagID tag, OETagID other) const {
    OEDataObj* const child = ChildOf(tag);
    return child ? child : ChildOf(other);
}

std::uint32_t OEDataObj::NumChildrenOf(OETagID tag) const {
    return static_cast<std::uint32_t>(ChildrenOf(m_content, tag | OEContent::List).size());
}

OEDataObj* OEDataObj::ChildOf(OETagID tag, std::uint32_t index) const {
    const auto found = ChildrenOf(m_content, tag | OEContent::List);
    return index < found.size() ? found[index].object : nullptr;
}

// Counts over all children in key order, whatever their tags, so single children come before list
// entries.
OEDataObj* OEDataObj::AnyOf(std::uint32_t index) const {
    return index < m_content.children.size() ? m_content.children[index].object : nullptr;
}

OEDataObj* OEDataObj::AnyOfType(OETagID type) const {
    // Compares the type of the object and not its key, because AssignTag may leave the two
    // different. This needs a linear search.
    const auto typeOf = [](const OEContent::Child& child) { return child.object->GetType(); };
    const auto found = std::ranges::find(m_content.children, type, typeOf);
    return found == m_content.children.end() ? nullptr : found->object;
}

OEDataObj* OEDataObj::Take(OETagID tag) { return TakeChild(m_content, tag, 0); }

OEDataObj* OEDataObj::Take(OETagID tag, std::uint32_t index) {
    return TakeChild(m_content, tag | OEContent::List, index);
}
