#include "foundation/brantelhelper.h"

#include "host/corekit/log.h"
#include "host/storedsettings/dbpreferences.h"

namespace {
constexpr char preference[] = "IsBrantelOstrelPayroll";
}

bool BrantelHelper::GetIsBrantelPref() {
    try {
        std::string value;
        DBPreferences::GetCompanyDBPreference(preference, value);
        return value == "YES";
    } catch (...) {
        Log::Error("BrantelSKU::Failed to get IsBrantel Preference");
        return false;
    }
}

bool BrantelHelper::SetIsBrantelPref(bool on) {
    try {
        return DBPreferences::SetCompanyDBPreference(preference, on ? "YES" : "NO").Succeeded();
    } catch (...) {
        Log::Error("BrantelSKU::Failed to set IsBrantel Preference");
        return false;
    }
}
