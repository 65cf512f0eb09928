#pragma once
// From a support reset until the next accepted upload, the service's next IDs say nothing about what was sent before.
#include "host/storedsettings/dbpreferences.h"

#include <string>

inline bool SupportResetIsInEffect() {
    std::string reset;
    return DBPreferences::GetCompanyDBPreference("OnlinePayrollServiceInfoReset", reset).Succeeded() && reset == "true";
}
