#pragma once
// The user who is signed in to the cloud identity service, and that user's roles in a company's realm. Without the
// cloud bridge no user is signed in.
#include "api.h"
#include "host/corekit/tstring.h"
#include "service/servicelevel.h"

#include <string>

class PAYROLL_API IdentityUserRole {
public:
    static IdentityUserRole& GetInstance();

    Util::TString GetIAMUserId() const; // "" if no user is signed in
    bool IsUserCompanyAdminOfRealm(const Util::TString& realm) const;
    bool IsUserEmployeeOfRealm(const Util::TString& realm) const;
    bool IsUserMasterAdminOfRealm(const Util::TString& realm) const;
    bool IsUserPartOfRealm(const Util::TString& realm) const;
};

// Hosts name this class, which has neither data nor operations.
class PAYROLL_API ZURGrantCRUDHelper {};

// The parameters with which the cloud bridge synchronises the company's features.
class PAYROLL_API FeaturesSyncMgr {
public:
    // Appends the encoded pairs of the catalogue's list under that section and key. Returns false if there is no such
    // list. The values are those of the company's own service level, whatever level is passed.
    static bool GetParams(const EmployeeManagement::ServiceLevel&, const Util::TString& section,
                          const Util::TString& key, std::string& out);
};
