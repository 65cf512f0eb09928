#pragma once
// The base of the clients of the provider's account service (EWS). It has the service's three operations: query the
// company's account, write the company's realm ID into it, and add paystubs online (SRK). The derived classes decide
// when they run. Realm ID, authorization and address are read once, on construction.
#include "api.h"
#include "host/corekit/tstring.h"

class SoapRequestHandler;

class PAYROLL_API EWSSoapRequestsUtil {
public:
    EWSSoapRequestsUtil();
    EWSSoapRequestsUtil(const EWSSoapRequestsUtil&) = default;
    EWSSoapRequestsUtil& operator=(const EWSSoapRequestsUtil&) = default;
    virtual ~EWSSoapRequestsUtil() = default;

    virtual bool AutoEnableSrkRequest(Util::TString entryName) = 0;
    // True if the open company has a healthy realm, the one that it had on construction, and the computer is online.
    virtual bool CanMakeSOAPCall(const Util::TString& entryName) const;
    virtual void TrackingEWSSoapRequests(Util::TString accessPoint, Util::TString realmId, Util::TString userAction,
                                         Util::TString success, Util::TString message,
                                         Util::TString responseCode) const;
    // Whether the provider has added paystubs online, but is not yet known to have switched them on.
    static bool IsSrkStatusMissing();

protected:
    // True if a reply arrived, whatever its code; otherwise `reply` is unchanged.
    bool GetQueryAccountDetailsFromEWS(SoapRequestHandler& reply);
    // Repeats the contact data of the query's reply, so it sends nothing if the query was refused and brought none.
    bool UpdateRealm(SoapRequestHandler& queryReply);
    bool AddSRKServiceAndSyncWithDT();
    // While the status of the service that was added is missing, the provider is asked for it once a day.
    static bool MayAskForSrkStatus();
    static void NoteSrkStatus(); // that it is missing today, or no longer
    // Stores both statuses in the service record, unless one is empty. Returns false if they cannot be stored.
    bool SyncSrkCloudV2Status(const Util::TString& srkStatus, const Util::TString& cloudStatus);

    Util::TString m_realmID;
    Util::TString m_oAuth2Header; // a secret
    Util::TString m_soapEnvelopeHead;
    Util::TString m_defaultEwsUrl;
    Util::TString m_ewsUrl;

private:
    void QueryAccountSoapRequestSetup(Util::TString& url, Util::TString& headers, Util::TString& body);
    void AddServiceSoapRequestSetup(Util::TString& url, Util::TString& headers, Util::TString& body) const;
    void UpdateAccountSoapRequestSetup(SoapRequestHandler& queryReply, Util::TString& url, Util::TString& headers,
                                       Util::TString& body);
    bool SyncAddServiceSrkCloudV2Status(SoapRequestHandler& reply);
};
