#include "service/cefbrowserhandle.h"

#include "foundation/addresses.h"
#include "foundation/payrolltracking.h"
#include "host/corekit/log.h"
#include "host/corekit/scopedvalue.h"
#include "host/hostbase/switches.h"
#include "host/webpane/browserbuilder.h"
#include "service/subscriptionbrowser.h"

namespace {

void AddPageWorkflow(AppShellBrowserBuilder& builder) {
    constexpr char line[] = "EVENT=IE2CEF_PTC,ACTION=PTCWORKFLOW,TYPE=,PARAMS=";
    builder.SetStringArgument("DisableBrowserCloseAfterDownload", "y");
    builder.SetStringArgument("PassWindowOpener", "y");
    builder.SetStringArgument("PassSessionContext", "y");
    TrackPayrollEvent(payrollCategory, line);
    Log::Trace("%s", line);
}

} // namespace

CEFBrowserHandle* CEFBrowserHandle::Instance() {
    static CEFBrowserHandle handle;
    return &handle;
}

void CEFBrowserHandle::ExecuteCEF(SubscriptionTag* record, Util::TString url, Util::TString postData) {
    if (!IsSecureAddress(url)) return Log::Error("ExecuteCEF: The page was not opened, since it is not an https page.");
    AppShellBrowserBuilder builder;
    builder.SetStringArgument("HEIGHT", "800");
    builder.SetStringArgument("WIDTH", "1000");
    builder.SetStringArgument("HideURL", "y");
    builder.SetStringArgument("showtoolbar", "n");
    builder.SetStringArgument("modal", "y");
    builder.SetStringArgument("postData", postData);
    builder.SetStringArgument("url", url);
    if (KillSwitchHelper::getInstance().GetKeyValueFromIniOrDCE("PayrollIEToCEF", "isPTCCEFEnabled") == "1")
        AddPageWorkflow(builder);
    if (record) {
        builder.RegisterBrowserCallback(OnServicePageEvent);
        builder.SetRefCon(record);
    }
    const ScopedValue open(m_record, record ? record : m_record);
    builder.LaunchBrowser();
}
