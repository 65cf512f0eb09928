#pragma once
// The element that a setter writes: OETagOf<&OEWage::SetRate> is 1115, and that of a setter for several elements 0.
#include "host/ofxmodel/objects.h"

template <auto Setter>
inline constexpr OETagID OETagOf = OE_ID_UNKNOWN;

#include "ofxmodel/settertags.inc"
