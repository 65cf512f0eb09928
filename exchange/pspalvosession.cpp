#include "exchange/pspalvosession.h"

#include "exchange/psqueue.h"
#include "foundation/ddsendhelper.h"
#include "foundation/payrollstatus.h"
#include "foundation/payrolltracking.h"
#include "foundation/performancemonitor.h"
#include "host/storedsettings/dbpreferences.h"
#include "host/wageassets/resources.h"
#include "host/windows/clock.h"
#include "resources/texts/progress.h"
#include "sync/psmanage.h"

#include <optional>

PSPalvoSession* PSPalvoSession::_pPaySession = nullptr;

namespace {

// Whether paychecks of earlier years are marked to send and not yet confirmed by a successful exchange.
bool HistoricalPaychecksPending() {
    Util::TString sent;
    return DBPreferences::GetCompanyDBPreference("CLOUDDATA_MARKEDANDSENT", sent).Succeeded() && sent == "FALSE";
}

void TrackHistoricalPaychecks(std::uint32_t elapsed) {
    const Util::TString realm = PayrollStatus::GetRealmID();
    TrackAction(
        "PAYROLL_HISTPAYCHECK", "OPEN_SENDCENTRE", "SEND_PAYCHECKS",
        Util::FormatText("SENDTIMEELAPSED=%ld; REALMID=%s", elapsed, realm.IsEmpty() ? "NoRealm" : realm.c_str()));
}

} // namespace

PSPalvoSession::PSPalvoSession(COfxPayrollQueue* queue) : m_queue(queue) { _pPaySession = this; }

PSPalvoSession::~PSPalvoSession() {
    if (_pPaySession == this) _pPaySession = nullptr;
    // the queue may already be deleted
    if (m_queue && m_queue == COfxPayrollQueue::GetQueue()) m_queue->OnSessionEnded();
}

void PSPalvoSession::SetStartTransDesc() { SetTransactionDesc(ResourceText(text::ProgressStarting).c_str()); }

void PSPalvoSession::SetEndTransDesc() {
    if (_pSessionBase) _pSessionBase->SetTransactionDesc(ResourceText(text::ProgressFinished).c_str());
}

void PSPalvoSession::SetWindowTitle() { SetFormTitle(ResourceText(text::ProgressTitle).c_str()); }

bool PSPalvoSession::RunSession() {
    bool good = false;
    const bool recovering = m_queue && m_queue->GetPayrollServiceManager()->m_bDisasterRecovery;
    {
        const StepTiming timing("SendPaychecktoPSP_Ofx");
        SetStartTime(Clock::Seconds());
        if (recovering) {
            const StepTiming recovery("DisasterRecoveryMode_Ofx");
            good = m_queue->SendRequest();
        } else {
            good = SendEverything();
        }
    }
    if (!recovering) PerformanceDataMonitor::AddData("SendToHalvernReturnValue", good ? "TRUE" : "FALSE");
    PerformanceDataMonitor::SendPerformanceData();
    return good;
}

bool PSPalvoSession::SendEverything() {
    std::optional<std::uint32_t> start;
    if (HistoricalPaychecksPending()) start = GetTickCount();

    const bool good = SendPayroll();

    if (PayrollTracking::IsPayrollTrackingEnabled() && COfxPayrollQueue::GetTransferType() != BackgroundTransfer)
        TrackPayrollEvent(payrollCategory, "Event=PayrollTracking, UserAction=Send to Halvern is completed");
    if (good && HistoricalPaychecksPending()) TrackHistoricalPaychecks(start ? GetTickCount() - *start : 0);
    // The time decides which employees and payroll items the next payroll send marks. Usage data does not deliver them.
    if (COfxPayrollQueue::GetTransferType() != BackgroundTransfer) DDSendHelper::UpdateTimestampOnPayrollSend();
    return good;
}

bool PSPalvoSession::SendPayroll() {
    if (!m_queue) return false;
    switch (COfxPayrollQueue::GetTransferType()) {
    case BalanceFileTransfer:
    case CloudTransfer:
    case BackgroundTransfer:
    case PinCheckTransfer: return m_queue->SendRequest();
    default: return m_queue->GetShowDDAndUsageDataInSendCenter() && m_queue->SendRequest();
    }
}

void PSPalvoSession::ShowStatusMessage() {
    const bool payrollShown = !m_queue || m_queue->GetShowDDAndUsageDataInSendCenter() ||
                              m_queue->GetShowCloudInSendCenter() || COfxPayrollQueue::GetIsSignInFailed();
    if (payrollShown) PSSessionBase::ShowStatusMessage();
    if (m_vendorPaymentsPending && m_queue->GetShowDD4VInSendCenter()) GetPayStatusObj().ShowDD4VStatusMessage();
}
