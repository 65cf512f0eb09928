#include "foundation/supportreset.h"

#include "host/small/statereset.h"

namespace {
bool infoReset = false;
}

bool GetOnlinePayrollServiceInfoReset() { return infoReset; }
void SetOnlinePayrollServiceInfoReset(bool reset) { infoReset = reset; }

const StateReset stateReset([] { infoReset = false; });
