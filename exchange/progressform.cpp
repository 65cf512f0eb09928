// The progress form of an online session: its events, label and bar, and the exchange that runs inside it.
#include "exchange/historicalpaychecks.h"
#include "exchange/payprogd.h"
#include "host/corekit/log.h"
#include "host/corekit/scopedvalue.h"
#include "host/dialogkit/form.h"
#include "host/dialogkit/objects.h"
#include "host/dialogkit/waiting.h"
#include "host/hostshell/messages.h"
#include "host/ofxmodel/network.h"
#include "host/small/animctl.h"
#include "host/wageassets/resources.h"
#include "host/windows/clock.h"
#include "host/windows/screen.h"
#include "resources/forms.h"
#include "webservices/psppostprocesscontroller.h"

#include <string_view>
#include <utility>

namespace {

constexpr std::int16_t animationResource = 32308;
constexpr std::int32_t animationBitmap = 32309;
constexpr std::int32_t animationHeight = 95;
constexpr std::int32_t buttonFaceColor = 15; // for GetSysColor
constexpr std::size_t maxDescriptionLength = 199;
constexpr std::int64_t almostDone = 99; // the percentage of a transfer whose size is unknown

} // namespace

std::int32_t PSConnectionStartMsg::ProcessMsg() {
    if (PSSessionBase::_pSessionBase) PSSessionBase::_pSessionBase->RunInForm();
    return 0;
}

bool PSSessionBase::StartStatusDialog(bool showStatusMessage) {
    PSConnectionFormData data;
    EnableLogging(true);
    {
        const ScopedValue formData(m_formData, &data);
        if (!FormWinCreateHidden(
                GetVXPInstance(), form::ExchangeProgress::Id, PSConnectionFormProc, &data, WMFrontWindow(), m_hidden))
            SetStatus(PSStepBuildRequest, PSKindExchange, PSStatStarted);
    }

    if (showStatusMessage && !m_hidden) ShowStatusMessage();
    if (m_statusLog.GetErrorCode() == PSStatSuccess) NoteHistoricalPaychecksSent();
    PspPostprocessController::Instance()->ExecutePostprocessWorkflowIfReady();
    return data.runResult;
}

std::int64_t PSConnectionFormProc(FormWinTag* form, FormEventType event, FormObjTag*, std::int16_t, std::int64_t,
                                  std::int64_t) {
    PSSessionBase* const session = PSSessionBase::_pSessionBase;
    if (!session || !session->m_formData) {
        Log::CheckFailed("_pSessionBase");
        return 0;
    }
    PSConnectionFormData& data = *session->m_formData;
    switch (event) {
    case FormEvent::Build: session->BuildForm(form); break;
    case FormEvent::Press: session->CancelFromForm(); break;
    case FormEvent::Idle:
        if (!std::exchange(data.started, true)) new PSConnectionStartMsg;
        break;
    case FormEvent::Last:
        if (data.bitmap) DeleteObject(std::exchange(data.bitmap, 0));
        session->m_form = nullptr;
        session->m_animation = 0;
        break;
    }
    return 0;
}

void PSSessionBase::BuildForm(FormWinTag* form) {
    const bool hidden = m_hidden;
    PSConnectionFormData& data = *m_formData;
    data.window = FormWinGetWindow(form);
    data.bitmap = LoadImageA(GetVXPInstance(), animationBitmap);
    data.animation = CA_CreateAnimationCtl(data.window, animationResource);
    CA_InitAnimationCtlMoved(data.animation, data.bitmap, 3, GetSysColor(buttonFaceColor), 1, -40, 6);

    const Rect area = ObjBounds({form, form::ExchangeProgress::Animation});
    const std::int32_t width = CA_GetAnimationWidth(data.animation);
    const std::int32_t spareWidth = area.right - area.left - width;
    const std::int32_t left = area.left + (spareWidth > 1 ? spareWidth / 2 : 0);
    SetWindowPos(data.animation, {left, area.top, left + width, area.top + animationHeight}, showWindowFlag);

    ResetProgressBar();
    m_form = form;
    m_animation = data.animation;
    SetWindowTitle();
    m_hidden = hidden; // setting the title may have cleared the flag
    if (m_hidden) DisableCancel();
}

void PSSessionBase::CancelFromForm() {
    if (!m_formData->running) return;
    CA_SetAnimationState(m_animation, AnimationEnded);
    AbortRequest();
    m_formData->running = false;
}

void PSSessionBase::RunInForm() {
    if (!m_formData || !m_formData->started) return; // the form that posted the message has closed
    m_formData->running = true;
    SetStartTransDesc();
    ForceRedraw();
    CA_SetAnimationState(m_animation, AnimationStart);
    // If the session throws, the form must still close, and the status must not remain that of an earlier successful
    // step.
    try {
        m_formData->runResult = RunSession();
    } catch (...) {
        Log::UnexpectedError("RunSession");
        SetStatus(PSStepProcessResponses, PSKindExchange, PSStatNotProcessed);
    }
    if (m_connection) m_connection->EndConnection();
    SetEndTransDesc();
    CA_SetAnimationState(m_animation, AnimationEnded);
    m_formData->running = false;
    FormWinClose(m_form, 1, 0);
    WaitForWindowsToClose();
}

// --- title and label

void PSSessionBase::CheckTimeoutForHiddenProgressDialog() {
    if (!m_hidden || Clock::Seconds() - m_startTime <= m_delayWaitTime) return;
    if (m_formData) ShowWindow(m_formData->window, showNormal);
    m_hidden = false;
}

void PSSessionBase::SetFormTitle(const char* title) {
    CheckTimeoutForHiddenProgressDialog();
    FormWinSetTitle(m_form, title);
}

void PSSessionBase::SetTransactionDesc(const char* text) {
    m_description = TruncateToBytes(text, maxDescriptionLength);
    ShowDescriptionAndStatus();
}

void PSSessionBase::ShowDescriptionAndStatus() {
    if (!m_form || m_description.empty()) return;
    CheckTimeoutForHiddenProgressDialog();
    ObjSetText({m_form, form::ExchangeProgress::Description}, m_description + "...");
}

void PSSessionBase::ForceRedraw() {
    if (m_formData) UpdateWindow(m_formData->window);
}

// --- progress

void PSSessionBase::ShowProcessingPercent(const char* text, std::int32_t percent) {
    CheckTimeoutForHiddenProgressDialog();
    SetTransactionDesc(text);
    CA_SetAnimationState(m_animation, AnimationBusy);
    UpdateProgressBar(static_cast<std::int16_t>(percent));
}

void PSSessionBase::HideProgressPercent(const char* text) {
    SetTransactionDesc(text);
    CA_SetAnimationState(m_animation, AnimationBusy);
    HideProgressPercent();
}

void PSSessionBase::HideProgressPercent() {
    if (!m_formData) return;
    ObjHide({m_form, form::ExchangeProgress::Bar});
    m_formData->progressShown = false;
}

void PSSessionBase::SetBytesSoFar(std::int64_t soFar, std::int64_t total, bool reset) {
    CheckTimeoutForHiddenProgressDialog();
    if (reset || m_bytesTotal > total) ResetProgressBar();
    if (reset) m_bytesSoFar = m_bytesTotal = 0;
    if (soFar == m_bytesSoFar && total == m_bytesTotal) return;
    m_bytesSoFar = static_cast<std::int32_t>(soFar);
    m_bytesTotal = static_cast<std::int32_t>(total);
    const std::int64_t percent = total != 0 ? soFar * 100 / total : soFar < 1 ? 0 : almostDone;
    UpdateProgressBar(static_cast<std::int16_t>(percent));
}

void PSSessionBase::ResetProgressBar() {
    if (!m_formData) return;
    PSConnectionFormData& data = *m_formData;
    if (data.progressShown) {
        ObjMessage({m_form, form::ExchangeProgress::Bar}, ObjectMessage::SetProgress, 0);
        if (data.lastPercent != 0) {
            if (data.lastRedrawPercent != 0) ForceRedraw();
            else ObjRefresh({m_form, form::ExchangeProgress::Bar});
            data.lastRedrawPercent = 0;
        }
    }
    data.lastPercent = 0;
}

// The whole window is redrawn only at every second percent, because that is much slower than drawing the bar.
void PSSessionBase::UpdateProgressBar(std::int16_t percent) {
    if (!m_formData) return;
    PSConnectionFormData& data = *m_formData;
    if (!data.progressShown) {
        data.lastPercent = percent;
        if (percent < 1) return;
        ObjShow({m_form, form::ExchangeProgress::Bar});
        data.progressShown = true;
        return;
    }
    ObjMessage({m_form, form::ExchangeProgress::Bar}, ObjectMessage::SetProgress, percent);
    if (percent == data.lastPercent) return;
    const std::int32_t since = percent - data.lastRedrawPercent;
    if ((percent % 2 != 0 && since < 2) || since == 0) {
        ObjRefresh({m_form, form::ExchangeProgress::Bar});
    } else {
        ForceRedraw();
        data.lastRedrawPercent = percent;
    }
    data.lastPercent = percent;
}

// --- cancel

bool PSSessionBase::DisableCancel() {
    if (m_cancelled) return false;
    ObjDisable({m_form, FormButton::Cancel});
    return true;
}
