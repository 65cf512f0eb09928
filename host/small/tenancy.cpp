#include "host/small/tenancy.h"

#include "host/windows/libraries.h"

void RegisterTenancy(std::uint8_t legacyRealm) {
    LibraryTable::Set<std::uint8_t()>("tenancy.dll", "CheckForLegacyRealm", [legacyRealm] { return legacyRealm; });
}
