#pragma once
// Texts in OFX elements. A text without a value is sent as a marker, and leading and trailing blanks are protected,
// because the parser would drop them.
#include "host/corekit/tstring.h"
#include "host/ofxmodel/dictionary.h"
#include "host/ofxmodel/string.h"

#include <cstdint>

inline bool IsOfxMarker(const OEString& text) { return text == ofx::NoValue || text == ofx::EmptyText; }

OEString VXStringToOfxString(Util::TextView text);
OEString UnwrapOfxString(const OEString& text);
// Returns the value of a received element: "" for both markers, else the text without its blank protection.
OEString ReadOfxText(const OEString& text);
// Returns the text to send in an element, or the no-value marker if it is empty.
OEString TextOrNoValue(Util::TextView text);

std::int32_t OfxStringToLong(const OEString& text); // the number at its start, 0 when there is none

// Parses a transaction's service ID. Returns 0 if the text is not a valid ID.
std::uint32_t OfxTransactionID(const OEString& text);
