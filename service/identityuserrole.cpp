#include "service/identityuserrole.h"

#include "host/companysettings/dynamicprefs.h"
#include "host/corekit/log.h"
#include "host/corekit/status.h"
#include "host/hostbase/payloads.h"
#include "host/hostbase/product.h"
#include "service/cloudbridge.h"
#include "service/derozurirav.h"
#include "service/servicesurlbuilder.h"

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

// Records in the file of an earlier version that it has payroll support. It never objects to the update.
class ApproveFileOpenBeforeUpdateHandler : public Approve<ApproveFileOpenBeforeUpdate> {
    void OnApprove(Util::Status& result, const ApproveFileOpenBeforeUpdate& file) override {
        constexpr std::int32_t firstWithSupport = 21;
        const std::int32_t version = file.GetMajorVersion();
        if (version >= firstWithSupport && version < GetCurrentSystemVersion().major &&
            !GetPPayrollDynPrefs()->SetPAYSUP(1))
            Log::Error("The payroll preference PAYSUP could not be stored");
        result = Util::Status::GetSucceeded();
    }
};
ApproveFileOpenBeforeUpdateHandler approvalHandler;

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

bool FeaturesSyncMgr::GetParams(const EmployeeManagement::ServiceLevel&, const Util::TString& section,
                                const Util::TString& key, std::string& out) {
    using namespace EmployeeManagement;
    const CatalogueParams params = ServicesGuide::GetESGParams(section, key);
    if (params.empty()) return false;
    const ClassicPayrollService* const record = CachedClassicServiceRecord();
    const ServiceLevel level = record ? record->GetServiceLevel() : ServiceLevel();
    std::string text;
    for (const auto& [name, value] : UrlBuilder::GetRequestPairs(level, RequestFeatureSync, params))
        AppendRequestParam(text, name.c_str(), value.c_str());
    out += text;
    return true;
}
