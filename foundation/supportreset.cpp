#include "foundation/supportreset.h"

namespace {
bool infoReset = false;
}

bool GetOnlinePayrollServiceInfoReset() { return infoReset; }
void SetOnlinePayrollServiceInfoReset(bool reset) { infoReset = reset; }
