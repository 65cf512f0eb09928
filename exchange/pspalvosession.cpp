#include "exchange/pspalvosession.h"

#include "efile/vendorpaymenthandler.h"
#include "exchange/formatterfactory.h"
#include "exchange/historicalpaychecks.h"
#include "exchange/onlinesendmanager.h"
#include "exchange/performancemonitor.h"
#include "exchange/psqueue.h"
#include "exchange/summarydata.h"
#include "exchange/vendordataresponseformatter.h"
#include "foundation/payrolltracking.h"
#include "host/dialogkit/form.h"
#include "host/wageassets/resources.h"
#include "host/windows/clock.h"
#include "resources/texts/progress.h"
#include "service/ddsendhelper.h"
#include "service/trackedrealm.h"
#include "sync/psmanage.h"

#include <optional>

PSPalvoSession* PSPalvoSession::_pPaySession = nullptr;

namespace {

void TrackHistoricalPaychecks(std::uint32_t elapsed) {
    TrackAction("PAYROLL_HISTPAYCHECK", "OPEN_SENDCENTRE", "SEND_PAYCHECKS",
                Util::FormatText("SENDTIMEELAPSED=%ld; REALMID=%s", elapsed, TrackedRealm()));
}

PSStatErrCode VendorStatusOf(HRESULT failure) {
    switch (failure) {
    case VendorNotCommitted:
    case VendorBookingFailed: return PSStatVendorPaymentsNotSaved;
    case VendorNotAccepted: return PSStatVendorPaymentsRefused;
    case VendorError292: return PSStatVendorRefusal292;
    case VendorError293: return PSStatVendorRefusal293;
    default: return PSStatVendorPaymentsFailed;
    }
}

} // namespace

struct PSPalvoSession::VendorPayments {
    VendorPaymentHandler::Records unsent;
    VendorPaymentHandler::Records voided;
    std::string detail; // the request's text about them
};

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

    // The payroll exchange deletes the item and its summary.
    const COfxQueueItem* const payroll = m_queue ? m_queue->GetPayrollDataQueueItem() : nullptr;
    const bool sendsPayroll = payroll && payroll->GetState() != REQUEST_INACTIVE;
    const VendorPayments vendors = CollectVendorPayments();
    bool good = SendPayroll();
    FormWinUpdate(GetFormWin()); // lets the user cancel, since the payroll exchange may have ended with a question
    if (MaySendVendorPayments() && !SendVendorPayments(vendors)) good = false;

    if (PayrollTracking::IsPayrollTrackingEnabled() && COfxPayrollQueue::GetTransferType() != BackgroundTransfer)
        TrackPayrollEvent(payrollCategory, "Event=PayrollTracking, UserAction=Send to Halvern is completed");
    if (good && HistoricalPaychecksPending()) TrackHistoricalPaychecks(start ? GetTickCount() - *start : 0);
    // The time decides which employees and payroll items the next payroll send marks. No other exchange delivers them.
    if (sendsPayroll) DDSendHelper::UpdateTimestampOnPayrollSend();
    return good;
}

bool PSPalvoSession::SendPayroll() {
    if (!m_queue) return false;
    switch (COfxPayrollQueue::GetTransferType()) {
    case BalanceFileTransfer:
    case CloudTransfer:
    case BackgroundTransfer:
    case PinCheckTransfer: return m_queue->SendRequest();
    default: return m_queue->MaySend() && m_queue->SendRequest();
    }
}

PSPalvoSession::VendorPayments PSPalvoSession::CollectVendorPayments() {
    VendorPayments waiting;
    if (!m_queue || !m_queue->GetShowDD4VInSendCenter() || !m_queue->GetSendManager()->HavePassedWarnings())
        return waiting;
    const auto summary = m_queue->GetSendManager()->GetRequestSummary(COnlineSendManager::PayrollData);
    if (!summary) return waiting;
    summary->GetUnsentVendorPayments(waiting.unsent);
    summary->GetVoidedVendorPayments(waiting.voided);
    PerformanceDataMonitor::AddData("noOfUnsentDD4V_Ofx", static_cast<double>(waiting.unsent.size()));
    PerformanceDataMonitor::AddData("noOfVoidedDD4V_Ofx", static_cast<double>(waiting.voided.size()));
    if (waiting.unsent.empty() && waiting.voided.empty()) return waiting;
    m_vendorPaymentsPending = true;
    if (CWendraDataFormatter* const formatter = GetFormatterFor(summary)) waiting.detail = formatter->GetVendorDetail();
    return waiting;
}

bool PSPalvoSession::MaySendVendorPayments() {
    if (!m_vendorPaymentsPending || !m_queue->GetShowDD4VInSendCenter() || DidUserCancel()) return false;
    const auto holds = [&log = GetPayStatusObj()](PSStatErrKind kind, PSStatErrCode code) {
        return log.GetErrorKind() == kind && log.GetErrorCode() == code;
    };
    const bool stopped = holds(PSKindSignOn, PSStatSignOnRefused) || holds(PSKindNetwork, PSStatAborted);
    return !(stopped && m_queue->MaySend());
}

bool PSPalvoSession::SendVendorPayments(const VendorPayments& waiting) {
    DisableCancel();
    VendorPaymentHandler handler;
    ISenderInfoAdapter sender;
    if (handler.FillSenderInfo(sender) < 0) return MapVendorPaymentError(VendorNotAccepted);

    BalType fees = refBalEmptyDollar, salesTax = refBalEmptyDollar;
    HRESULT result = S_OK;
    {
        const StepTiming timing("AddingVendorPaymentsToPSP_Ofx");
        result = handler.SendVendorPaymentsToPSP(sender, waiting.unsent, fees, salesTax);
    }
    { // whatever became of the payments, a void may still stop its own
        const StepTiming timing("AddingVoidVendorPaymentToPSP_Ofx");
        const HRESULT voided = handler.VoidVendorPayments(sender, waiting.voided);
        if (result >= 0) result = voided;
    }
    if (result < 0) return MapVendorPaymentError(result);
    SetDD4VStatus(PSKindVendorPayments, PSStatVendorPaymentsSent);

    std::string detail = waiting.detail;
    if (const std::size_t leftOut = waiting.unsent.size() - handler.GetAccepted().count) {
        detail += "\nLeft out of this send: " + Counted(static_cast<std::uint32_t>(leftOut), "listed payment") +
                  " that another user changed meanwhile.\n";
    }
    VendorDataResponseFormatter formatter(BalAdd(fees, salesTax), handler.GetAccepted().total, detail);
    const StepTiming timing("RecordVendorResponse_Ofx");
    m_queue->RecordVendorResponse(formatter.GetVendorReportTitle(), formatter.GetVendorReport());
    return true;
}

bool PSPalvoSession::MapVendorPaymentError(std::int32_t result) {
    SetDD4VStatus(PSKindVendorPayments, VendorStatusOf(result));
    if (result != VendorBookingFailed) return true;
    m_queue->SetForcefullyCloseSendCenter(true);
    return false;
}

void PSPalvoSession::ShowStatusMessage() {
    const bool payrollShown =
        !m_queue || m_queue->MaySend() || m_queue->GetShowCloudInSendCenter() || COfxPayrollQueue::GetIsSignInFailed();
    if (payrollShown) PSSessionBase::ShowStatusMessage();
    if (m_vendorPaymentsPending && m_queue->GetShowDD4VInSendCenter()) GetPayStatusObj().ShowDD4VStatusMessage();
}
