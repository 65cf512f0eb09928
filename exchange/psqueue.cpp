#include "exchange/psqueue.h"

#include "exchange/ofxtransport.h"
#include "exchange/onlinesendmanager.h"
#include "exchange/pspalvosession.h"
#include "exchange/psqdataitems.h"
#include "exchange/psqitems.h"
#include "exchange/queueguard.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/corekit/log.h"
#include "host/dialogkit/messages.h"
#include "host/ofxmodel/file.h"
#include "host/ofxmodel/utility.h"
#include "host/small/statereset.h"
#include "host/storehost/failedreads.h"
#include "host/wageassets/resources.h"
#include "resources/texts/progress.h"
#include "service/behaviours.h"
#include "service/payrollstatus.h"
#include "service/psidshared.h"
#include "service/servicestates.h"
#include "service/sessionpin.h"
#include "sync/psmanage.h"

#include <algorithm>
#include <limits>
#include <utility>

using EmployeeManagement::SubscriptionDrivenBehaviors;

COfxPayrollQueue* COfxPayrollQueue::m_pQueue = nullptr;

namespace {

PSPalvoSession* Session() { return PSPalvoSession::_pPaySession; }

bool CarriesPayroll(const COfxQueueItem& item) {
    return item.GetKind() == DataQueueItem || item.GetKind() == UsageDataQueueItem;
}

// Progress within a phase, in percent.
constexpr std::int32_t requestChecked = 10, replyParsed = 90;

constexpr std::int16_t uploadUnconfirmed = 1; // the error recovery state until the service's reply is stored

PayrollServiceTransferType TypeOfCompany() {
    if (TaxServiceIsActive()) return OstrelTransfer;
    if (DirectDepositIsInUse()) return DirectDepositTransfer;
    if (TaxServiceIsPending()) return BalanceFileTransfer;
    return SubscriptionDrivenBehaviors().CanUploadCloudData() ? CloudTransfer : DefaultTransfer;
}

// Each phase fills its own range of the progress bar.
std::int32_t PercentOfRange(std::int32_t percent, std::int32_t from, std::int32_t to) {
    return from + percent * (to - from) / 100;
}

std::int32_t OverallPercent(std::int32_t phase, std::int32_t percent, std::int32_t before) {
    constexpr std::int32_t requestsCollected = 10, payrollRead = 90; // while the request is built
    constexpr std::int32_t replyRead = 5, replyApplied = 85;         // while the reply is processed
    switch (phase) {
    case ProgressPhase::ReadingReply: return PercentOfRange(percent, 0, replyRead);
    case ProgressPhase::ApplyingReply:
    case ProgressPhase::UpdatingPaychecks:
    case ProgressPhase::UpdatingPayrollItems:
    case ProgressPhase::UpdatingEmployees:
    case ProgressPhase::UpdatingPayrollTxs:
    case ProgressPhase::UpdatingTimeOff: return PercentOfRange(percent, replyRead, replyApplied);
    case ProgressPhase::CollectingRequests: return PercentOfRange(percent, 0, requestsCollected);
    case ProgressPhase::ReadingPayroll: return PercentOfRange(percent, requestsCollected, payrollRead);
    case ProgressPhase::Finishing: return PercentOfRange(percent, replyApplied, 100);
    default: return before;
    }
}

} // namespace

// --- the one queue

COfxPayrollQueue* COfxPayrollQueue::CreateQueue(PayrollServiceTransferType type) {
    if (m_pQueue) {
        Log::CannotContinue("m_pQueue==0");
        return nullptr;
    }
    const ReadWatch reads;
    if (type == DefaultTransfer) type = TypeOfCompany();
    if (reads.Failed()) return nullptr; // the type decides which data the service gets
    return m_pQueue = new COfxPayrollQueue(type);
}

void COfxPayrollQueue::DeleteQueue() { delete std::exchange(m_pQueue, nullptr); }

COfxPayrollQueue::COfxPayrollQueue(PayrollServiceTransferType type)
    : m_serviceManager(std::make_unique<CPayrollServiceManager>(this)),
      m_levelChoice(std::in_place),
      m_type(type),
      m_accessDate(GetPPayrollDynPrefs()->GetPayrollAccessDate()) {}

COfxPayrollQueue::COfxPayrollQueue(const COfxPayrollQueue& other)
    : COfxQueue(other), m_serviceManager(std::make_unique<CPayrollServiceManager>(this)) {
    *this = other;
}

COfxPayrollQueue& COfxPayrollQueue::operator=(const COfxPayrollQueue& other) {
    COfxQueue::operator=(other);
    m_sendManager = other.m_sendManager;
    m_type = other.m_type;
    m_accessDate = other.m_accessDate;
    m_connectTime = other.m_connectTime;
    m_serverUrl = other.m_serverUrl;
    m_longTimeout = other.m_longTimeout;
    m_usageDataTimeout = other.m_usageDataTimeout;
    m_currentItemIsData = other.m_currentItemIsData;
    m_localReply = other.m_localReply;
    m_developerSettingsConfirmed = other.m_developerSettingsConfirmed;
    m_uploadBlocked = other.m_uploadBlocked;
    m_statusReported = other.m_statusReported;
    m_pending = other.m_pending;
    m_progress = other.m_progress;
    return *this;
}

COfxPayrollQueue::~COfxPayrollQueue() {
    const bool isCopy = !m_levelChoice;
    if (!isCopy) SetSessionPin("");
}

PayrollServiceTransferType COfxPayrollQueue::GetTransferType() { return m_pQueue ? m_pQueue->m_type : DefaultTransfer; }

PayrollServiceQueueItemType COfxPayrollQueue::GetCurrentActiveQueueType() {
    return m_pQueue ? static_cast<PayrollServiceQueueItemType>(m_pQueue->GetCurrentItemKind()) : EnrollQueueItem;
}

bool COfxPayrollQueue::GetIsSignInFailed() { return GetTransferType() == PinCheckTransfer; }

void COfxPayrollQueue::SetConnectTime(const OEDateTimeBase& time) { m_connectTime = OEDateTime(time); }

// --- items

std::uint32_t COfxPayrollQueue::AddPayrollDataQueueItem(bool warnDates, bool warnTotals, bool taxReady,
                                                        DateType32 asOf) {
    return BuildAndAddItem(std::make_unique<CPayrollDataQueueItem>(*this, warnDates, warnTotals, taxReady, asOf, true));
}

std::uint32_t COfxPayrollQueue::AddPayrollEnrollQueueItem(applyWizardData* data) {
    return BuildAndAddItem(std::make_unique<CPayrollEnrollQueueItem>(*this, data));
}

std::uint32_t COfxPayrollQueue::AddPayrollUpdateQueueItem(std::uint8_t downloadOption) {
    auto item = std::make_unique<CPayrollUpdateQueueItem>(*this);
    item->SetDownloadOption(downloadOption);
    return BuildAndAddItem(std::move(item));
}

std::uint32_t COfxPayrollQueue::AddPayrollUsageDataQueueItem() {
    return BuildAndAddItem(std::make_unique<CPayrollUsageDataQueueItem>(*this));
}

bool COfxPayrollQueue::AddSignOnQueueItem() {
    const bool queued = std::ranges::any_of(GetItems(), [](const auto& item) {
        return item->GetOfxRequest() && item->GetOfxRequest()->GetType() == OE_ID_SONRQ;
    });
    return queued || BuildAndAddItem(std::make_unique<CPayrollSignOnQueueItem>(*this)) != noIndex;
}

COfxQueueItem* COfxPayrollQueue::FindItem(std::initializer_list<std::int32_t> kinds) const {
    const auto found = std::ranges::find_if(
        GetItems(), [&](const auto& item) { return std::ranges::find(kinds, item->GetKind()) != kinds.end(); });
    return found == GetItems().end() ? nullptr : found->get();
}

COfxQueueItem* COfxPayrollQueue::GetPayrollSignOnQueueItem() const { return FindItem({SignOnQueueItem}); }
COfxQueueItem* COfxPayrollQueue::GetPayrollDataQueueItem() const { return FindItem({DataQueueItem}); }
COfxQueueItem* COfxPayrollQueue::GetPayrollUsageDataQueueItem() const { return FindItem({UsageDataQueueItem}); }
COfxQueueItem* COfxPayrollQueue::GetPayrollDataOrUsageDataQueueItem() const {
    return FindItem({UsageDataQueueItem, DataQueueItem});
}

// --- Send Center

bool COfxPayrollQueue::GetShowCloudInSendCenter() const {
    return m_sendManager && m_type == CloudTransfer && COnlineFeatureSendStatus::GetShowCloudInSendCenter() == 1;
}

bool COfxPayrollQueue::GetShowDD4VInSendCenter() const {
    return m_sendManager && (m_type == DirectDepositTransfer || m_type == OstrelTransfer) &&
           COnlineFeatureSendStatus::GetShowDD4VInSendCenter();
}

bool COfxPayrollQueue::GetShowDDAndUsageDataInSendCenter() const {
    if (m_type == BalanceFileTransfer) return true;
    return m_sendManager && (m_type == DirectDepositTransfer || m_type == OstrelTransfer) &&
           COnlineFeatureSendStatus::GetShowDDAndUsageDataInSendCenter();
}

void COfxPayrollQueue::RecordVendorResponse(const Util::TString& summary, const Util::TString& detail) {
    if (m_sendManager) m_sendManager->RecordVendorResponse(summary, detail);
}

COLSMessageHandler* COfxPayrollQueue::GetMessageHandler() const {
    return m_sendManager ? m_sendManager->GetMessageHandler() : nullptr;
}

void COfxPayrollQueue::SetForcefullyCloseSendCenter(bool close) {
    if (GetShowDD4VInSendCenter()) m_sendManager->SetForcefullyCloseSendCenter(close);
}

// The Send Center must read the texts of a response during this call, because the item is deleted right after it.
void COfxPayrollQueue::OnQueueItemResponseDataChanged(COfxQueueItem* item) {
    if (!m_sendManager) return;
    using ItemType = COnlineSendManager::ItemType;
    using enum COnlineSendManager::ItemType;
    const auto notify = [this](ItemType group, std::initializer_list<ItemType> details) {
        for (const ItemType detail : details) {
            std::int16_t index = 0;
            while (m_sendManager->OnResponseDataChanged(group, detail, index) &&
                   index < std::numeric_limits<std::int16_t>::max())
                ++index;
        }
    };
    if (item->GetKind() == UpdateQueueItem)
        notify(PayrollUpdate, {PayrollUpdate, DirectDepositTxs, TaxServiceStatus, DirectDepositStatus, TaxRateUpdates});
    if (item->GetKind() == DataQueueItem)
        notify(PayrollData, {PayrollData, TaxServiceStatus, DirectDepositStatus, ServerWarning});
}

// --- passes

OETagID COfxPayrollQueue::MsgIDToMsgSetID(OETagID request) {
    if (const OETagID set = COfxQueue::MsgIDToMsgSetID(request)) return set;
    if (request == OE_ID_HALVPS_PAYROLLENROLLTRNRQ || request == OE_ID_HALVPS_PAYROLLUPDATERQ)
        return OE_ID_HALVPS_PAYROLLMSGSRQV1;
    Log::CannotContinue("0");
    return OE_ID_UNKNOWN;
}

bool COfxPayrollQueue::UserCancelled() {
    if (!Session() || !Session()->DidUserCancel()) return false;
    SetStatInfo(PSStatCancelled);
    return true;
}

// A failed pass must not leave a success status. A failure that a step has already recorded is kept.
void COfxPayrollQueue::RecordUnreportedFailure(PSStatDesc desc, PSStatErrKind kind) {
    if (!Session()) return;
    const PSStatErrCode recorded = Session()->GetPayStatusObj().GetErrorCode();
    if (recorded != PSStatNothing && recorded != PSStatSuccess) return;
    Session()->SetStatus(desc, kind, PSStatusLog::IsStatusOK(m_pending.code) ? PSStatStarted : m_pending.code);
}

bool COfxPayrollQueue::SendRequest() {
    if (!Session()) {
        Log::CheckFailed("_pPaySession");
        return false;
    }
    m_pending = {};
    m_developerSettingsConfirmed = false;
    m_uploadBlocked = false;
    // Payroll follows the update, and its item collects the data only while it is pending.
    for (const auto& item : GetItems()) {
        if (item->GetState() == REQUEST_ACTIVE && CarriesPayroll(*item)) item->SetState(REQUEST_PENDING);
    }
    if (CountActiveItems() == 0 && !IsSwitchedOff()) RecordUnreportedFailure(PSStepBuildRequest, PSKindExchange);
    return COfxQueue::SendRequest() && !m_uploadBlocked;
}

bool COfxPayrollQueue::IsSwitchedOff() const {
    return !GetItems().empty() &&
           std::ranges::all_of(GetItems(), [](const auto& item) { return item->GetState() == REQUEST_INACTIVE; });
}

COfxQueue::SendResult COfxPayrollQueue::SendOneRequest(bool& compress, std::int16_t timeout) {
    m_serverUrl = PayrollExchangeURL();
    m_currentItemIsData = false;
    m_pending = {};
    const SendResult result = UserCancelled() ? SendFailed : COfxQueue::SendOneRequest(compress, timeout);
    if (result == SendFailed) RecordUnreportedFailure(PSStepBuildRequest, PSKindExchange);
    return result == SendGood && m_pending.code == PSStatSuccessWithText ? SendGoodButStop : result;
}

void COfxPayrollQueue::ActivateNextPendingRequest() {
    if (SubscriptionDrivenBehaviors().CanUploadPayrollData())
        return ActivateFirstPendingItemOfKinds({DataQueueItem, UsageDataQueueItem});
    const bool dataPending = std::ranges::any_of(
        GetItems(), [](const auto& item) { return item->GetState() == REQUEST_PENDING && CarriesPayroll(*item); });
    if (!dataPending) return;
    m_uploadBlocked = true; // the update has just ended the service
    Session()->SetStatus(PSStepBuildRequest, PSKindExchange, PSStatNotPrepared);
}

std::unique_ptr<OEBuffer> COfxPayrollQueue::BuildRequestBuffer() {
    if (UserCancelled() || !ApplyDeveloperSettings()) return nullptr;
    std::unique_ptr<OEBuffer> buffer = COfxQueue::BuildRequestBuffer();
    if (UserCancelled()) return nullptr;
    SetStatInfo(PSStatNotPrepared);
    if (!buffer) return nullptr;
    const std::size_t start = buffer->View().find('<'); // the service accepts no header lines
    if (start == std::string_view::npos) return nullptr;
    buffer->RemoveFront(static_cast<std::uint32_t>(start));
    return buffer;
}

bool COfxPayrollQueue::BuildRequestMsgSetWrappers(OERequest* request) {
    m_progress.done = 0;
    m_progress.total = static_cast<std::int32_t>(GetItems().size());
    SetProcessingPercent(ProgressPhase::CollectingRequests, 0, 0, 0);
    // An item that cannot be added stays active, so the pass must fail or the passes would repeat forever.
    const bool good = COfxQueue::BuildRequestMsgSetWrappers(request);
    if (good && !UserCancelled()) SetProcessingPercent(ProgressPhase::CollectingRequests, 100, 0, 0);
    return good;
}

std::unique_ptr<OEBuffer> COfxPayrollQueue::CreateBuffer(OEFileRq* file) {
    SetProcessingPercent(ProgressPhase::BuildingRequest, 0, 0, 0);
    std::unique_ptr<OEBuffer> buffer = COfxQueue::CreateBuffer(file);
    if (buffer) SetProcessingPercent(ProgressPhase::BuildingRequest, 100, 0, 0);
    return buffer;
}

std::unique_ptr<OEBuilder> COfxPayrollQueue::CreateBuilder() { return std::make_unique<OEPayrollBuilder>(); }

// Missing tags only cause a warning: the service decides whether it accepts the request.
bool COfxPayrollQueue::CheckAllRequiredTags(OEFileRq* file, OEString& message) {
    if (!COfxQueue::CheckAllRequiredTags(file, message)) VXWarnMsgO({HERE}, message.View());
    SetProcessingPercent(ProgressPhase::BuildingRequest, requestChecked, 0, 0);
    return true;
}

bool COfxPayrollQueue::ValidBuildRequestStatus(OEBuildStatus status, OEBuffer*) {
    if (!Session()) return status == OEBuildGood;
    const PSStatErrCode code = PSStatusLog::MapOEBuildToPSStat(status);
    Session()->SetStatus(PSStepBuildRequest, PSKindRequest, code);
    if (PSStatusLog::IsStatusOK(code)) return true;
    Log::Error("PS_ERROR: Problem building OFX request buffer.\n");
    return false;
}

COfxHttpRequestManager* COfxPayrollQueue::GetOfxHttpRequestManager() {
    if (m_currentItemIsData && !GetPPayrollDynPrefs()->SetErrorRecoveryState(uploadUnconfirmed)) {
        SetStatInfo(PSStatNotPrepared); // if the file cannot be written, the reply could not be recorded either
        return nullptr;
    }
    if (m_requestManager) return m_requestManager.get();
    if (!Session()) {
        SetStatInfo(PSStatNotPrepared);
        return nullptr;
    }
    m_requestManager = std::make_unique<COfxPayrollHttpRequestManager>(Session());
    m_localReply = m_requestManager->MaybeGetResponseFileName();
    UserCancelled();
    return m_requestManager.get();
}

void COfxPayrollQueue::OnSessionEnded() { m_requestManager.reset(); }

// --- the reply

bool COfxPayrollQueue::ProcessResponseBuffer(OEBuffer* reply) {
    SetStatInfo(PSStatStarted);
    SetProcessingPercent(ProgressPhase::ReadingReply, 0, 0, 0);
    const bool good = COfxQueue::ProcessResponseBuffer(reply);
    if (!good) RecordUnreportedFailure(PSStepParseReply, PSKindReply);
    return good;
}

bool COfxPayrollQueue::CheckResponseParseStatus(OESimpleParser* parser, OEParseStatus status, OEString& message) {
    COfxQueue::CheckResponseParseStatus(parser, status, message);
    const PSStatErrCode code = PSStatusLog::MapOEParseToPSStat(status);
    if (Session()) {
        SetStatInfo(code);
        Session()->SetStatus(PSStepParseReply, PSKindReply, code, message.GetText());
    }
    if (!PSStatusLog::IsStatusOK(code)) return false;
    SetProcessingPercent(ProgressPhase::ReadingReply, replyParsed, 0, 0);
    return true;
}

bool COfxPayrollQueue::CheckAllRequiredTags(OEFileRs* file, OEString& message) {
    if (COfxQueue::CheckAllRequiredTags(file, message)) {
        SetProcessingPercent(ProgressPhase::ReadingReply, 100, 0, 0);
        return true;
    }
    SetStatInfo(PSStatIncompleteReply);
    if (Session()) Session()->SetStatus(PSStepParseReply, PSKindReply, PSStatIncompleteReply, message.GetText());
    return false;
}

bool COfxPayrollQueue::ProcessResponseObjectTree(OEFileRs* file) {
    SetStatInfo(PSStatNotProcessed);
    SetProcessingPercent(ProgressPhase::ApplyingReply, 0, 0, 0);
    const std::uint32_t responses = file->GetNumberOfResponse();
    if (responses != 1) {
        SetStatInfo(responses == 0 ? PSStatNoResponse : PSStatUnexpectedResponse);
        return false;
    }
    if (!COfxQueue::ProcessResponseObjectTree(file)) return false;
    SetProcessingPercent(ProgressPhase::ApplyingReply, 100, 0, 0);
    if (m_pending.code == PSStatSuccessWithText) return true;
    SetStatInfo(PSStatSuccess);
    if (Session()) Session()->SetStatus(PSStepProcessResponses, PSKindResponses, PSStatSuccess);
    return true;
}

// Later versions of the service may send responses that were not requested.
bool COfxPayrollQueue::HandleResponseNotMatched(OEDataObj* response) {
    if (!Session()) return true;
    Session()->SetStatus(PSStepProcessResponses, PSKindResponses, PSStatUnexpectedResponse,
                         OEUtility::ObjectToString(response).GetText());
    Session()->SetStatus(PSStepProcessResponses, PSKindResponses, PSStatSuccess, nullptr);
    return true;
}

// --- progress

void COfxPayrollQueue::SetProcessingPercent(std::int32_t phase, std::int32_t percent, std::int32_t done,
                                            std::int32_t total) {
    if (!Session()) return;
    percent = std::clamp(percent, 0, 100);
    m_progress.overall = OverallPercent(phase, percent, m_progress.overall);
    std::string label = ResourceText(textlist::Progress.Entry(phase)).str();
    if (done >= 1 && total >= 1)
        label += Util::FormatText(ResourceText(text::ProgressDoneOfTotal).c_str(), done, total);
    if (phase == ProgressPhase::BuildingRequest) Session()->HideProgressPercent(label.c_str());
    else Session()->ShowProcessingPercent(label.c_str(), m_progress.overall);
}

void COfxPayrollQueue::UpdateProgressPercentDone(std::int32_t phase, std::int32_t threshold) {
    const std::int32_t percent = m_progress.done * 100 / std::max(m_progress.total, 1);
    if (percent > threshold) SetProcessingPercent(phase, percent, m_progress.done, m_progress.total);
    ++m_progress.done;
}

// --- time-outs

bool COfxPayrollQueue::UseLongTimeout() { return m_longTimeout || IsPSTokenOutOfSynch(); }

std::int32_t COfxPayrollQueue::GetDefaultTimeout() {
    return m_usageDataTimeout ? PayrollStatus::GetUsageDataSignonTimeoutInSeconds()
                              : PayrollStatus::GetSignonTimeoutInSeconds();
}

std::int16_t COfxPayrollQueue::GetDefaultLongTimeout() {
    return m_usageDataTimeout ? PayrollStatus::GetUsageDataXferTimeoutInSeconds()
                              : PayrollStatus::GetDataXferTimeoutInSeconds();
}

bool PSSendUpdateRequestOnly(bool quiet, bool longTimeout, bool disasterRecovery) {
    const QueueGuard queue(disasterRecovery ? OstrelTransfer : DefaultTransfer);
    if (!queue) {
        Log::CheckFailed("pOfxPayrollQueue");
        return false;
    }
    return queue->PSSendUpdateRequestOnly(quiet, longTimeout, disasterRecovery);
}

const StateReset queueReset(COfxPayrollQueue::DeleteQueue, StateReset::DestroyObjects);
