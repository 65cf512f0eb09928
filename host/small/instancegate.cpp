/*
 * Keeps two process-wide flags that are changed together through Set. They are
 * constant-initialised, so even code running during static initialisation can read them.
 */
#include "host/small/instancegate.h"

#include "host/small/statereset.h"

namespace {

constinit bool severalRun = false;
constinit bool isRestricted = false;

} // namespace

bool MultiInstanceSupport::IsMIMode() { return severalRun; }

bool MultiInstanceSupport::IsMyInstanceRestricted() { return isRestricted; }

void MultiInstanceSupport::Set(bool several, bool restricted) {
    severalRun = several;
    isRestricted = restricted;
}

const StateReset stateReset([] { severalRun = isRestricted = false; });
