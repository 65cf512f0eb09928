#pragma once
// Gets a session from an external service that rates how far this computer can be trusted. The computer is identified
// by a device ID, which is stored in the data settings file.
#include "api.h"
#include "host/corekit/tstring.h"

#include <string>

class PAYROLL_API RiskEngineService {
public:
    RiskEngineService();

    void GetKountSessionId(Util::TString& id); // leaves `id` unchanged on failure

private:
    bool GetKountUrl(Util::TString& url, Util::TString& merchant) const;
    std::string GetDeviceId() const; // created on first use

    Util::TString m_tokenName; // of the entry in the token store
    Util::TString m_section;   // of the device ID in the data settings file
    Util::TString m_key;
};

// For callers that look the function up by name. Copies the session ID, or "", into a buffer of 260 bytes.
extern "C" PAYROLL_API void getSessionId(char* id);
