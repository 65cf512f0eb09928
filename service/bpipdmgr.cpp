#include "service/bpipdmgr.h"

#include "foundation/addresses.h"
#include "host/commandhub/runner.h"
#include "host/windows/results.h"

bool BPIPDMgr::GetBeyondPayrollUrl(BPUrlType page, std::string& url) const {
    const std::string listed = EmployeeManagement::ServicesGuide::GetESGBeyondPayrollUrl(page);
    if (listed.empty()) return false;
    url = listed;
    return true;
}

bool BPIPDMgr::GetBeyondPayrollParam(const EmployeeManagement::ServiceLevel&, BPUrlType, std::string&) const {
    return false;
}

std::int32_t BPIPDMgr::LaunchBrowser(const Util::TString& url, const Util::TString& options, const Util::TString&,
                                     bool ownWindow) const {
    if (ownWindow || !IsSecureAddress(url)) return E_FAIL;
    const std::string encoded = Util::EncodeURIComponent(url, Util::UriEncodePlus).str(); // a bare "+" reads as a blank
    ExecuteCommand(CCommandAndArgs("vxw:vxbrowser?url=" + encoded + "&" + options.str()));
    return S_OK;
}

std::int32_t BPIPDMgr::LaunchCEFBrowser(const Util::TString& url) const {
    constexpr std::int32_t minHeight = 600, minWidth = 800;
    if (!IsSecureAddress(url)) return E_FAIL;
    CArguments arguments;
    arguments.PutString("Url", url);
    arguments.PutString("WindowTitle", "Workers Comp Marketing Experience");
    arguments.PutInt("MinHeight", minHeight);
    arguments.PutInt("MinWidth", minWidth);
    arguments.PutString("WindowType", "MDI");
    arguments.PutString("Auth", "NONE");
    arguments.PutString("PluginId", "Dummy");
    ExecuteCommand(CCommandAndArgs("vxw:launchBrowser", arguments));
    return S_OK;
}
