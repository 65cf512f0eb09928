#pragma once
// Amounts as people type them, with a sign, "$", "," and "%".
#include "host/corekit/baltype.h"

#include <string>

#pragma GCC visibility push(default)

// Returns false if the text is no amount. An `amount` that is a quantity stays one; an empty text empties it.
bool ReadAmount(const std::string& text, bool percentage, BalType& amount);

#pragma GCC visibility pop
