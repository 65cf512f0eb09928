#include "host/small/instancegate.h"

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
