#pragma once
// From a support reset until the next accepted upload, the service's next IDs say nothing about what was sent before.
#include "host/storedsettings/dbpreferences.h"
#include "host/storehost/failedreads.h"

#include <string>

// Also when that cannot be read: the next IDs are then no proof either.
inline bool SupportResetIsInEffect() {
    std::string reset;
    const ReadWatch reads;
    DBPreferences::GetCompanyDBPreference("OnlinePayrollServiceInfoReset", reset);
    return reset == "true" || reads.Failed();
}

// After a support reset: the service's confirmations don't count any more. The company file keeps the same under
// "OnlinePayrollServiceInfoReset"; whoever changes one changes both.
bool GetOnlinePayrollServiceInfoReset();
void SetOnlinePayrollServiceInfoReset(bool reset);
