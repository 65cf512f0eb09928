#pragma once
// Updates of the component for electronic filing and payment, which arrive as packages of the channel "efile". The
// arguments have no effect.
#include <cstdint>

#pragma GCC visibility push(default)

bool HasNewFilePayUpdate(bool); // whether a package is pending
// Installs the pending packages that have a valid signature. Returns a negative status if one was not installed.
std::int32_t DoFilePayUpdate(bool, bool);

#pragma GCC visibility pop
