#pragma once
// The service PIN that the user entered for the current send. It is stored only here, and only during the send.
#include "host/corekit/tstring.h"

#include <cstdint>

inline constexpr std::uint32_t maxPinLength = 25;

void SetSessionPin(Util::TString pin); // "" wipes it
Util::TString GetSessionPin();
