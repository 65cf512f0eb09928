#pragma once
// The element table for the writer, the parser and the checks of required elements. Generated from tools/ofxtags.txt.
#include "host/ofxmodel/codes.h"

#include <array>
#include <cstdint>
#include <span>
#include <string_view>

class OEDataObj;

namespace ofx {

enum class Kind : std::uint8_t { Text, Texts, Raw, Amount, Quantity, Date, Flag, Enum, Count, Aggregate, Switch };

// A coded value that the OFX standard spells as a word. Objects hold the number.
struct Word {
    std::string_view number;
    std::string_view word;
};

struct Element {
    std::uint16_t tag;
    Kind kind;
    bool secret;
    std::uint8_t length; // of the name
    const char* name;
    char endTag[32]; // padded, so that the writer can copy a fixed size
    std::span<const Word> words;

    std::string_view Name() const { return {name, length}; }
    // Both return their argument when it is not among the element's words.
    std::string_view WordFor(std::string_view number) const;
    std::string_view NumberFor(std::string_view word) const;
};

using Mask = std::array<std::uint64_t, 5>; // a bit for each element, in their order

struct Aggregate {
    std::uint16_t tag;
    std::uint16_t type; // the same for all aggregates of one class
    Mask holds;
    Mask lists;    // of these, those that come repeatedly
    Mask required; // in the object
    Mask wanted;   // in the file
    OEDataObj* (*make)();
    std::span<const std::uint16_t> leading; // the elements that are written first, in this order

    bool Holds(const Element& element) const { return Has(holds, element); }
    bool Lists(const Element& element) const { return Has(lists, element); }
    static bool Has(const Mask& mask, const Element& element);
};

inline constexpr OETagID OfxBlock = 2001;
// Texts that mark an element without a value. The second is only ever received.
inline constexpr char NoValue[] = "^@~*";
inline constexpr char EmptyText[] = "__OFX_EMPTY_STRING__";

const Element* FindElement(OETagID tag); // null when unknown
const Element* FindElement(std::string_view name);
const Aggregate* FindAggregate(OETagID tag); // null when unknown, or a value
inline bool SameClass(const Aggregate& a, const Aggregate& b) { return a.type == b.type; }

// Checks of required elements; tests can override the table through OETestHooks.
bool IsRequired(OETagID aggregate, OETagID element);
bool HasRequired(const OEDataObj& object, Mask Aggregate::*which); // does not check descendants

} // namespace ofx
