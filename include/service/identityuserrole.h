#pragma once
// Who is signed in at the cloud identity, and what that user is in a company's realm. Without the cloud bridge nobody
// is signed in.
#include "api.h"
#include "host/corekit/tstring.h"

class PAYROLL_API IdentityUserRole {
public:
    static IdentityUserRole& GetInstance();

    Util::TString GetIAMUserId() const; // "" = nobody
    bool IsUserCompanyAdminOfRealm(const Util::TString& realm) const;
    bool IsUserEmployeeOfRealm(const Util::TString& realm) const;
    bool IsUserMasterAdminOfRealm(const Util::TString& realm) const;
    bool IsUserPartOfRealm(const Util::TString& realm) const;
};
