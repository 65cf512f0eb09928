#pragma once
// Fills the record that identifies the application and the company in every request to the e-file engine.
#include "api.h"
#include "host/filingbridge/eferecords.h"

namespace EFP {

class PAYROLL_API EFPServiceCredentials {
public:
    virtual ~EFPServiceCredentials() = default;
    HRESULT SetData(IEFPServiceCredentialsAdapter& credentials) const;
};

} // namespace EFP
