#pragma once
// One online connection to the payroll service, with the progress form in which the exchange runs. The form opens,
// a deferred message runs the exchange (RunSession) and closes the form; meanwhile the user can cancel.
//
// There is one session at a time. Callbacks of the network and the form's procedure find it in _pSessionBase.
#include "api.h"
#include "exchange/psstat.h"
#include "host/desk/types.h"
#include "host/dialogkit/form.h"
#include "host/hostshell/messages.h"
#include "host/ofxmodel/codes.h"

#include <cstdint>
#include <memory>
#include <string>

class OENetAccess;
class OENetRequest;

// The state of the progress form. It exists only while the form is open.
struct PSConnectionFormData {
    bool started = false; // the message that runs the exchange is posted
    bool running = false; // Cancel has an effect only while this is set
    bool runResult = false;
    bool progressShown = false;
    Window animation = 0;
    Window window = 0;
    std::uint32_t bitmap = 0;
    std::int16_t lastPercent = 0;
    std::int16_t lastRedrawPercent = 0; // of the whole window
};

class PAYROLL_API PSSessionBase {
public:
    PSSessionBase();
    // A copy refers to the same connection and owns nothing; it doesn't become the current session.
    PSSessionBase(const PSSessionBase& other);
    PSSessionBase& operator=(const PSSessionBase& other);
    virtual ~PSSessionBase();

    virtual void SetStartTransDesc() {}
    virtual void SetEndTransDesc() {}
    virtual void SetWindowTitle() {}
    virtual bool RunSession() = 0; // the exchange itself
    virtual void ShowStatusMessage() { m_statusLog.ShowStatusMessage(); }
    virtual bool GetSendingString(char* buffer, std::int32_t size);
    virtual bool GetProcessingString(char* buffer, std::int32_t size);

    // --- connection; both return null once the user has cancelled
    OENetAccess* InitConnection();
    OENetRequest* NewNetRequest();
    bool EndConnection();
    static void SessionCallback(OEOpCode op, void* a, void* b);

    // --- progress form
    bool StartStatusDialog(bool showStatusMessage); // runs the exchange and returns its result
    void UpdateSessionStatus(OEOpCode op, void* a, void* b);
    void SetTransactionDesc(const char* text); // at most 199 characters
    const std::string& GetTransactionDesc() const { return m_description; }
    void ShowDescriptionAndStatus();
    void ShowProcessingPercent(const char* text, std::int32_t percent);
    void HideProgressPercent(const char* text);
    void HideProgressPercent();
    void SetBytesSoFar(std::int64_t soFar, std::int64_t total, bool reset);
    void SetFormTitle(const char* title);
    void ForceRedraw();
    FormWinTag* GetFormWin() const { return m_form; }
    void SetFormWin(FormWinTag* form) { m_form = form; }
    void SetAnimCtrl(Window control) { m_animation = control; }
    void SetStartTime(std::int64_t seconds) { m_startTime = seconds; }
    std::int64_t GetDelayWaitTime() const { return m_delayWaitTime; }
    void SetDelayWaitTime(std::int64_t seconds) { m_delayWaitTime = seconds; } // how long a hidden form stays hidden
    bool GetProgressDialogHidden() const { return m_hidden; }
    void SetProgressDialogHidden(bool hidden) { m_hidden = hidden; }

    // --- cancel
    bool DidUserCancel() const { return m_cancelled; }
    bool AbortRequest();  // returns true if a running request was aborted
    bool DisableCancel(); // returns false if the user has already cancelled

    // --- status
    bool SetStatus(PSStatDesc desc, PSStatErrKind kind, PSStatErrCode code, const char* info = "",
                   const char* detail = "", const char* param = "") {
        return m_statusLog.SetStatus(desc, kind, code, info, detail, param);
    }
    void ClearStatus() { m_statusLog.Clear(); }
    void SetDD4VStatus(PSStatErrKind kind, PSStatErrCode code) { m_statusLog.SetDD4VStatus(kind, code); }
    void DisableMsgDisplay() { m_statusLog.SetMsgDisplayLevel(PSShowNothing); }
    void DisplayErrMsgOnly() { m_statusLog.SetMsgDisplayLevel(PSShowErrors); }
    void EnableLogging(bool on) { m_statusLog.EnableLogging(on); }
    PSStatusLog& GetPayStatusObj() { return m_statusLog; }
    static PSStatErrCode MapOEBuildToPSStat(OEBuildStatus status) { return PSStatusLog::MapOEBuildToPSStat(status); }
    static PSStatErrCode MapOENetToPSStat(OENetStatus status) { return PSStatusLog::MapOENetToPSStat(status); }
    static PSStatErrCode MapOEParseToPSStat(OEParseStatus status) { return PSStatusLog::MapOEParseToPSStat(status); }
    static PSStatErrCode MapOFXStatusToPSStat(std::int32_t code) { return PSStatusLog::MapOFXStatusToPSStat(code); }
    static PSStatErrCode MapVOZStatusToPSStat(std::int64_t number) { return PSStatusLog::MapVOZStatusToPSStat(number); }

    static PSSessionBase* _pSessionBase; // the current session, or null

protected:
    virtual void CheckTimeoutForHiddenProgressDialog();

private:
    friend class PSConnectionStartMsg;
    friend std::int64_t PSConnectionFormProc(FormWinTag*, FormEventType, FormObjTag*, std::int16_t, std::int64_t,
                                             std::int64_t);

    void BuildForm(FormWinTag* form);
    void RunInForm();
    void CancelFromForm();
    void ShowPhase(const std::string& text, std::int32_t state);
    void ResetProgressBar();
    void UpdateProgressBar(std::int16_t percent);

    std::int64_t m_startTime; // seconds since 1970
    std::int64_t m_delayWaitTime = 0;
    PSConnectionFormData* m_formData = nullptr;
    std::string m_description;
    std::int32_t m_bytesSoFar = 0;
    std::int32_t m_bytesTotal = 0;
    std::int32_t m_animationState = 0;
    FormWinTag* m_form = nullptr;
    Window m_animation = 0;
    std::unique_ptr<OENetAccess> m_ownConnection;
    OENetAccess* m_connection = nullptr;
    OENetRequest* m_request = nullptr;
    bool m_cancelled = false;
    bool m_hidden = false;
    PSStatusLog m_statusLog;
};

// The deferred message that runs the exchange once the progress form is open.
class PAYROLL_API PSConnectionStartMsg : public AppMsg {
public:
    std::int32_t ProcessMsg() override;
};

std::int64_t PSConnectionFormProc(FormWinTag* form, FormEventType event, FormObjTag* object, std::int16_t number,
                                  std::int64_t a, std::int64_t b);
