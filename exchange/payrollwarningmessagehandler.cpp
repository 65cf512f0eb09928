#include "exchange/payrollwarningmessagehandler.h"

#include "host/corekit/folders.h"
#include "host/corekit/format.h"
#include "host/corekit/text.h"
#include "host/dialogkit/messages.h"
#include "host/hostbase/files.h"
#include "host/small/statereset.h"
#include "host/wageassets/resources.h"
#include "host/webpane/browser.h"
#include "host/windows/screen.h"
#include "resources/texts/serverwarnings.h"

namespace {

std::string warningContent;

bool IsWebAddress(const std::string& address) {
    return Util::FindString(address, "http://", 0, Util::CaseIgnored) == 0 ||
           Util::FindString(address, "https://", 0, Util::CaseIgnored) == 0;
}

bool IsFileAt(const std::string& address, const std::string& path) {
    return Util::CompareStrings(address, path, Util::CaseIgnored) == 0;
}

std::int32_t WarningBrowserCallback(const std::string& path, std::int32_t event, const std::string& text,
                                    VXWebBrowser* browser) {
    switch (event) {
    case BrowserEvent::Closing: return BrowserReply::GaveUp;
    case BrowserEvent::Navigate:
        if (Util::FindString(text, "vxw:print_warning_html") >= 0) {
            browser->HandleWndMsg(VXWebBrowser::CommandMessage, VXWebBrowser::PrintCommand, 0);
            return BrowserReply::Refuse;
        }
        return IsWebAddress(text) || IsFileAt(text, path) ? BrowserReply::Continue : BrowserReply::Refuse;
    case BrowserEvent::DocumentReady:
        // A web page that a link led to must not get the warning.
        if (!IsFileAt(browser->GetAddress(), path)) return BrowserReply::Continue;
        if (SUCCEEDED(PayrollWarningMessageHandler::EmbedContentInBrowser(browser))) return BrowserReply::Continue;
        PayrollWarningMessageHandler::WarnUserOfError();
        return BrowserReply::GaveUp;
    default: return BrowserReply::Continue;
    }
}

} // namespace

void PayrollWarningMessageHandler::ShowMessage(const Util::TString& content) {
    constexpr std::uint32_t style = 0x40007F00;
    constexpr std::int32_t position = 25;
    warningContent = Util::XMLDecode(content).str();
    const std::string path = GetLocationOrCreateTempFile();
    if (path.empty()) return WarnUserOfError();
    const BrowserCallback callback = [path](std::int32_t event, const std::string& text, VXWebBrowser* browser) {
        return WarningBrowserCallback(path, event, text, browser);
    };
    auto* const browser = new VXWebBrowser(GetVXPInstance(), style, callback, 0, position, false); // the host owns it
    const Size desktop = DesktopSize();
    if (!browser || browser->StartBrowsing(path, desktop.width / 2, desktop.height / 2, 1, 0, 0) != S_OK)
        WarnUserOfError();
}

HRESULT PayrollWarningMessageHandler::EmbedContentInBrowser(VXWebBrowser* browser) {
    HtmlDocument* document = nullptr;
    const HRESULT result = browser ? browser->GetHTMLDocument(document) : E_POINTER;
    if (FAILED(result)) return result;
    return document ? document->write(warningContent.c_str()) : E_FAIL;
}

void PayrollWarningMessageHandler::WarnUserOfError() {
    VXWarnMsgO({HERE}, Util::FormatText(ResourceText(text::WarningFileUnusable).c_str(), GetWarningMsgFileLocation()));
}

std::string PayrollWarningMessageHandler::GetLocationOrCreateTempFile() {
    const std::string path = GetWarningMsgFileLocation() + "WarningMsg.html";
    return FileExists(path) || CreateWarningMsgFile(path) ? path : "";
}

bool PayrollWarningMessageHandler::CreateWarningMsgFile(const std::string& path) {
    constexpr std::int32_t fileType = 2;
    GlueFSSpecTag file;
    return GlueMakeStartupFSSpec(path.c_str(), file) == 0 && GlueCreate(file, fileType) == 0;
}

bool PayrollWarningMessageHandler::FileExists(const std::string& path) { return GFileExists(path.c_str()) != 0; }

std::string PayrollWarningMessageHandler::GetWarningMsgFileLocation() {
    return Util::ReDirectFile::GetReDirectFileInstance().GetDirectoryFromId(Util::ReDirectFile::Components).str() +
           "Components\\Payroll\\";
}

const StateReset stateReset([] { warningContent.clear(); });
