#pragma once
// The user who is signed in to the cloud identity service, and that user's roles in a company's realm. Without the
// cloud bridge no user is signed in.
#include "api.h"
#include "host/corekit/tstring.h"

class PAYROLL_API IdentityUserRole {
public:
    static IdentityUserRole& GetInstance();

    Util::TString GetIAMUserId() const; // "" if no user is signed in
    bool IsUserCompanyAdminOfRealm(const Util::TString& realm) const;
    bool IsUserEmployeeOfRealm(const Util::TString& realm) const;
    bool IsUserMasterAdminOfRealm(const Util::TString& realm) const;
    bool IsUserPartOfRealm(const Util::TString& realm) const;
};
