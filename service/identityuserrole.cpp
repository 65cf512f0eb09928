#include "service/identityuserrole.h"

#include "foundation/cloudbridge.h"
#include "host/corekit/log.h"

namespace {

// `role` is the role's name in the log.
bool HasRole(const char* entry, const char* role, const Util::TString& realm) {
    try {
        return HasRealmRole(entry, realm);
    } catch (...) {
        Log::Exception("IdentityUserRole::%s - Error while checking user %s given realm=%s with exception=%s",
                       "IdentityUserRole::%s - Error while checking user %s given realm=%s", entry, role, realm);
    }
    return false;
}

} // namespace

IdentityUserRole& IdentityUserRole::GetInstance() {
    static IdentityUserRole role;
    return role;
}

Util::TString IdentityUserRole::GetIAMUserId() const {
    constexpr char failed[] = "IdentityUserRole::GetIAMUserId - Error while checking user id if user is hydrated";
    Util::TString id;
    try {
        CallBridge<const char*()>("GetIAMUserId", [&](const auto& entry) { id = entry(); });
    } catch (...) {
        Log::Exception("%s exception=%s", "%s", failed);
    }
    return id;
}

bool IdentityUserRole::IsUserCompanyAdminOfRealm(const Util::TString& realm) const {
    return HasRole("IsUserCompanyAdminOfRealm", "company admin of", realm);
}
bool IdentityUserRole::IsUserEmployeeOfRealm(const Util::TString& realm) const {
    return HasRole("IsUserEmployeeOfRealm", "employee of", realm);
}
bool IdentityUserRole::IsUserMasterAdminOfRealm(const Util::TString& realm) const {
    return HasRole("IsUserMasterAdminOfRealm", "master admin of", realm);
}
bool IdentityUserRole::IsUserPartOfRealm(const Util::TString& realm) const {
    return HasRole("IsUserPartOfRealm", "as Part of", realm);
}
