#include "exchange/onlinesendmanager.h"

#include "efile/vendordatarequestsummary.h"
#include "exchange/formatterfactory.h"
#include "exchange/olsuimessagehandler.h"
#include "exchange/payrolldatarequestsummary.h"
#include "exchange/psqueue.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/corekit/log.h"
#include "host/dialogkit/messages.h"
#include "host/hostbase/money.h"
#include "host/hostbase/select.h"
#include "host/ledgerentries/account.h"
#include "host/storehost/failedreads.h"
#include "host/wagecalc/payrolltransaction.h"
#include "host/windows/results.h"
#include "mapping/recorduse.h"
#include "resources/texts/service.h"
#include "service/behaviours.h"
#include "service/firstuploadmarks.h"
#include "service/payrollstatus.h"
#include "service/psdates.h"
#include "service/psdebug.h"
#include "service/psids.h"
#include "service/psverify.h"
#include "service/servicestates.h"
#include "service/serviceutils.h"
#include "sync/usagereportingpaycheckmarkinghandler.h"
#include "updates/updatepayrollinfo.h"

#include <algorithm>
#include <optional>
#include <vector>

using EmployeeManagement::SubscriptionDrivenBehaviors;

namespace {

using ItemType = COnlineSendManager::ItemType;
using enum COnlineSendManager::ItemType;

// Returns the queue item kind for an item type, or nullopt for the details of a response.
std::optional<std::int32_t> KindOf(ItemType type) {
    if (type == PayrollUpdate) return UpdateQueueItem;
    if (type == PayrollData) return DataQueueItem;
    if (type == UsageData) return UsageDataQueueItem;
    if (type == SignOnCheck) return SignOnQueueItem;
    return std::nullopt;
}

bool ShowsDirectDeposit() { return COnlineFeatureSendStatus::GetShowDDAndUsageDataInSendCenter(); }
bool ShowsVendorPayments() { return COnlineFeatureSendStatus::GetShowDD4VInSendCenter(); }

// A tax service that began with an update may have left payroll items without an ID. Those that nobody has used can do
// without, unless they are to be sent: a host may mark a new item without giving it one.
bool AnyPayrollItemNeedsServiceID() {
    DQEWrapper query = DQE::Select({RowKind::PayItems}, {Col::PayItem, Col::ToSend});
    query.SetStatement(Col::ServiceId, SelectOp::Is, "NULL");
    if (!query.DoQuery().Succeeded()) return false;
    std::vector<std::int32_t> items;
    for (bool row = query.First(); row; row = query.Next()) {
        if (query.GetInt(1) != 0) return true;
        items.push_back(query.GetInt(0));
    }
    return IsAnyPayItemUsedByTransaction(items);
}

// Returns whether the company can send its payroll here. Without direct deposit and the tax service, the session of a
// managed send would send nothing and show no reason. `tellUser` shows why not.
bool CanSendHere(bool tellUser) {
    const ReadWatch reads;
    const bool hasService = SubscriptionDrivenBehaviors().CanUploadPayrollData();
    if (hasService && COfxPayrollQueue::GetTransferType() != DefaultTransfer) return true;
    if (reads.Failed() || !tellUser) return false;
    MessageContextContainer({HERE}).InfoMsgO(hasService ? text::UploadsInBackground : text::NoPayrollService);
    return false;
}

// Deposits that are in time do not count: the late payroll is then that of an earlier check.
DateType32 EarliestPaycheck(const CPayrollDataRequestSummary& summary) {
    if (const auto& dates = summary.GetDirectDepositDates();
        summary.HasDirectDepositBeforeWarningCutoff() && !dates.empty())
        return *dates.begin();
    if (const auto& dates = summary.GetNonDirectDepositDates(); !dates.empty()) return *dates.begin();
    return NullDate;
}

} // namespace

COnlineSendManager::COnlineSendManager(COLSMessageHandler* handler, PayrollServiceTransferType type)
    : m_type(type), m_handler(handler) {
    ClearAndInitQueue();
}

COnlineSendManager::~COnlineSendManager() { DeleteQueue(); }

// --- the queue

bool COnlineSendManager::AssignServiceIDs() {
    const ReadWatch reads;
    // The sends of a company that has only applied for the tax service are whole too.
    const bool sendsTaxes = TaxServiceIsActive() || (TaxServiceIsPending() && !DirectDepositIsInUse());
    const bool isUnnumbered = sendsTaxes && AnyPayrollItemNeedsServiceID();
    // A company that has applied for direct deposit again may still have voids of its earlier deposits to send.
    const bool sendsEmployees = AnyServiceIsInUse() || ShouldAssignEmployeePSIDs();
    if (reads.Failed()) return false;
    if ((isUnnumbered || SubscriptionDrivenBehaviors().CanUploadCloudOrNonDDData()) &&
        !PayrollItemAssignPSIDs(false, false)) {
        Log::Detail("Failed to set PSID on  payroll service items!");
        return false;
    }
    if (sendsEmployees && !EmployeeManagement::CreateUsageReportingPaycheckMarkingHandler()
                               ->ScanAndUpdateAllEmployeePSIDS()
                               .Succeeded()) {
        Log::Detail("Failed to set PSID on employees!");
        return false;
    }
    return true;
}

bool COnlineSendManager::ClearAndInitQueue() {
    m_warningsPassed = false;
    m_initFailed = !AssignServiceIDs();
    if (m_initFailed) return false;
    if (m_pSendQueue) DeleteQueue();
    m_pSendQueue = COfxPayrollQueue::CreateQueue(m_type);
    if (!m_pSendQueue) {
        COLSMessage message(OLSMessage::CantCreatePayrollQueue);
        if (!Log::CheckFailed("m_pSendQueue") && m_handler) m_handler->HandleMessage(&message);
        return false;
    }
    m_pSendQueue->SetSendManager(this);
    return true;
}

void COnlineSendManager::DeleteQueue() {
    if (m_pSendQueue) COfxPayrollQueue::DeleteQueue();
    m_pSendQueue = nullptr;
    DeleteFormatters();
}

bool COnlineSendManager::AddQueueItems() {
    return PutBackFormerMarks() &&
           std::ranges::all_of(m_itemTypes, [this](ItemType type) { return AddQueueItemOfType(type); });
}

bool COnlineSendManager::AddQueueItemOfType(ItemType type) {
    if (!m_pSendQueue) return false;
    if (GetItemOfType(type)) return true;
    constexpr std::uint32_t failed = COfxQueue::noIndex;
    if (type == PayrollUpdate) return m_pSendQueue->AddPayrollUpdateQueueItem(NormalUpdate) != failed;
    if (type == SignOnCheck) return m_pSendQueue->AddPayrollUpdateQueueItem(QuietUpdate) != failed;
    if (type == UsageData) return m_pSendQueue->AddPayrollUsageDataQueueItem() != failed;
    if (type != PayrollData) return true;
    const bool first = m_firstDataItem;
    if (m_pSendQueue->AddPayrollDataQueueItem(first, first, false, NullDate) == failed) return false;
    m_firstDataItem = false;
    return true;
}

COfxQueueItem* COnlineSendManager::GetItemOfType(ItemType type) const {
    const std::optional<std::int32_t> kind = KindOf(type);
    if (!m_pSendQueue || !kind) return nullptr;
    const auto& items = m_pSendQueue->GetItems();
    const auto found = std::ranges::find_if(items, [&](const auto& item) { return item->GetKind() == *kind; });
    return found == items.end() ? nullptr : found->get();
}

void COnlineSendManager::EnableRequest(ItemType type, bool enable) {
    COfxQueueItem* const item = GetItemOfType(type);
    if (!item) return;
    const bool waitsForUpdate = type == PayrollData || type == UsageData;
    item->SetState(!enable ? REQUEST_INACTIVE : waitsForUpdate ? REQUEST_PENDING : REQUEST_ACTIVE);
}

std::shared_ptr<CWendraSummaryData> COnlineSendManager::GetRequestSummary(ItemType type) const {
    COfxQueueItem* const item = GetItemOfType(type);
    return item ? item->GetRequestSummary() : nullptr;
}

std::shared_ptr<CWendraSummaryData> COnlineSendManager::GetResponseSummary(ItemType type) const {
    COfxQueueItem* const item = GetItemOfType(type);
    return item ? item->GetResponseSummary() : nullptr;
}

std::shared_ptr<CPayrollDataRequestSummary> COnlineSendManager::GetDataSummary() const {
    return std::static_pointer_cast<CPayrollDataRequestSummary>(GetRequestSummary(PayrollData));
}

bool COnlineSendManager::CreateCompanyAdjustmentTxns() { return CreateAdjustingTxns(GetSystemDate()) == 1; }

DateType32 COnlineSendManager::GetAccessDate() const { return m_pSendQueue ? m_pSendQueue->GetAccessDate() : NullDate; }

bool COnlineSendManager::IsThereNothingToSend() const {
    if (!GetItemOfType(PayrollData) || !ShowsVendorPayments() || ShowsDirectDeposit() ||
        COnlineFeatureSendStatus::GetShowCloudInSendCenter())
        return false;
    const auto summary = GetDataSummary();
    if (!summary) return true;
    const VendorDataRequestSummary& vendors = summary->GetVendorRequestSummary();
    return vendors.GetUnsentCount() == 0 && vendors.GetVoidedCount() == 0 && vendors.GetSecondPendingCount() == 0;
}

// --- before a send

bool COnlineSendManager::Init(bool stopBeforeFundingQuestions, bool withWarnings) {
    m_warningsPassed = false;
    m_asksAboutFunding = withWarnings && !stopBeforeFundingQuestions;
    if (m_initFailed || !m_pSendQueue || !CanSendHere(IsFromSendCenter())) return false;
    const PayrollServiceTransferType type = COfxPayrollQueue::GetTransferType();
    if (type == OstrelTransfer && !CreateCompanyAdjustmentTxns()) return false;
    if (!AddQueueItems()) return false;
    m_warningsPassed = !withWarnings || ShowSendWarnings(stopBeforeFundingQuestions);
    return m_warningsPassed;
}

bool COnlineSendManager::ShowSendWarnings(bool stopBeforeFundingQuestions) {
    const auto summary = GetDataSummary();
    if (!summary || !m_handler || !CheckServiceLiabilityFunds(*summary)) return false;
    DropPaymentsThatAreTooOld(*summary);
    if (!ShowsDirectDeposit() && !ShowsVendorPayments()) return false;
    if (TaxServiceIsActive() && summary->HasPriorQuarterPaycheck()) {
        COLSMessage message(OLSMessage::WarnPrevQtrPayments);
        m_handler->HandleMessage(&message);
    }
    return stopBeforeFundingQuestions || AskAboutLateFunding(*summary);
}

bool COnlineSendManager::CheckServiceLiabilityFunds(const CPayrollDataRequestSummary& summary) {
    CAccnt account;
    const ReadWatch reads;
    GetPPayrollDynPrefs()->GetServiceLiabAccnt(account);
    if (reads.Failed()) return false;
    if (!account.IsValid()) {
        COLSMessage message(OLSMessage::PromptForLiability);
        message.AddParam(OLSParam::LiabilityAccount, &account);
        if (m_handler->HandleMessage(&message) != &account) return false;
        if (!StoreWithdrawalAccount(account)) return false;
    }

    const BalType none = BalFromCents(0);
    const BalType payroll =
        BalAdd(BalAdd(summary.GetDirectDepositTotal(), summary.GetTaxTotal()), summary.GetTaxAdjustmentTotal());
    const BalType vendors = summary.GetVendorRequestSummary().GetTotal();
    const BalType balance = account.GetEndingBalance();
    if ((payroll > none && balance < payroll) || (vendors > none && balance < none)) {
        const Util::TString balanceText = Money2Str(balance), name = account.GetName(),
                            needed = Money2Str(BalAdd(payroll, vendors));
        COLSMessage message(OLSMessage::WarnInsufficientFunds);
        message.AddParam(OLSParam::Balance, &balanceText);
        message.AddParam(OLSParam::AccountName, &name);
        message.AddParam(OLSParam::AmountNeeded, &needed);
        m_handler->HandleMessage(&message);
    }
    return true;
}

void COnlineSendManager::DropPaymentsThatAreTooOld(CPayrollDataRequestSummary& summary) {
    VendorDataRequestSummary& vendors = summary.GetVendorRequestSummary();
    if (!summary.HasLateDirectDeposit() && !vendors.HasTooOldPayments()) return;
    COLSMessage message(OLSMessage::WarnRestrictedPayments);
    message.AddParam(OLSParam::RequestSummary, &summary);
    m_handler->HandleMessage(&message);
    if (summary.HasLateDirectDeposit()) COnlineFeatureSendStatus::SetShowDDInSendCenter(0);
    if (vendors.HasTooOldPayments()) vendors.HoldBackPayments();
}

// Payments that will reach the bank late are sent only if the user confirms. Voids of vendor payments always are.
bool COnlineSendManager::AskAboutLateFunding(CPayrollDataRequestSummary& summary) {
    VendorDataRequestSummary& vendors = summary.GetVendorRequestSummary();
    const bool vendorsLate = vendors.HasLatePayments() && !vendors.AreHeldBack();
    const DateType32 cutoff = summary.GetWarningCutoffDate();
    const std::uint8_t taxes = summary.HasTaxesBeforeWarningCutoff();
    const std::uint8_t directDeposit = summary.HasDirectDepositBeforeWarningCutoff();
    const auto confirmed = [&](COLSMessage&& message) { return m_handler->HandleMessage(&message) != nullptr; };
    const auto aboutVendors = [&](std::uint32_t id) {
        COLSMessage message(id);
        message.AddParam(OLSParam::CutoffDate, &cutoff);
        return message;
    };

    if ((taxes || directDeposit) && vendorsLate) {
        if (confirmed(aboutVendors(OLSMessage::WarnLateVendorPayment))) return true;
        COnlineFeatureSendStatus::SetShowDDInSendCenter(0);
        vendors.HoldBackPayments();
        return ShowsVendorPayments();
    }
    if (ShowsDirectDeposit() && (taxes || directDeposit)) {
        const DateType32 earliest = EarliestPaycheck(summary);
        COLSMessage message(OLSMessage::WarnLatePayroll);
        message.AddParam(OLSParam::TaxesLate, &taxes);
        message.AddParam(OLSParam::DirectDepositLate, &directDeposit);
        message.AddParam(OLSParam::EarliestLateDate, &earliest);
        if (!confirmed(std::move(message))) {
            COnlineFeatureSendStatus::SetShowDDInSendCenter(0);
            if (vendors.GetUnsentCount() == 0 && vendors.GetVoidedCount() == 0)
                COnlineFeatureSendStatus::SetShowDD4VInSendCenter(0);
        }
    }
    if (ShowsVendorPayments() && vendorsLate && !confirmed(aboutVendors(OLSMessage::WarnLateVendorDDPayment)))
        vendors.HoldBackPayments();
    return ShowsDirectDeposit() || ShowsVendorPayments();
}

// What was in time when the Send Center was opened can be late by now, or too old for the service.
bool COnlineSendManager::RepeatOutdatedWarnings() {
    const auto summary = m_warningsPassed && m_asksAboutFunding ? GetDataSummary() : nullptr;
    const auto fundingDays = static_cast<std::int16_t>(GetFundingModelFromDB());
    if (!summary || summary->GetWarningCutoffDate() == GetCutoffDateForWarning(fundingDays)) return true;
    const bool sendsPayroll = GetItemOfType(PayrollData)->GetState() != REQUEST_INACTIVE; // a host can leave it out
    if (!sendsPayroll && summary->GetVendorRequestSummary().GetUnsentCount() == 0) return true;
    m_warningsPassed = summary->Calculate() && ShowSendWarnings(/*stopBeforeFundingQuestions=*/false);
    return m_warningsPassed;
}

// --- the send

bool COnlineSendManager::GoOnline(PSStatusLog& log) {
    const bool getUpdate = PSDebugFlag("DebugDownloadPatch", true);
    const bool exchange = PSDebugFlag("DebugPayrollService", true);
    const bool hasTaxService = TaxServiceIsInUse();
    const OnlineConnectionGuard connection;
    // The service may have ended while the Send Center was open.
    if (!m_pSendQueue || !CanSendHere(IsFromSendCenter()) || !RepeatOutdatedWarnings()) return false;
    if (exchange && !RunExchange(log)) return false;
    const std::int32_t result = getUpdate && m_type != PinCheckTransfer ? GetPayrollUpdate() : 0;
    if (hasTaxService) RecordPayrollUpdate(result);
    return true;
}

bool COnlineSendManager::RunExchange(PSStatusLog& log) {
    if (!PayrollStatus::GetRealmID().IsEmpty() && !GetPPayrollDynPrefs()->SetWendraSendCompanyInfo(1)) return false;
    if (!m_pSendQueue->PSSessionSendRequest(log)) return false;
    for (const auto& item : m_pSendQueue->GetItems()) {
        if (item->GetState() == REQUEST_ACTIVE &&
            !Log::CheckFailed("pQueueItem->m_state != COfxQueueItem::REQUEST_ACTIVE"))
            break;
    }
    return true;
}

std::int32_t COnlineSendManager::GetPayrollUpdate() {
    if (!m_handler) return 0;
    std::int32_t result = 0;
    COLSMessage message(OLSMessage::LaunchForegroundDownload);
    message.AddParam(OLSParam::DownloadResult, &result);
    m_handler->HandleMessage(&message);
    if (result >= 0) Log::Trace("Payroll Update completed successfully. Channel: Patch~Payroll");
    return result;
}

void COnlineSendManager::RecordPayrollUpdate(std::int32_t result) {
    if (result >= 0) {
        const OEDateTime& time = m_pSendQueue->GetConnectTime();
        SetPayrollUpdateDate(DateType32(time.GetMonth(), time.GetDay(), time.GetFullYear()));
        return;
    }
    if (HRESULT_CODE(result) == ErrorCancelled || !m_handler) return;
    const auto code = static_cast<std::int16_t>(HRESULT_CODE(result));
    COLSMessage message(OLSMessage::UpdatePayrollInstructMsg);
    message.AddParam(OLSParam::DownloadError, &code);
    m_handler->HandleMessage(&message);
}

// --- messages from the exchange

bool COnlineSendManager::GetPinFromHandler(COLSMessageHandler* handler, char* pin, std::uint32_t limit) {
    std::uint8_t given = 0;
    COLSMessage message(OLSMessage::GetPin);
    message.AddParam(OLSParam::PinBuffer, pin);
    message.AddParam(OLSParam::PinLimit, &limit);
    message.AddParam(OLSParam::PinGiven, &given);
    COLSUIMessageHandler::DispatchToHandler(&message, handler, nullptr);
    return given;
}

bool COnlineSendManager::OnResponseDataChanged(ItemType group, ItemType detail, std::int16_t index) {
    if (!m_handler) return false;
    const std::uint32_t types[] = {static_cast<std::uint32_t>(group), static_cast<std::uint32_t>(detail)};
    std::uint8_t more = 0;
    COLSMessage message(OLSMessage::ResponseDataChanged);
    message.AddParam(OLSParam::ResponseGroup, &types[0]);
    message.AddParam(OLSParam::ResponseDetail, &types[1]);
    message.AddParam(OLSParam::ResponseIndex, &index);
    message.AddParam(OLSParam::WantsNextIndex, &more);
    m_handler->HandleMessage(&message);
    return more;
}

void COnlineSendManager::RecordVendorResponse(const Util::TString& title, const Util::TString& report) {
    if (!m_handler) return;
    COLSMessage message(OLSMessage::RecordVendorResponse);
    message.AddParam(OLSParam::VendorTitle, &title);
    message.AddParam(OLSParam::VendorReport, &report);
    m_handler->HandleMessage(&message);
}

void COnlineSendManager::SetForcefullyCloseSendCenter(bool close) {
    if (!m_handler) return;
    const std::uint8_t flag = close;
    COLSMessage message(OLSMessage::ForceCloseSendCenter);
    message.AddParam(OLSParam::MustClose, &flag);
    m_handler->HandleMessage(&message);
}

void COnlineSendManager::SetUseUsageDataTimeout(bool use) {
    if (m_pSendQueue) m_pSendQueue->SetUseUsageDataTimeout(use);
}
