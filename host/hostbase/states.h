#pragma once
// States by number: 0 none, 1 to 52 the two-letter postal codes in alphabetical order, DC and PR among them.
#include "host/corekit/tstring.h"
#include "host/hostbase/enums.h"

#include <cstdint>

#pragma GCC visibility push(default)

inline constexpr VxEnumerations::StateType StateCount = 52;

Util::TString StateNameFromStateType(VxEnumerations::StateType state); // the code, "" for none
Util::TString GetStateStringInfo(VxEnumerations::StateType state);     // the same
VxEnumerations::StateType GetStateTypeFromString(Util::TextView text); // any letter case, 0 for an unknown one
Util::TString CountryNameFromCountryType(VxEnumerations::CountryType country);

// The number of a locality as it came from the service: the number itself when positive, else 0.
constexpr std::int32_t ConvertLocality(std::int32_t code) { return code > 0 ? code : 0; }

#pragma GCC visibility pop
