#pragma once
// The session of an outside service that judges how far this computer can be trusted. The computer has a number of its
// own there, which the data settings file keeps.
#include "api.h"
#include "host/corekit/tstring.h"

#include <string>

class PAYROLL_API RiskEngineService {
public:
    RiskEngineService();

    void GetKountSessionId(Util::TString& id); // left as it is when none could be had

private:
    bool GetKountUrl(Util::TString& url, Util::TString& merchant) const;
    std::string GetDeviceId() const; // made on first use

    Util::TString m_tokenName; // of the entry in the token store
    Util::TString m_section;   // of the device's number in the data settings file
    Util::TString m_key;
};

// For callers that look it up by name: the session's ID, or "". The buffer takes 260 characters.
extern "C" PAYROLL_API void getSessionId(char* id);
