#include "webservices/psppostprocesscontroller.h"

#include "foundation/addresses.h"
#include "host/commandhub/runner.h"
#include "host/corekit/log.h"
#include "host/dialogkit/messages.h"
#include "host/dialogkit/waiting.h"
#include "host/small/statereset.h"
#include "resources/texts/aftersend.h"

namespace {

PspPostprocessController* instance = nullptr; // lives until the process ends

void ShowResult(MessageIconTypeTag icon, TextId message) {
    MessageContextContainer({HERE}).VXMSG_MessageO(
        {.owner = WMFrontWindow(), .icon = icon, .caption = text::AfterSendCaption, .buttons = {}, .text = message});
}

// The browser hides the address, so the user could not notice an insecure one.
void OpenPage(const Util::TString& url) {
    if (!IsSecureAddress(url)) {
        Log::Error("The page that follows the send was not opened: its address is not https.");
        return;
    }
    CArguments page;
    page.PutString("url", url);
    for (const char* option : {"showToolbar", "HideURL", "modal", "center"}) page.PutString(option, "y");
    page.PutString("browserSize", "fullClient");
    ExecuteCommand(CCommandAndArgs("vxw:vxbrowser", page));
}

} // namespace

PspPostprocessController* PspPostprocessController::Instance() {
    if (!instance) instance = new PspPostprocessController;
    return instance;
}

bool PspPostprocessController::SetDataSendResult(const CArguments& arguments, const VXCommandMap*) {
    m_resultCode = NoResult;
    arguments.GetInt("ResultCode", &m_resultCode);
    m_targetUrl = arguments.GetString("TargetUrl");
    if (m_resultCode > NoResult) m_ready = true;
    return m_ready;
}

bool PspPostprocessController::ExecutePostprocessWorkflowIfReady() {
    if (!m_ready) return false;
    switch (m_resultCode) {
    case Received: ShowResult(IconInformation, text::AfterSendReceived); break;
    case OneMoreStep:
        ShowResult(IconWarning, text::AfterSendOneMoreStep);
        OpenPage(m_targetUrl);
        break;
    case NotUsable: ShowResult(IconFailure, text::AfterSendNotUsable); break;
    default: break;
    }
    Reset();
    return true;
}

const StateReset stateReset([] {
    delete instance;
    instance = nullptr;
});
