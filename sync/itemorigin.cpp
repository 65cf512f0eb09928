#include "sync/itemorigin.h"

#include "host/ledgerentries/payitem.h"
#include "host/storedsettings/dbpreferences.h"
#include "sync/downloadindex.h"

#include <string>

namespace {

std::string PreferenceOf(const CCPayItem& item) { return "PayrollItemOrigin " + item.GetExportableListID().str(); }

std::string IdsOf(const OEPayrollItemMod& origin) {
    return std::to_string(ServiceIDOf(origin)) + " " + std::string(ReadOfxText(origin.GetVXUniqueID()).View());
}

} // namespace

bool StoreItemOrigin(const CCPayItem& item, const OEPayrollItemMod& origin) {
    return DBPreferences::SetCompanyDBPreference(PreferenceOf(item), IdsOf(origin)).Succeeded();
}

bool ItemCameFrom(const CCPayItem& item, const OEPayrollItemMod& origin) {
    std::string stored;
    return DBPreferences::GetCompanyDBPreference(PreferenceOf(item), stored).Succeeded() && stored == IdsOf(origin);
}
