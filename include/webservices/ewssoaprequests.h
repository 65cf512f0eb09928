#pragma once
// The client of the account service that the host uses around the pages of its 401(k) provider. It gives the service
// the company's realm ID, and enables the employee portal by adding paystubs online (SRK).
#include "api.h"
#include "webservices/ewssoaprequestsutil.h"

class PAYROLL_API EWSSoapRequests : public EWSSoapRequestsUtil {
public:
    EWSSoapRequests();

    // Returns true if the service was added or was active already. A company without a legal address gets the mailing
    // address of its account. The entry name is not used.
    bool AutoEnableSrkRequest(Util::TString entryName) override;
    bool CanMakeSOAPCall(const Util::TString& entryName) const override;
    void TrackingEWSSoapRequests(Util::TString accessPoint, Util::TString realmId, Util::TString userAction,
                                 Util::TString success, Util::TString message,
                                 Util::TString responseCode) const override;

    bool CanUpdateRealm() const;
    bool UpdateRealmInPSP(); // true if the account has the company's realm ID afterwards

private:
    bool SyncLegalAddressFromPSP(SoapRequestHandler& queryReply) const; // true if the address is complete afterwards
    void Track(const char* userAction) const;

    Util::TString m_subscriptionType;
    Util::TString m_ddStatus;
};
