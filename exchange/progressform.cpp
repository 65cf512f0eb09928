// The progress form of an online session: its own protocol, its label, its bar, and the exchange that runs in it.
#include "host/corekit/log.h"
#include "host/dialogkit/form.h"
#include "host/dialogkit/waiting.h"
#include "host/hostshell/messages.h"
#include "host/ofxmodel/network.h"
#include "host/small/animctl.h"
#include "host/storedsettings/dbpreferences.h"
#include "host/wageassets/resources.h"
#include "host/windows/clock.h"
#include "host/windows/screen.h"
#include "exchange/payprogd.h"
#include "foundation/unexpected.h"
#include "webservices/psppostprocesscontroller.h"

#include <string_view>
#include <utility>

namespace {

constexpr std::int16_t progressForm = 32303;
constexpr std::int16_t animationArea = 32304;
constexpr std::int16_t descriptionLabel = 32306;
constexpr std::int16_t progressBar = 32307;
constexpr std::int16_t animationResource = 32308;
constexpr std::int32_t animationBitmap = 32309;
constexpr std::int16_t cancelButton = 52;
constexpr std::int32_t setBarPosition = 18;
constexpr std::size_t descriptionRoom = 199;

// Points to something for a scope.
class Use {
public:
    Use(PSConnectionFormData*& pointer, PSConnectionFormData* data) : pointer_(pointer) { pointer_ = data; }
    ~Use() { pointer_ = nullptr; }
    Use(const Use&) = delete;
    Use& operator=(const Use&) = delete;

private:
    PSConnectionFormData*& pointer_;
};

// The paychecks of earlier years were sent along: that need not be done again.
void NoteHistoricalPaychecksSent() {
    constexpr char preference[] = "CLOUDDATA_MARKEDANDSENT";
    Util::TString sent;
    if (!DBPreferences::GetCompanyDBPreference(preference, sent).Succeeded() || sent != "FALSE") return;
    DBPreferences::SetCompanyDBPreference(preference, "TRUE");
    Util::GetOps().MessageFunctor(Util::LogTrace, 6, HERE)(
        "StartStatusDialog: Historical Paychecks sent successfully to PSP.");
}

} // namespace

// Runs the exchange once the form is up.
class PSConnectionStartMsg : public AppMsg {
public:
    std::int32_t ProcessMsg() override {
        if (PSSessionBase::_pSessionBase) PSSessionBase::_pSessionBase->RunInForm();
        return 0;
    }
};

bool PSSessionBase::StartStatusDialog(bool showStatusMessage) {
    PSConnectionFormData data;
    EnableLogging(true);
    {
        const Use use(formData_, &data);
        if (!FormWinCreateHidden(GetVXPInstance(), progressForm, PSConnectionFormProc, &data, WMFrontWindow(), hidden_))
            SetStatus(5, 12, PSStatStarted);
    }

    if (showStatusMessage && !hidden_) ShowStatusMessage();
    if (statusLog_.GetErrorCode() == PSStatSuccess) NoteHistoricalPaychecksSent();
    PspPostprocessController::Instance().ExecutePostprocessWorkflowIfReady();
    return data.runResult;
}

std::int64_t PSConnectionFormProc(FormWinTag* form, FormEventType event, FormObjTag*, std::int16_t, std::int64_t,
                                  std::int64_t) {
    PSSessionBase* const session = PSSessionBase::_pSessionBase;
    if (!session || !session->formData_) {
        Util::Ops::Verify("_pSessionBase", HERE);
        return 0;
    }
    PSConnectionFormData& data = *session->formData_;
    switch (event) {
    case FormEvent::Build: session->BuildForm(form); break;
    case FormEvent::Press: session->CancelFromForm(); break;
    case FormEvent::Idle:
        if (!std::exchange(data.started, true)) new PSConnectionStartMsg;
        break;
    case FormEvent::Last:
        if (data.bitmap) DeleteObject(std::exchange(data.bitmap, 0));
        session->form_ = nullptr;
        session->animation_ = 0;
        break;
    }
    return 0;
}

void PSSessionBase::BuildForm(FormWinTag* form) {
    const bool hidden = hidden_;
    PSConnectionFormData& data = *formData_;
    data.window = FormWinGetWindow(form);
    data.bitmap = LoadImageA(GetVXPInstance(), animationBitmap);
    data.animation = CA_CreateAnimationCtl(data.window, animationResource);
    CA_InitAnimationCtlMoved(data.animation, data.bitmap, 3, GetSysColor(15), 1, -40, 6);

    const Rect area = ObjBounds({form, animationArea});
    const std::int32_t width = CA_GetAnimationWidth(data.animation);
    const std::int32_t room = area.right - area.left - width;
    const std::int32_t left = area.left + (room > 1 ? room / 2 : 0);
    SetWindowPos(data.animation, {left, area.top, left + width, area.top + 95}, 0x40);

    ResetProgressBar();
    form_ = form;
    animation_ = data.animation;
    SetWindowTitle();
    hidden_ = hidden; // the title may have brought the form up
    if (hidden_) DisableCancel();
}

void PSSessionBase::CancelFromForm() {
    if (!formData_->running) return;
    CA_SetAnimationState(animation_, 5);
    AbortRequest();
    formData_->running = false;
}

void PSSessionBase::RunInForm() {
    if (!formData_ || !formData_->started) return; // the form that wanted this has gone
    formData_->running = true;
    SetStartTransDesc();
    ForceRedraw();
    CA_SetAnimationState(animation_, 1);
    // Whatever happens in there, the form must close, and a step that went well before must not be all that is told.
    bool ended = false;
    LogExceptions("RunSession", {HERE}, [&] {
        formData_->runResult = RunSession();
        ended = true;
    });
    if (!ended) SetStatus(7, 12, PSStatNotProcessed);
    if (connection_) connection_->EndConnection();
    SetEndTransDesc();
    CA_SetAnimationState(animation_, 5);
    formData_->running = false;
    FormWinClose(form_, 1, 0);
    WaitForWindowsToClose();
}

// --- title and label

void PSSessionBase::CheckTimeoutForHiddenProgressDialog() {
    if (!hidden_ || Clock::Seconds() - startTime_ <= delayWaitTime_) return;
    if (formData_) ShowWindow(formData_->window, 5);
    hidden_ = false;
}

void PSSessionBase::SetFormTitle(const char* title) {
    CheckTimeoutForHiddenProgressDialog();
    FormWinSetTitle(form_, title);
}

void PSSessionBase::SetTransactionDesc(const char* text) {
    description_ = std::string_view(text).substr(0, descriptionRoom);
    ShowDescriptionAndStatus();
}

void PSSessionBase::ShowDescriptionAndStatus() {
    if (!form_ || description_.empty()) return;
    CheckTimeoutForHiddenProgressDialog();
    ObjSetText({form_, descriptionLabel}, description_ + "...");
}

void PSSessionBase::ForceRedraw() {
    if (formData_) UpdateWindow(formData_->window);
}

// --- progress

void PSSessionBase::ShowProcessingPercent(const char* text, std::int32_t percent) {
    CheckTimeoutForHiddenProgressDialog();
    SetTransactionDesc(text);
    CA_SetAnimationState(animation_, 3);
    UpdateProgressBar(static_cast<std::int16_t>(percent));
}

void PSSessionBase::HideProgressPercent(const char* text) {
    SetTransactionDesc(text);
    CA_SetAnimationState(animation_, 3);
    HideProgressPercent();
}

void PSSessionBase::HideProgressPercent() {
    if (!formData_) return;
    ObjHide({form_, progressBar});
    formData_->progressShown = false;
}

void PSSessionBase::SetBytesSoFar(std::int64_t soFar, std::int64_t total, bool reset) {
    CheckTimeoutForHiddenProgressDialog();
    if (reset || bytesTotal_ > total) ResetProgressBar();
    if (reset) bytesSoFar_ = bytesTotal_ = 0;
    if (soFar == bytesSoFar_ && total == bytesTotal_) return;
    bytesSoFar_ = static_cast<std::int32_t>(soFar);
    bytesTotal_ = static_cast<std::int32_t>(total);
    const std::int64_t percent = total != 0 ? soFar * 100 / total : soFar < 1 ? 0 : 99;
    UpdateProgressBar(static_cast<std::int16_t>(percent));
}

void PSSessionBase::ResetProgressBar() {
    if (!formData_) return;
    PSConnectionFormData& data = *formData_;
    if (data.progressShown) {
        ObjMessage({form_, progressBar}, setBarPosition, 0);
        if (data.lastPercent != 0) {
            if (data.lastRedrawPercent != 0) ForceRedraw();
            else ObjRefresh({form_, progressBar});
            data.lastRedrawPercent = 0;
        }
    }
    data.lastPercent = 0;
}

// The whole window is drawn at every second step only: that takes much longer than the bar.
void PSSessionBase::UpdateProgressBar(std::int16_t percent) {
    if (!formData_) return;
    PSConnectionFormData& data = *formData_;
    if (!data.progressShown) {
        data.lastPercent = percent;
        if (percent < 1) return;
        ObjShow({form_, progressBar});
        data.progressShown = true;
        return;
    }
    ObjMessage({form_, progressBar}, setBarPosition, percent);
    if (percent == data.lastPercent) return;
    const std::int32_t since = percent - data.lastRedrawPercent;
    if ((percent % 2 != 0 && since < 2) || since == 0) {
        ObjRefresh({form_, progressBar});
    } else {
        ForceRedraw();
        data.lastRedrawPercent = percent;
    }
    data.lastPercent = percent;
}

// --- cancel

bool PSSessionBase::DisableCancel() {
    if (cancelled_) return false;
    ObjDisable({form_, cancelButton});
    return true;
}
