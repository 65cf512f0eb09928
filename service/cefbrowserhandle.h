#pragma once
// Opens pages of the payroll service in the host's embedded browser.
#include "host/corekit/tstring.h"

struct SubscriptionTag;

class CEFBrowserHandle {
public:
    static CEFBrowserHandle* Instance();

    // Returns when the page has closed. Only an https address is opened. Without a record nothing is handed back.
    void ExecuteCEF(SubscriptionTag* record, Util::TString url, Util::TString postData);
    SubscriptionTag* GetRecord() const { return m_record; } // of the page that is open

private:
    SubscriptionTag* m_record = nullptr;
};
