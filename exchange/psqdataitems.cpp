// The requests that carry the company's data: the update request, and those with payroll or usage data.
#include "exchange/psqdataitems.h"

#include "exchange/newofx.h"
#include "exchange/payrolldatarequestsummary.h"
#include "exchange/payrolldataresponsesummary.h"
#include "exchange/payrolldatawarningsummary.h"
#include "exchange/payrollupdateresponsesummary.h"
#include "exchange/pspalvosession.h"
#include "exchange/psqitems.h"
#include "exchange/psqueue.h"
#include "foundation/ofxtext.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/corekit/log.h"
#include "host/hostbase/clocktime.h"
#include "host/hostbase/payloads.h"
#include "host/ofxmodel/objects.h"
#include "host/ofxmodel/utility.h"
#include "host/recordstore/lists.h"
#include "service/behaviours.h"
#include "service/ddsendhelper.h"
#include "service/psidshared.h"
#include "sync/nonddhelper.h"
#include "sync/psmanage.h"

#include <utility>

using EmployeeManagement::SubscriptionDrivenBehaviors;

namespace {

constexpr char refusedToken[] = "-1";

OEString ServiceToken() { return TextOrNoValue(GetPPayrollDynPrefs()->GetWendraToken().c_str()); }

std::unique_ptr<OESyncRq> NewSyncRequest(bool rejectIfMissing) {
    auto request =
        NewOfx(&OEFactory::NewSyncRq, "((pOfxFactory) && ((pOfxPayrollUpdateRq=pOfxFactory->NewSyncRq()) !=0))");
    if (!request) return nullptr;
    request->SetType(OE_ID_HALVPS_PAYROLLUPDATERQ);
    request->SetToken(ServiceToken());
    request->SetRejectIfMissing(rejectIfMissing);
    return request;
}

Util::TString TimeText() { return DateAndTimeToString(GetVXSystemTime(), FourDigitYear); }

// Null when the response is of another type.
OEPayrollUpdateRs* AsUpdateResponse(OEDataObj* response) {
    const bool isOne = response && response->GetType() == OE_ID_HALVPS_PAYROLLUPDATERS;
    return isOne ? static_cast<OEPayrollUpdateRs*>(response) : nullptr;
}

} // namespace

// --- update

CPayrollUpdateQueueItem::CPayrollUpdateQueueItem(COfxPayrollQueue& queue)
    : COfxPayrollQueueItem(queue, UpdateQueueItem), m_summary(std::make_shared<CPayrollUpdateResponseSummary>()) {}

CPayrollUpdateQueueItem::~CPayrollUpdateQueueItem() { m_summary->ForgetResponse(); }

bool CPayrollUpdateQueueItem::BuildRequest() {
    m_pOfxRequest = NewSyncRequest(false);
    return m_pOfxRequest != nullptr;
}

bool CPayrollUpdateQueueItem::PrepareToSend() {
    if (m_payrollQueue.GetPayrollServiceManager()->LockUnansweredPaychecks()) return true;
    m_payrollQueue.SetStatInfo(PSStatNotPrepared);
    return false;
}

bool CPayrollUpdateQueueItem::MatchRequest(const OEDataObj* response) {
    return response->GetType() == OE_ID_HALVPS_PAYROLLUPDATERS;
}

std::shared_ptr<CWendraSummaryData> CPayrollUpdateQueueItem::GetResponseSummary() { return m_summary; }

bool CPayrollUpdateQueueItem::ValidateResponse() const {
    const OEPayrollUpdateRs* const response = AsUpdateResponse(m_pOfxResponse);
    const char* const failed =
        !m_pOfxResponse ? "pPayrollUpdateRs"
        : !response     ? "pPayrollUpdateRs->GetType() == OE_ID_HALVPS_PAYROLLUPDATERS"
        : !response->ValidateTag(OE_ID_TOKEN)
            ? "pPayrollUpdateRs->ValidateTag(OE_ID_TOKEN)"
            : nullptr;
    if (failed) Log::CheckFailed(failed);
    else if (response->GetToken() != refusedToken) return true;
    RecordResponse(PSKindResponses, failed ? PSStatNotProcessed : PSStatTokenRefused);
    return false;
}

bool CPayrollUpdateQueueItem::ProcessResponse() {
    Log::Trace("PS_INFO: Processing response to update request...\t[%s]\n", TimeText());
    OEPayrollUpdateRs* const response = AsUpdateResponse(m_pOfxResponse);
    PSStatErrCode code = PSStatNotProcessed;
    bool noService = false;
    if (ValidateResponse())
        code = m_payrollQueue.GetPayrollServiceManager()->UpdateVXData(response, m_downloadOption, noService);

    const bool good = PSStatusLog::IsStatusOK(code);
    if (good && (!noService || COfxPayrollQueue::GetTransferType() == BackgroundTransfer ||
                 SubscriptionDrivenBehaviors().CanUploadCloudOrNonDDData())) {
        // The download may have brought a new token.
        if (auto* const data = static_cast<CPayrollDataQueueItem*>(m_payrollQueue.GetPayrollDataOrUsageDataQueueItem()))
            data->SetToken(ServiceToken());
    }
    const CPayrollServiceManager& manager = *m_payrollQueue.GetPayrollServiceManager();
    m_summary->SetResponse(response ? response->GetPayrollUpdateData() : nullptr, response,
                           {.records = manager.m_bSkipPaycheckMods != 0,
                            .payrollTxs = manager.m_bSkipPayrollTxs != 0,
                            .depositsOnly = true});
    m_payrollQueue.SetStatInfo(code);
    return good;
}

// --- payroll data

CPayrollDataQueueItem::CPayrollDataQueueItem(COfxPayrollQueue& queue, bool warnDates, bool warnTotals, bool taxReady,
                                             DateType32 asOf, bool withSummaries)
    : COfxPayrollQueueItem(queue, DataQueueItem) {
    CPayrollServiceManager& manager = *queue.GetPayrollServiceManager();
    manager.m_bDataItemFlag1 = warnDates;
    manager.m_bDataItemFlag2 = warnTotals;
    manager.m_bSendTaxReady = taxReady;
    manager.m_dtFileQuarterStart = asOf;
    if (!withSummaries) return;
    m_requestSummary = std::make_shared<CPayrollDataRequestSummary>();
    m_responseSummary = std::make_shared<CPayrollDataResponseSummary>();
    m_warningSummary = std::make_shared<PayrollDataWarningResponseSummary>();
    m_summaryFailed = !m_requestSummary->Calculate();
}

// The summaries can outlive this item, so their pointers into the reply are cleared.
CPayrollDataQueueItem::~CPayrollDataQueueItem() {
    if (m_responseSummary) m_responseSummary->Calculate();
    if (m_warningSummary) m_warningSummary->SetWarningData(nullptr, nullptr);
}

// An incomplete summary would pass for "nothing to send", and would hide late paychecks from the checks before a send.
bool CPayrollDataQueueItem::BuildRequest() { return !m_summaryFailed && BuildWrapper(); }

bool CPayrollDataQueueItem::BuildWrapper() {
    auto sync = NewSyncRequest(true);
    if (!sync) return false;
    auto transaction =
        NewOfx(&OEFactory::NewTransRq, "((pOfxFactory) && ((pOfxPayrollTransRq=pOfxFactory->NewTransRq()) !=0))");
    if (!transaction) return false;
    auto payroll =
        NewOfx(&OEFactory::NewPayrollRq, "((pOfxFactory) && ((pOfxPayrollRq=pOfxFactory->NewPayrollRq()) !=0))");
    if (!payroll) return false;
    OEString id;
    if (!OEUtility::GenerateTransactionID(id)) {
        Log::CheckFailed("(OEUtility::GenerateTransactionID(transUserID))");
        return false;
    }
    transaction->SetType(OE_ID_HALVPS_PAYROLLTRNRQ);
    transaction->SetTransUserID(id);
    if (DDSendHelper::IsDDSendAvailable() || NonDDHelper::GetInstance().GetNonDDEligibilityStatus())
        transaction->SetSyncCompleteInfo(1);
    m_pOfxPayrollRq = payroll.release();
    transaction->SetActualTransaction(m_pOfxPayrollRq);
    transaction->SetTag(OE_ID_HALVPS_PAYROLLRQ);
    sync->AppendTrans(transaction.release());
    m_pOfxRequest = std::move(sync);
    m_filling = Filling::Empty;
    return true;
}

OESyncRq* CPayrollDataQueueItem::GetSyncRequest() const { return static_cast<OESyncRq*>(m_pOfxRequest.get()); }

void CPayrollDataQueueItem::SetToken(const OEString& token) { GetSyncRequest()->SetToken(token); }

bool CPayrollDataQueueItem::FillRequest() {
    // Refilling the same request would add every paycheck twice.
    const bool fresh = m_filling == Filling::Empty || BuildRequest();
    m_filling = Filling::Failed;
    if (!fresh) return false;
    CPayrollServiceManager& manager = *m_payrollQueue.GetPayrollServiceManager();
    manager.m_hrStatus = 0;
    if (!manager.AddOfxUploadData(m_pOfxPayrollRq) || manager.m_hrStatus < 0) return false;
    m_filling = Filling::Complete;
    return true;
}

bool CPayrollDataQueueItem::PrepareRequestData() {
    m_dataChanged = false; // unless the filling itself changes something
    const bool filled = FillRequest();
    if (!filled) m_payrollQueue.SetStatInfo(PSStatNotPrepared);
    UserCancelled(); // its status takes precedence
    return filled;
}

// A failure to refill the request is reported when it is about to be sent. A request that was never filled is not
// refreshed, or every edit while the Send Center is open would collect the whole payroll.
bool CPayrollDataQueueItem::RefreshRequestData() {
    if (!m_dataChanged || m_filling == Filling::Empty) return false;
    CPayrollServiceManager& manager = *m_payrollQueue.GetPayrollServiceManager();
    if (!manager.m_bSendTaxReady)
        manager.m_bDataItemFlag1 = manager.m_bDataItemFlag2 =
            SubscriptionDrivenBehaviors().ShouldWarnAboutDatesAndTotalsOnDataUpload();
    FillRequest();
    m_dataChanged = false;
    return true;
}

bool CPayrollDataQueueItem::AddRequestToMessageSet(OERequest* request) {
    if (m_state == REQUEST_ACTIVE && m_filling == Filling::Failed) {
        m_payrollQueue.SetStatInfo(PSStatNotPrepared);
        return false;
    }
    return COfxPayrollQueueItem::AddRequestToMessageSet(request);
}

bool CPayrollDataQueueItem::PrepareToSend() {
    if (UserCancelled()) return false;
    if (PSPalvoSession::_pPaySession) PSPalvoSession::_pPaySession->DisableCancel();
    PSWriteLocalNextIDs();
    if (!m_payrollQueue.GetPayrollServiceManager()->MarkUploadDataPending(*m_pOfxPayrollRq)) {
        m_payrollQueue.SetStatInfo(PSStatNotPrepared);
        return false;
    }
    // Only now: the update before this pass has reset the error recovery state.
    m_payrollQueue.SetCurrentItemIsData(m_kind == DataQueueItem);
    return true;
}

void CPayrollDataQueueItem::OnDataChanged(std::int32_t kind) {
    constexpr std::int32_t firstRelevantKind = 257, lastRelevantKind = 259;
    if (kind >= firstRelevantKind && kind <= lastRelevantKind) m_dataChanged = true;
}

void CPayrollDataQueueItem::OnEdListElementChanged(const CNotifyDataEdListElement& change) {
    if (change.listType == nameList || change.listType == payItemList) m_dataChanged = true;
}

bool CPayrollDataQueueItem::MatchRequest(const OEDataObj* response) {
    if (response->GetType() != OE_ID_HALVPS_PAYROLLUPDATERS) return false;
    const auto& update = static_cast<const OEPayrollUpdateRs&>(*response);
    return update.GetNumTrans() == 1 &&
           update.GetTrans(0)->GetTransUserID() == GetSyncRequest()->GetTrans(0)->GetTransUserID();
}

OEPayrollUpdateRs* CPayrollDataQueueItem::GetUpdateResponse() const { return AsUpdateResponse(m_pOfxResponse); }

bool CPayrollDataQueueItem::ValidateResponse(bool& serverError) {
    serverError = false;
    m_pOfxPayrollRs = nullptr;
    const OEPayrollUpdateRs* const response = GetUpdateResponse();
    const OETransRs* const transaction = response ? response->GetTrans(0) : nullptr;
    if (!transaction) {
        Log::CheckFailed(!m_pOfxResponse ? "pOfxPayrollUpdateRs"
                         : !response     ? "pOfxPayrollUpdateRs->GetType() == OE_ID_HALVPS_PAYROLLUPDATERS"
                                         : "pOfxPayrollTransRs->GetType() == OE_ID_HALVPS_PAYROLLTRNRS");
        return RecordResponse(PSKindPayrollData, PSStatNotProcessed);
    }
    const OEStatus* const status = UsableStatus(transaction->GetStatus());
    if (!status) return RecordResponse(PSKindPayrollData, PSStatNotProcessed);
    if (status->GetSeverity() != OESeverityInfo) {
        serverError = status->GetSeverity() == OESeverityError; // with a warning the service may have taken the data
        RecordResponse(PSKindPayrollData,
                       status->ValidateTag(OE_ID_CODE) ? PSStatusLog::MapOFXStatusToPSStat(status->GetCode())
                                                       : PSStatRequestRefused,
                       StatusMessage(status));
        return false;
    }
    OEDataObj* const payroll = transaction->GetActualResponse();
    if (payroll && payroll->GetType() != OE_ID_HALVPS_PAYROLLRS) {
        Log::CheckFailed("m_pOfxPayrollRs->GetType() == OE_ID_HALVPS_PAYROLLRS");
        return RecordResponse(PSKindPayrollData, PSStatNotProcessed, StatusMessage(status));
    }
    m_pOfxPayrollRs = static_cast<OEPayrollRs*>(payroll);
    return RecordResponse(PSKindPayrollData, PSStatSuccess, StatusMessage(status));
}

bool CPayrollDataQueueItem::ProcessResponse() {
    Log::Trace("PS_INFO: Processing response to data request...\t[%s]\n", TimeText());
    bool serverError = false;
    const bool valid = ValidateResponse(serverError);
    OEPayrollUpdateRs* const response = GetUpdateResponse();
    const PSStatErrCode code = m_payrollQueue.GetPayrollServiceManager()->ConfirmUploadData(
        m_pOfxPayrollRq, response, m_pOfxPayrollRs, valid, serverError);

    const OETransRs* const transaction = response ? response->GetTrans(0) : nullptr;
    OEWarning* const warning = transaction ? transaction->GetWarning() : nullptr;
    m_hasWarning = warning != nullptr;
    if (warning && m_warningSummary) m_warningSummary->SetWarningData(response, warning);
    if (!warning && m_responseSummary) {
        m_responseSummary->SetResponse(m_pOfxPayrollRs, response ? response->GetTaxServiceStatus() : nullptr,
                                       response ? response->GetDirectDepositStatus() : nullptr);
    }
    m_payrollQueue.SetStatInfo(code);
    return PSStatusLog::IsStatusOK(code);
}

std::shared_ptr<CWendraSummaryData> CPayrollDataQueueItem::GetRequestSummary() { return m_requestSummary; }

std::shared_ptr<CWendraSummaryData> CPayrollDataQueueItem::GetResponseSummary() {
    if (m_hasWarning) return m_warningSummary;
    return m_responseSummary;
}

void CPayrollDataQueueItem::SetTesting(const OEString& value) {
    OECompanyInfoMod* company = m_pOfxPayrollRq->GetCompanyInfoMod();
    if (!company) {
        auto created = NewOfx(
            &OEFactory::NewCompanyInfoMod, "((pOfxFactory) && ((pCoInfoMod=pOfxFactory->NewCompanyInfoMod()) !=0))");
        if (!created) return;
        company = created.release();
        m_pOfxPayrollRq->SetCompanyInfoMod(company);
    }
    company->SetTesting(value);
}

// --- usage data

CPayrollUsageDataQueueItem::CPayrollUsageDataQueueItem(COfxPayrollQueue& queue)
    : CPayrollDataQueueItem(queue, false, false, false, DateType32(), false) {
    m_kind = UsageDataQueueItem;
}

bool CPayrollUsageDataQueueItem::MatchRequest(const OEDataObj* response) {
    Log::Trace("PS_INFO: Matching Usage Data Response...");
    return CPayrollDataQueueItem::MatchRequest(response);
}

bool CPayrollUsageDataQueueItem::ValidateResponse(bool& serverError) {
    Log::Trace("PS_INFO: Validating the response for the Usage Data Send...");
    return CPayrollDataQueueItem::ValidateResponse(serverError);
}

bool CPayrollUsageDataQueueItem::ProcessResponse() {
    Log::Trace("PS_INFO: Processing response to Usage Data Send...");
    bool serverError = false;
    const bool accepted = ValidateResponse(serverError);
    // The manager also returns true when it has rolled back a refused upload, which is no success of the send.
    const bool stored = m_payrollQueue.GetPayrollServiceManager()->ConfirmUsageUploadData(
        m_pOfxPayrollRq, GetUpdateResponse(), accepted, serverError);
    if (accepted && stored) return true;
    m_payrollQueue.SetStatInfo(PSStatNotProcessed);
    return false;
}
