#include "service/subscriptionbrowser.h"

#include "foundation/addresses.h"
#include "host/commandhub/arguments.h"
#include "host/wageassets/resources.h"
#include "host/windows/webaddress.h"
#include "resources/texts/servicepages.h"
#include "service/featurestatuschange.h"

#include <algorithm>
#include <string_view>

namespace {

constexpr std::uint32_t windowStyle = 0x4007F31;
constexpr std::int32_t windowPosition = 11;

void TakeResult(SubscriptionTag& record, const std::string& pairs) {
    constexpr std::size_t maxReturnedText = 2000;
    const CArguments arguments(pairs);
    if (ProcessSignupRespArgumentsV2(arguments) != 0) return;
    record.returnedText = pairs.substr(0, maxReturnedText);
    record.returned = true;
    arguments.GetInt("NextAction", &record.nextAction);
}

bool MayHandDataBack(const SubscriptionTag& record, const VXWebBrowser& window) {
    const std::string server = HttpsServerOf(window.GetAddress());
    return !server.empty() && std::ranges::find(record.servers, server) != record.servers.end();
}

} // namespace

// A page may go to https addresses only, so it cannot run a command of the host.
std::int32_t OnServicePageEvent(std::int32_t event, const std::string& text, VXWebBrowser* window) {
    constexpr std::string_view resultPrefix = "vxw:payroll_page_result?";
    if (event != BrowserEvent::Navigate || IsSecureAddress(text)) return BrowserReply::Continue;
    auto* const record = static_cast<SubscriptionTag*>(window->RefCon());
    if (record && text.starts_with(resultPrefix) && MayHandDataBack(*record, *window)) {
        TakeResult(*record, text.substr(resultPrefix.size()));
        window->Close();
    }
    return BrowserReply::Refuse;
}

SubscriptionBrowser::SubscriptionBrowser()
    : VXWebBrowser(GetVXPInstance(), windowStyle, OnServicePageEvent, 0, windowPosition, false) {}

void SubscriptionBrowser::ShowModal(SubscriptionTag& record, const std::string& url, const std::string& postData) {
    auto* const window = new SubscriptionBrowser;
    if (!window) return;
    window->SetRefCon(&record);
    window->SetTarget("PayrollSignupSubscriptionWebBrowser");
    window->SetTitle(ResourceText(text::ServicePageTitle));
    if (window->StartBrowsing("", AnySize, AnySize, 0, 0, 0) == S_OK) window->NavigateEx(url, "", postData);
    window->ModalLoop();
}
