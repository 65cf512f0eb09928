/*
 * Counts the calls of ICDisconnect until a state reset; the argument is ignored.
 */
#include "host/small/netstate.h"

#include "host/small/statereset.h"

namespace {
constinit std::int32_t count = 0;
}

void ICDisconnect(std::int32_t) { ++count; }

std::int32_t Disconnects() { return count; }

const StateReset stateReset([] { count = 0; });
