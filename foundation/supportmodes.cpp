#include "foundation/supportmodes.h"

#include "host/small/statereset.h"

SupportModes& GetSupportModes() {
    static SupportModes modes;
    return modes;
}

const StateReset stateReset([] { GetSupportModes() = {}; });
