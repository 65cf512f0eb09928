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

// Set by CheckForMod until the next accepted upload, and only in this process. The marking for cloud uploads reads it;
// all others ask SupportResetIsInEffect.
bool GetOnlinePayrollServiceInfoReset();
void SetOnlinePayrollServiceInfoReset(bool reset);
