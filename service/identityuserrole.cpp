#include "service/identityuserrole.h"

#include "foundation/cloudbridge.h"
#include "host/corekit/log.h"

namespace {

// `question` is how the log names it.
bool AskRole(const char* entry, const char* question, const Util::TString& realm) {
    try {
        return AskRealmRole(entry, realm);
    } catch (...) {
        Log::Exception("IdentityUserRole::%s - Error while checking user %s given realm=%s with exception=%s",
                       "IdentityUserRole::%s - Error while checking user %s given realm=%s", entry, question, realm);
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
    return AskRole("IsUserCompanyAdminOfRealm", "company admin of", realm);
}
bool IdentityUserRole::IsUserEmployeeOfRealm(const Util::TString& realm) const {
    return AskRole("IsUserEmployeeOfRealm", "employee of", realm);
}
bool IdentityUserRole::IsUserMasterAdminOfRealm(const Util::TString& realm) const {
    return AskRole("IsUserMasterAdminOfRealm", "master admin of", realm);
}
bool IdentityUserRole::IsUserPartOfRealm(const Util::TString& realm) const {
    return AskRole("IsUserPartOfRealm", "as Part of", realm);
}
