#include "mapping/recordorigin.h"

#include "foundation/ofxtext.h"
#include "host/ofxmodel/objects.h"
#include "host/recordstore/element.h"
#include "host/storedsettings/dbpreferences.h"

#include <string>
#include <type_traits>

namespace {

// A list ID is unique only within its list.
template <class Mod>
std::string PreferenceOf(const CAbstractEdListElement& record) {
    const char* const prefix = std::is_same_v<Mod, OEEmployeeMod> ? "EmployeeOrigin " : "PayrollItemOrigin ";
    return prefix + record.GetExportableListID().str();
}

constexpr char separator = ' '; // between the service ID and the list ID

OEString IdOf(const OEEmployeeMod& employee) { return employee.GetEmployeeID(); }
OEString IdOf(const OEPayrollItemMod& item) { return item.GetPayrollItemID(); }

template <class Mod>
std::string IdsOf(const Mod& origin) {
    return std::to_string(OfxTransactionID(IdOf(origin))) + separator +
           std::string(ReadOfxText(origin.GetVXUniqueID()).View());
}

} // namespace

template <class Mod>
bool StoreOrigin(const CAbstractEdListElement& record, const Mod& origin) {
    return DBPreferences::SetCompanyDBPreference(PreferenceOf<Mod>(record), IdsOf(origin)).Succeeded();
}

template <class Mod>
bool CameFrom(const CAbstractEdListElement& record, const Mod& origin) {
    std::string stored;
    return DBPreferences::GetCompanyDBPreference(PreferenceOf<Mod>(record), stored).Succeeded() &&
           stored == IdsOf(origin);
}

template <class Mod>
bool WasStoredByDownload(const CAbstractEdListElement& record, std::int16_t id) {
    std::string stored;
    return DBPreferences::GetCompanyDBPreference(PreferenceOf<Mod>(record), stored).Succeeded() &&
           stored.starts_with(std::to_string(id) + separator);
}

template bool StoreOrigin(const CAbstractEdListElement&, const OEEmployeeMod&);
template bool StoreOrigin(const CAbstractEdListElement&, const OEPayrollItemMod&);
template bool CameFrom(const CAbstractEdListElement&, const OEEmployeeMod&);
template bool CameFrom(const CAbstractEdListElement&, const OEPayrollItemMod&);
template bool WasStoredByDownload<OEEmployeeMod>(const CAbstractEdListElement&, std::int16_t);
template bool WasStoredByDownload<OEPayrollItemMod>(const CAbstractEdListElement&, std::int16_t);
