/*
 * Looks up elements and aggregates in the generated tables, by tag or by name, and checks objects
 * for required elements. The index tables hold positions plus one, so that 0 means no entry.
 * Requirements forced through OETestHooks take precedence over the masks.
 */
#include "host/ofxmodel/dictionary.h"

#include "host/ofxmodel/objects.h"
#include "host/ofxmodel/testhooks.h"

#include <bit>

namespace ofx {

namespace {

#include "ofxmodel/dictionary.inc"

// Each element needs its own bit in a Mask.
static_assert(std::size(elements) <= std::tuple_size_v<Mask> * 64);

// Must match name_hash in tools/make_ofx.py.
std::uint32_t NameHash(std::string_view name) {
    // Mixes the length with five sampled characters. The name must not be empty, or `size - 1`
    // wraps around.
    const std::size_t size = name.size();
    std::uint32_t value = static_cast<std::uint32_t>(size);
    for (const std::size_t at : {std::size_t{0}, size / 3, size / 2, size * 2 / 3, size - 1})
        value = value * nameFactor + static_cast<unsigned char>(name[at]);
    return (value ^ value >> 15) % std::size(names);
}

} // namespace

std::string_view Element::WordFor(std::string_view number) const {
    for (const Word& known : words)
        if (known.number == number) return known.word;
    return number;
}

std::string_view Element::NumberFor(std::string_view word) const {
    for (const Word& known : words)
        if (known.word == word) return known.number;
    return word;
}

bool Aggregate::Has(const Mask& mask, const Element& element) {
    // The index comes from the address, so `element` must be the table's own entry and not a copy.
    // Index 70 is bit 6 of word 1.
    const auto index = static_cast<std::uint32_t>(&element - elements);
    return mask[index / 64] >> index % 64 & 1;
}

const Element* FindElement(OETagID tag) {
    return tag < std::size(elementOfTag) && elementOfTag[tag] ? &elements[elementOfTag[tag] - 1] : nullptr;
}

const Element* FindElement(std::string_view name) {
    if (name.empty()) return nullptr;
    // Names with the same hash occupy the following slots, wrapping at the end. An empty slot ends
    // the search, so the table must keep at least one.
    for (std::uint32_t index = NameHash(name); names[index]; index = (index + 1) % std::size(names))
        if (const Element& element = elements[names[index] - 1]; element.Name() == name) return &element;
    return nullptr;
}

const Aggregate* FindAggregate(OETagID tag) {
    return tag < std::size(aggregateOfTag) && aggregateOfTag[tag] ? &aggregates[aggregateOfTag[tag] - 1] : nullptr;
}

bool IsRequired(OETagID aggregate, OETagID element) {
    const auto& forced = OETestHooks::Get().required;
    if (const auto found = forced.find({aggregate, element}); found != forced.end()) return found->second;
    const Aggregate* const holder = FindAggregate(aggregate);
    const Element* const held = FindElement(element);
    return holder && held && Aggregate::Has(holder->required, *held);
}

bool HasRequired(const OEDataObj& object, Mask Aggregate::*which) {
    const OETagID type = object.GetType();
    const auto& forced = OETestHooks::Get().required;
    // Forced requirements come first, as they may name elements outside the mask or a type without
    // an aggregate.
    for (const auto& [pair, required] : forced)
        if (pair.first == type && required && !object.ValidateTag(pair.second)) return false;
    const Aggregate* const aggregate = FindAggregate(type);
    if (!aggregate) return true;
    for (std::uint32_t word = 0; word < (aggregate->*which).size(); ++word) {
        // Visits the set bits from the lowest: binary 1100 gives bit 2, then `left & (left - 1)`
        // leaves 1000 for bit 3.
        for (std::uint64_t left = (aggregate->*which)[word]; left; left &= left - 1) {
            const OETagID element = elements[word * 64 + static_cast<std::uint32_t>(std::countr_zero(left))].tag;
            // A forced pair is skipped here: it was checked above or is forced to be optional.
            if (!object.ValidateTag(element) && !forced.contains({type, element})) return false;
        }
    }
    return true;
}

} // namespace ofx
