#pragma once
// The web pages of the provider's offers beyond payroll: their addresses from the services catalogue, and the ways to
// open them. An address can hold company data, so none is logged.
#include "api.h"
#include "host/corekit/tstring.h"
#include "service/servicelevel.h"
#include "service/servicesguide.h"

#include <cstdint>
#include <string>

class PAYROLL_API BPIPDMgr {
public:
    // Returns false, and leaves `url` alone, if the catalogue has no address for the page.
    bool GetBeyondPayrollUrl(BPUrlType page, std::string& url) const;
    // Appends the page's encoded pairs, personal ones included, as far as they fit into 2,047 characters. Returns false
    // if the catalogue lists none.
    bool GetBeyondPayrollParam(const EmployeeManagement::ServiceLevel& level, BPUrlType page,
                               std::string& parameters) const;

    // Both return S_OK, or E_FAIL for an address that is not https. `options` are further arguments of the host's
    // browser command. `postData` is sent only from an own window; E_FAIL also means that it was not created.
    std::int32_t LaunchBrowser(const Util::TString& url, const Util::TString& options, const Util::TString& postData,
                               bool ownWindow) const;
    std::int32_t LaunchCEFBrowser(const Util::TString& url) const; // the host's embedded browser
};
