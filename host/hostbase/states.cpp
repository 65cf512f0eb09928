#include "host/hostbase/states.h"

#include <string_view>

namespace {

constexpr std::string_view codes[StateCount + 1] = {
    "",   "AK", "AL", "AR", "AZ", "CA", "CO", "CT", "DC", "DE", "FL", "GA", "HI", "IA", "ID", "IL", "IN", "KS",
    "KY", "LA", "MA", "MD", "ME", "MI", "MN", "MO", "MS", "MT", "NC", "ND", "NE", "NH", "NJ", "NM", "NV", "NY",
    "OH", "OK", "OR", "PA", "PR", "RI", "SC", "SD", "TN", "TX", "UT", "VA", "VT", "WA", "WI", "WV", "WY",
};
static_assert(codes[16] == "IN" && codes[29] == "ND" && codes[40] == "PR" && codes[52] == "WY");

char Upper(char letter) { return letter >= 'a' && letter <= 'z' ? static_cast<char>(letter - 'a' + 'A') : letter; }

} // namespace

Util::TString StateNameFromStateType(VxEnumerations::StateType state) {
    return state > 0 && state <= StateCount ? codes[state] : codes[0];
}

Util::TString GetStateStringInfo(VxEnumerations::StateType state) { return StateNameFromStateType(state); }

VxEnumerations::StateType GetStateTypeFromString(Util::TextView text) {
    if (text.size() != 2) return 0;
    for (VxEnumerations::StateType state = 1; state <= StateCount; ++state) {
        if (codes[state][0] == Upper(text[0]) && codes[state][1] == Upper(text[1])) return state;
    }
    return 0;
}

// Only the home country has a number so far, and its name is empty.
Util::TString CountryNameFromCountryType(VxEnumerations::CountryType) { return {}; }
