#pragma once
// Opens pages of the payroll service in the host's embedded browser.
#include "host/corekit/tstring.h"

struct SubscriptionTag;

class CEFBrowserHandle {
public:
    static CEFBrowserHandle* Instance() {
        static CEFBrowserHandle handle;
        return &handle;
    }
    void ExecuteCEF(SubscriptionTag* /*record*/, const Util::TString& /*url*/, const Util::TString& /*postData*/) {}
};
