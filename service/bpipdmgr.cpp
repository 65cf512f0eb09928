#include "service/bpipdmgr.h"

#include "foundation/addresses.h"
#include "host/commandhub/runner.h"
#include "host/dialogkit/waiting.h"
#include "host/wageassets/resources.h"
#include "host/webpane/browser.h"
#include "host/windows/results.h"
#include "service/servicesurlbuilder.h"

namespace {

constexpr std::int32_t pageWidth = 800, pageHeight = 600;

// The window opens a little below and to the right of the front window.
void PlaceNearFrontWindow(VXWebBrowser& window) {
    constexpr std::int32_t textUnits = 10;
    Rect front;
    if (WMFrontWindow(front) == 0) return window.SetStartingScreenOffset(window.AnyOffset, window.AnyOffset);
    const Size unit = GetFontMetricsPlain();
    window.SetStartingScreenOffset(front.left + textUnits * unit.width, front.top + textUnits * unit.height);
}

std::int32_t PostInOwnWindow(const std::string& url, const std::string& postData) {
    constexpr std::uint32_t style = 0x4010;
    auto* const window = new VXWebBrowser(GetVXWinInstance(), style, nullptr, 0, 0, false);
    if (!window) return E_FAIL;
    PlaceNearFrontWindow(*window);
    window->StartBrowsing(url, pageWidth, pageHeight, 1, 1, 0);
    window->NavigateEx(url, "Content-type: application/x-www-form-urlencoded\n\n", postData);
    return S_OK;
}

} // namespace

bool BPIPDMgr::GetBeyondPayrollUrl(BPUrlType page, std::string& url) const {
    const std::string listed = EmployeeManagement::ServicesGuide::GetESGBeyondPayrollUrl(page);
    if (listed.empty()) return false;
    url = listed;
    return true;
}

bool BPIPDMgr::GetBeyondPayrollParam(const EmployeeManagement::ServiceLevel& level, BPUrlType page,
                                     std::string& parameters) const {
    using namespace EmployeeManagement;
    const CatalogueParams listed = ServicesGuide::GetESGBeyondPayrollParams(page);
    char text[maxRequestParamsLength + 1] = "";
    for (const auto& [name, value] : UrlBuilder::GetRequestPairs(level, RequestNone, listed))
        AppendRequestParam(text, name.c_str(), value.c_str(), text[0] != '\0');
    parameters += text;
    return !listed.empty();
}

std::int32_t BPIPDMgr::LaunchBrowser(const Util::TString& url, const Util::TString& options,
                                     const Util::TString& postData, bool ownWindow) const {
    if (!IsSecureAddress(url)) return E_FAIL;
    if (ownWindow) return PostInOwnWindow(url, postData);
    const std::string encoded = Util::EncodeURIComponent(url, Util::UriEncodePlus).str(); // a bare "+" reads as a blank
    ExecuteCommand(CCommandAndArgs("vxw:vxbrowser?url=" + encoded + "&" + options.str()));
    return S_OK;
}

std::int32_t BPIPDMgr::LaunchCEFBrowser(const Util::TString& url) const {
    if (!IsSecureAddress(url)) return E_FAIL;
    CArguments arguments;
    arguments.PutString("Url", url);
    arguments.PutString("WindowTitle", "Workers Comp Marketing Experience");
    arguments.PutInt("MinHeight", pageHeight);
    arguments.PutInt("MinWidth", pageWidth);
    arguments.PutString("WindowType", "MDI");
    arguments.PutString("Auth", "NONE");
    arguments.PutString("PluginId", "Dummy");
    ExecuteCommand(CCommandAndArgs("vxw:launchBrowser", arguments));
    return S_OK;
}
