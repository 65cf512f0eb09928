#pragma once
// The configured list of the states that require job titles.
#include "host/corekit/tstring.h"

#include <string>
#include <vector>

inline constexpr char defaultMandatedState[] = "WV"; // applies while no state is configured

Util::TString ReadMandatedStates(); // as configured: names separated by commas
// Returns the trimmed fields of a configuration value, without the empty ones.
std::vector<std::string> SplitList(Util::TextView text, char separator);
