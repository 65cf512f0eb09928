#pragma once
// Switches paystubs online (SRK) on at the account service without asking the user, once for each company.
#include "api.h"
#include "webservices/ewssoaprequestsutil.h"

class PAYROLL_API EnableSrkViaSoapRequest : public EWSSoapRequestsUtil {
public:
    // The entry name is the access point of the tracking lines, and a remote switch that must be on. Returns true only
    // if this call has added the service; one that was active already is stored in the service record.
    bool AutoEnableSrkRequest(Util::TString entryName) override;
    bool CanMakeSOAPCall(const Util::TString& entryName) const override;
    void TrackingEWSSoapRequests(Util::TString accessPoint, Util::TString realmId, Util::TString userAction,
                                 Util::TString success, Util::TString message,
                                 Util::TString responseCode) const override;
};
