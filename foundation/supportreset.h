#pragma once
// From a support reset until the next accepted upload, the service's next IDs do not show what was sent before.
#include "host/storedsettings/dbpreferences.h"
#include "host/storehost/failedreads.h"

#include <string>

// Also returns true if the preference cannot be read, because the next IDs cannot be trusted then either.
inline bool SupportResetIsInEffect() {
    std::string reset;
    const ReadWatch reads;
    DBPreferences::GetCompanyDBPreference("OnlinePayrollServiceInfoReset", reset);
    return reset == "true" || reads.Failed();
}

// Set after a support reset, when the service's confirmations no longer count. This is the in-memory copy of the
// company preference "OnlinePayrollServiceInfoReset"; a caller that changes one must change both.
bool GetOnlinePayrollServiceInfoReset();
void SetOnlinePayrollServiceInfoReset(bool reset);
