// Applies the service's response to an update request: statuses, IDs, the download, and last the token. Until the token
// is stored the service sends the same data again, so a failure at any step loses nothing.
#include "exchange/payrollupdateresponsesummary.h"
#include "exchange/performancemonitor.h"
#include "exchange/pspalvosession.h"
#include "exchange/psqueue.h"
#include "exchange/psqueuedebug.h"
#include "foundation/ofxtext.h"
#include "foundation/supportreset.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/corekit/log.h"
#include "host/corekit/scopedvalue.h"
#include "host/dialogkit/messages.h"
#include "host/hostbase/select.h"
#include "host/journalengine/views.h"
#include "host/ofxmodel/objects.h"
#include "host/small/editioninfo.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/transactionguards.h"
#include "host/wageassets/resources.h"
#include "host/windows/results.h"
#include "resources/messages.h"
#include "resources/texts/restrictions.h"
#include "resources/texts/service.h"
#include "resources/texts/status.h"
#include "service/accountreturn.h"
#include "service/behaviours.h"
#include "service/firstuploadmarks.h"
#include "service/fsfeatures.h"
#include "service/hcmhelper.h"
#include "service/psdates.h"
#include "service/psids.h"
#include "service/psidshared.h"
#include "service/servicestates.h"
#include "service/taxservicemarks.h"
#include "sync/downloadmanager.h"
#include "sync/nonddhelper.h"
#include "sync/psmanage.h"
#include "sync/unsentdeposits.h"

#include <cstdlib>
#include <optional>

using EmployeeManagement::SubscriptionDrivenBehaviors;

// Why the upload that follows an update is held back, so that the user can look at the payroll first.
enum class UploadHold : std::uint8_t {
    None,
    PaidPayrollIsMissing, // in the company file, so that the upload may pay it again
    LostDepositsTooOld,   // they never arrived, and can no longer be sent
    TaxesAreMissing,      // in the upload, because the tax service has only just begun
    DataWasRecovered,
};

// What an exchange does with the data of an update.
enum class DataUse : std::uint8_t {
    Download,
    Skip,              // there is none, or it is not for this exchange or this company
    LeaveToSendCenter, // the company file lacks payroll, and only the Send Center lists it
    StopFirstUpload,   // the company file lacks payroll, which must be looked at before that upload
};

namespace {

constexpr char guidelineAccessPoint[] = "SEND_PAYROLL_DATA_DR";

bool IsBackground() { return COfxPayrollQueue::GetTransferType() == BackgroundTransfer; }

std::int64_t TokenNumber(const char* token) { return std::strtoll(token, nullptr, 10); }

GUIDELINESTATUS GuidelineStatusOf(std::uint16_t mode) {
    constexpr GUIDELINESTATUS statuses[] = {GUIDELINE_STARTED, GUIDELINE_INTEGRATED, GUIDELINE_TERMINATED};
    return mode < std::size(statuses) ? statuses[mode] : GUIDELINE_NONE;
}

bool ExchangeAppliesDownloads() {
    const PayrollServiceTransferType type = COfxPayrollQueue::GetTransferType();
    return type == DirectDepositTransfer || type == OstrelTransfer || type == BalanceFileTransfer ||
           HcmHelper::IsGuidelineEnabledForDR();
}

// The sync without direct deposit books the service's payroll transactions and skips the rest.
bool AnotherExchangeApplies(const OEPayrollUpdateData& data) {
    return AnyServiceIsInUse() ||
           (data.GetNumPayrollTxMod() != 0 && NonDDHelper::GetInstance().GetNonDDEligibilityStatus());
}

void RecordRecoveryFigure(bool recovering) {
    try {
        PerformanceDataMonitor::AddData("isDisasterRecovery_Ofx", recovering ? 1.0 : 0.0);
    } catch (...) { // a lost figure must not stop the download
    }
}

// Returns the type of the upload that follows the update, or no value if none does.
std::optional<PayrollServiceTransferType> NextUpload(const COfxPayrollQueue& queue) {
    const COfxQueueItem* const data = queue.GetPayrollDataQueueItem();
    if (!data || data->GetState() != REQUEST_PENDING) return std::nullopt;
    return COfxPayrollQueue::GetTransferType();
}

// Whether an update stores the service statuses that it brings. The response to an upload of a company without direct
// deposit reports them too, and they are stored then.
bool UpdateStoresStatuses(const COfxPayrollQueue& queue) {
    const bool uploadReportsThem =
        NextUpload(queue) == DirectDepositTransfer && NonDDHelper::GetInstance().GetNonDDEligibilityStatus();
    return !IsBackground() && !uploadReportsThem;
}

// The details of the final status.
TextId TextOf(UploadHold hold) {
    switch (hold) {
    case UploadHold::PaidPayrollIsMissing: return text::PaidPayrollIsMissing;
    case UploadHold::LostDepositsTooOld: return text::LostDepositsTooOld;
    case UploadHold::DataWasRecovered: return text::PayrollNotSentYet;
    case UploadHold::TaxesAreMissing: // has a message box of its own
    case UploadHold::None: break;
    }
    return {};
}

// Whether the service will pay the direct deposits of that upload.
bool PaysDepositsNext(const COfxPayrollQueue& queue) {
    const auto upload = NextUpload(queue);
    return DirectDepositIsInUse() && (upload == DirectDepositTransfer || upload == OstrelTransfer);
}

// The end of the tax service ends direct deposit too.
bool EndsDirectDeposit(const OEPayrollUpdateRs& response, bool endsTaxService) {
    const OEDirectDepositStatus* const status = response.GetDirectDepositStatus();
    if (!DirectDepositIsInUse()) return false;
    if (endsTaxService) return true;
    if (!status || !status->ValidateTag(OE_ID_HALVPS_DIRDEPMODE)) return false;
    const std::uint16_t mode = status->GetDirectDepositMode();
    return mode == ESG_FS_INACTIVE || mode == ESG_FS_TERMINATED;
}

// Whether payroll that the company file lacks is only listed, and this update lists none. The service sends it once, so
// it must be left to the Send Center. Companies that upload in the background have none.
bool LeavesListToSendCenter(const COfxPayrollQueue& queue) {
    const bool isUpdateAlone = !queue.GetSendManager() && !queue.GetPayrollDataOrUsageDataQueueItem();
    return isUpdateAlone && !TaxServiceIsActive() &&
           (AnyServiceIsInUse() || SubscriptionDrivenBehaviors().CanUploadCloudData());
}

// Returns whether a warning was shown.
bool WarnOfRecovery(bool transRecreated, bool companyInfoChanged) {
    const bool deposits = COfxPayrollQueue::GetTransferType() == DirectDepositTransfer;
    if (transRecreated && deposits)
        WarnMsgWithHelpO({HERE}, text::DepositsRecreated, "HAP_PS_ERROR_RECOVERY_DIRECT_DEPOSIT");
    else if (transRecreated) WarnMsgWithHelpO({HERE}, text::TransactionsRecreated, "HAP_ERROR_RECOVERY");
    if (!deposits || !companyInfoChanged) return transRecreated;
    const bool hasSettings = CActiveSKU().GetDetails().HasFeature("NUN_Brisvane");
    WarnMsgO({HERE}, hasSettings ? text::CompanySettingsChanged : text::CompanyPreferencesChanged);
    return true;
}

// Paychecks that were written before the tax service began are not marked to send, since the company may have paid
// their taxes itself. Saving one again marks it.
void TellOfPaychecksBeforeTaxService() {
    const DateType32 since = GetOnTaxServiceDate();
    if (since.IsZero()) return;
    const DateType32 start = QuarterToDate(DateToQuarter(since), FirstDayOfPeriod);
    DQEWrapper query = DQE::Select({RowKind::Paychecks}, {Col::Line});
    query.SetStatement(Col::OnlineState, SelectOp::Equal, ONLINE_NOT_TO_SEND);
    query.SetStatement(Col::EverSent, SelectOp::Equal, NeverSent);
    query.SetStatement(Col::IsVoid, SelectOp::Equal, false);
    query.SetStatement(Col::Date, SelectOp::AtLeast, start);
    query.SetExistsOnly();
    if (query.DoQuery().Succeeded() && !query.ResultExists()) return;
    MessageContextContainer({HERE}).InfoMsgO(
        textlist::Service,
        Util::FormatText(ResourceText(text::PaychecksBeforeTaxService).c_str(), DateToString(start, FourDigitYear)));
}

// The current values of the statuses on which an upload depends.
struct ServiceStatuses {
    std::int32_t taxService = GetFeatureActivationStatus(FeatureTFP);
    std::int32_t directDeposit = GetFeatureActivationStatus(FeatureDD);
    std::uint32_t activeSince = GetPPayrollDynPrefs()->GetWendraDtActive();

    bool operator==(const ServiceStatuses&) const = default;
};

} // namespace

// What one update has done so far.
struct CPayrollServiceManager::UpdateProgress {
    OEString message; // for the user, about the statuses
    ServiceStatuses statusesBefore;
    bool transRecreated = false;
    bool companyInfoChanged = false;
    bool recordsLocked = false;    // by another user, so that the data was not applied
    bool lacksPaidPayroll = false; // an upload follows that may pay it again
    bool isSettled = true;         // false if the data is left to the Send Center
    bool attended = false;         // a user is there to read messages, and the company has a service
    bool warned = false;           // of recovered data
};

PSStatErrCode CPayrollServiceManager::UpdateVXData(OEPayrollUpdateRs* response, std::uint8_t downloadOption,
                                                   bool& noService) {
    UpdateProgress progress;
    m_freedTooOldDeposit = m_lostHistory = false;
    const PSStatErrCode result = ApplyUpdate(*response, progress);
    m_unanswered = {}; // releases their locks
    noService = NoServiceIsInUse();
    const bool applied = result == PSStatSuccess;

    // Also after a failure: the next download finds these transactions in the file and warns of nothing.
    progress.attended = !IsBackground() && AnyServiceIsInUse();
    progress.warned = progress.attended && downloadOption != QuietUpdate &&
                      WarnOfRecovery(progress.transRecreated, progress.companyInfoChanged);
    if (!Finish(progress.message, applied && progress.isSettled) && applied) return Failed(PSStatNotProcessed);
    return applied ? PrepareUpload(progress) : result;
}

// Returns PSStatSuccessWithText, which stops the exchange before its upload, if the user is to look at the payroll
// first.
PSStatErrCode CPayrollServiceManager::PrepareUpload(const UpdateProgress& progress) {
    const UploadHold hold = FindHold(progress);
    const bool stops = hold != UploadHold::None || progress.warned;
    // Only a first upload carries the year that one has marked, unless the tax service is to start next year.
    const bool sendsYear = m_bSendTaxReady && !stops && !TaxServiceIsWantedNextYear();
    if (!sendsYear && FormerMarksAreKept()) {
        if (!PutBackFormerMarks()) return Failed(PSStatNotProcessed);
        RebuildUploads();
    }
    if (NextUpload(*m_pQueue) == DirectDepositTransfer && !UnmarkUnusedPayrollItems())
        return Failed(PSStatNotProcessed);
    if (UploadLacksTaxes()) WarnMsgO({HERE}, text::TaxServiceBeganDuringSend);
    if (MustTellOfHistory(progress, stops)) TellOfPaychecksBeforeTaxService();

    const PSStatErrCode result = stops ? PSStatSuccessWithText : PSStatSuccess;
    RecordStatus(progress.attended || stops ? PSKindConfirmation : PSKindServiceStatus, result, TextOf(hold));
    return result;
}

// Of several reasons, the final status tells the first one here. The message box about missing taxes comes beside any.
UploadHold CPayrollServiceManager::FindHold(const UpdateProgress& progress) const {
    if (progress.lacksPaidPayroll) return UploadHold::PaidPayrollIsMissing;
    // The deposits of a first upload are history, so their age does not matter.
    if (m_freedTooOldDeposit && !m_bSendTaxReady) return UploadHold::LostDepositsTooOld;
    if (UploadLacksTaxes()) return UploadHold::TaxesAreMissing;
    return progress.warned && NextUpload(*m_pQueue).has_value() ? UploadHold::DataWasRecovered : UploadHold::None;
}

// Its type was chosen before the update, for direct deposits or for a mere application. Neither carries taxes.
bool CPayrollServiceManager::UploadLacksTaxes() const {
    const auto upload = NextUpload(*m_pQueue);
    const bool isForApplication = upload == BalanceFileTransfer && !m_bSendTaxReady;
    return (upload == DirectDepositTransfer || isForApplication) && TaxServiceIsActive();
}

// Whether to tell the user that no upload brings the tax service the paychecks from before its start.
bool CPayrollServiceManager::MustTellOfHistory(const UpdateProgress& progress, bool stops) const {
    if (!TaxServiceIsActive()) return false;
    if (m_bSendTaxReady) return stops; // a first upload brings them
    const bool hasBegun = progress.statusesBefore.taxService != ESG_FS_ACTIVE;
    return progress.attended && (hasBegun || m_lostHistory);
}

// DATA.md explains the order of these steps. Only the last one stores the sync token, so after any earlier return the
// next update brings the same data again. The end of the last service clears the token. A step that fails records it in
// the session's log.
PSStatErrCode CPayrollServiceManager::ApplyUpdate(OEPayrollUpdateRs& response, UpdateProgress& progress) {
    if (!DisplayComplSettingsMessage(response)) return PSStatAborted;
    const ReadWatch reads; // a service that cannot be read looks like none, and the data would be skipped for good
    const bool isReturning = AppliesAgain();
    const bool storesStatuses = UpdateStoresStatuses(*m_pQueue);
    const bool endsTaxService = storesStatuses && EndsTaxService(response);
    if (storesStatuses && !endsTaxService) {
        const PSStatErrCode statuses = BeginsTaxService(response) ? TakeStartOfTaxService(response, progress.message)
                                                                  : StoreStatusesOfUpdate(response, progress.message);
        if (!PSStatusLog::IsStatusOK(statuses)) return statuses;
    }
    SyncGuidelineStatus(response.GetGuidelineStatus());
    RestrictDownload();
    RecordRecoveryFigure(m_bDisasterRecovery);

    const PSStatErrCode ids = DebugIgnoreServerIDs() ? PSStatSuccess : UpdateLocalIds(&response);
    if (!PSStatusLog::IsStatusOK(ids)) return Failed(ids == PSStatRecordsLocked ? ids : PSStatNotProcessed);

    const DataUse use = UseOfData(response, isReturning);
    if (reads.Failed()) return Failed(PSStatNotProcessed);
    if (use == DataUse::LeaveToSendCenter) {
        progress.isSettled = false;
        return PSStatSuccess;
    }
    if (use == DataUse::StopFirstUpload) {
        WarnMsgO({HERE}, text::PayrollBeforeFirstUpload);
        RecordStatus(PSKindConfirmation, PSStatSuccessWithText);
        return PSStatSuccessWithText;
    }

    const bool downloadFailed = use == DataUse::Download && !Download(*response.GetPayrollUpdateData(), progress);
    // After a lock or a failed read, the next update can download the data and then end the tax service. No other
    // failure may keep the service from ending.
    const bool endsLater = downloadFailed && (progress.recordsLocked || reads.Failed());
    if (endsTaxService && !endsLater) {
        const PSStatErrCode statuses = StoreStatusesOfUpdate(response, progress.message);
        if (!PSStatusLog::IsStatusOK(statuses)) return statuses;
        RebuildUploads();
    }
    if (downloadFailed) return PSStatNotProcessed;

    progress.lacksPaidPayroll = PaysDepositsNext(*m_pQueue) && FileLacksPayroll(response, /*orVoids=*/false);
    if (reads.Failed()) return Failed(PSStatNotProcessed); // the service reports such payroll only once
    return SettleUpdate(response, use) ? PSStatSuccess : Failed(PSStatNotProcessed);
}

DataUse CPayrollServiceManager::UseOfData(OEPayrollUpdateRs& response, bool isReturning) const {
    // A company whose new application is turned down leaves its account again, and would take all that it has for new.
    const bool hasLeftAgain = isReturning && NoServiceIsInUse();
    const bool downloads = response.GetPayrollUpdateData() && !hasLeftAgain && ExchangeAppliesDownloads();
    const bool leavesList = !m_bDisasterRecovery && LeavesListToSendCenter(*m_pQueue); // a recovered file lacks all
    if ((m_bSendTaxReady || leavesList) && FileLacksPayroll(response))
        return leavesList ? DataUse::LeaveToSendCenter : DataUse::StopFirstUpload;
    return downloads ? DataUse::Download : DataUse::Skip;
}

// Stores the token and the marks that the response settles. No token is stored if another exchange is to get the data,
// or if the company has no service and uploads no data.
bool CPayrollServiceManager::SettleUpdate(const OEPayrollUpdateRs& response, DataUse use) {
    const ReadWatch reads;
    const OEPayrollUpdateData* const data = response.GetPayrollUpdateData();
    const bool isForAnother = use == DataUse::Skip && data && AnotherExchangeApplies(*data);
    if (isForAnother || reads.Failed()) return !reads.Failed();
    if (IsBackground() || !NoServiceIsInUse() || SubscriptionDrivenBehaviors().CanUploadCloudOrNonDDData())
        return StoreTokenAndSettlePaychecks(response) && !reads.Failed();
    // Without a service, deposits that have not arrived are to be paid in another way.
    if (!ResetPaychecksNotReceived(response) || reads.Failed()) return false;
    PSWriteLocalNextIDs(); // as with a token. Otherwise a restored backup would stay out of date after every update.
    return true;
}

// Of the payroll that waits, the tax service gets only what it is to pay.
PSStatErrCode CPayrollServiceManager::TakeStartOfTaxService(const OEPayrollUpdateRs& response, OEString& message) {
    const ReadWatch reads;
    RollbackOnExit transaction; // without the status, the next update would misjudge what is settled here
    if (!transaction || !ResetPaychecksNotReceived(response) || !PutBackFormerMarks())
        return Failed(PSStatNotProcessed);
    // The service may have the payroll items only from uploads without a PIN, as in BeginTaxService.
    const bool areNumbered = GetPPayrollDynPrefs()->GetLocalNextPayrollItemID() > INITIAL_ID_VALUE;
    if (areNumbered && !PayrollItemAssignPSIDs(false, /*remarkNumbered=*/true)) return Failed(PSStatNotProcessed);
    const bool hadTaxService = GetPPayrollDynPrefs()->GetWendraDtActive() != 0;
    const PSStatErrCode statuses = StoreStatusesOfUpdate(response, message);
    if (!PSStatusLog::IsStatusOK(statuses)) return statuses;
    // The company has paid the taxes of the checks in a first upload.
    const bool hasFirstUpload = FormerMarksAreKept();
    const bool settled =
        HandChecksToTaxService(hadTaxService || hasFirstUpload) && (!hasFirstUpload || MarkPayrollSinceFirstUpload());
    return settled && !reads.Failed() && transaction.Commit() ? statuses : Failed(PSStatNotProcessed);
}

// Also tells the user of the deposits that the end of direct deposit leaves unpaid.
PSStatErrCode CPayrollServiceManager::StoreStatusesOfUpdate(const OEPayrollUpdateRs& response, OEString& message) {
    const ReadWatch reads;
    UnsentDeposits unsent; // read first, because the end of the tax service clears the marks
    if (EndsDirectDeposit(response, EndsTaxService(response)))
        unsent = FindUnsentDeposits(response.GetPayrollUpdateData());
    if (reads.Failed()) return Failed(PSStatNotProcessed);
    const PSStatErrCode statuses = UpdateServiceStatuses(response, message);
    if (DirectDepositIsInUse()) return statuses;
    if (unsent.payments) message += ResourceText(text::DepositsWillNotBePaid).str() + "\n\n";
    if (unsent.voids) message += ResourceText(text::VoidsWillNotBeSent).str() + "\n\n";
    return statuses;
}

PSStatErrCode CPayrollServiceManager::Failed(PSStatErrCode code) {
    RecordStatus(PSKindServiceIDs, code);
    return code;
}

// Returns false if the user cancels the exchange. News from the service may correct the settings, so the user is asked
// only when there is none.
bool CPayrollServiceManager::DisplayComplSettingsMessage(const OEPayrollUpdateRs& response) {
    const bool invalid = m_bComplianceSettingsValidated && !m_bAllComplianceSettingsValid;
    if (!invalid || COfxPayrollQueue::GetTransferType() == PinCheckTransfer ||
        TokenNumber(GetPPayrollDynPrefs()->GetWendraToken().c_str()) < TokenNumber(response.GetToken().GetText()) ||
        VXActionMessageO({HERE}, message::ComplianceSettingsInvalid) == answer::ComplianceSettingsInvalid::Continue) {
        return true;
    }
    m_hrStatus = E_FAIL;
    if (PSSessionBase::_pSessionBase) PSSessionBase::_pSessionBase->AbortRequest();
    m_pQueue->SetStatInfo(PSStatCancelled);
    RecordStatus(PSKindNetwork, PSStatAborted);
    return false;
}

// --- the status of the 401(k) provider

// A failure does not stop the update.
void CPayrollServiceManager::SyncGuidelineStatus(const OEGuidelineStatus* status) {
    if (!HcmHelper::IsGuidelineEnabled() || !status || !status->ValidateTag(OE_ID_HALVPS_GUIDELINEMODE)) return;
    HcmHelper::InitializeTrackingParams();
    if (!PSStatusLog::IsStatusOK(UpdateGuidelineStatus(status)))
        HcmHelper::TrackingForGuideline("GUIDELINE_STATUS_NOT_SYNCED_DR", guidelineAccessPoint, "");
}

PSStatErrCode CPayrollServiceManager::UpdateGuidelineStatus(const OEGuidelineStatus* status) {
    try {
        if (!HcmHelper::SetGuidelineStatus(GuidelineStatusOf(status->GetGuidelineMode()))) return PSStatNotProcessed;
        HcmHelper::TrackingForGuideline("GUIDELINE_STATUS_SYNCED_DR", guidelineAccessPoint, "");
        return PSStatSuccess;
    } catch (...) {
        Log::Error("HCM::Duduruzur::Error while Updating Duduruzur Status from OFX");
        return PSStatNotProcessed;
    }
}

// --- the download

// Without the tax service a company takes only payroll transactions, and in a recovery not even those.
void CPayrollServiceManager::RestrictDownload() {
    if (IsBackground() || !SubscriptionDrivenBehaviors().ShouldRestrictUpdateDuringSync()) return;
    m_bSkipPaycheckMods = m_bSkipCompanyInfo = m_bSkipEmployees = m_bSkipPayrollItems = true;
    if (m_bDisasterRecovery || !ExchangeAppliesDownloads()) m_bSkipPayrollTxs = true;
}

// Whether the response has paychecks or voids that the company file lacks and that a download does not add. Once the
// token is stored, the service does not report them again.
bool CPayrollServiceManager::FileLacksPayroll(OEPayrollUpdateRs& response, bool orVoids) const {
    const bool takesNoPaychecks = m_bSkipPaycheckMods != 0;
    CPayrollUpdateResponseSummary update;
    update.SetResponse(response.GetPayrollUpdateData(), &response, {.records = takesNoPaychecks, .depositsOnly = true});
    return update.GetUnrecordedPaycheckCount() != 0 ||
           (orVoids && takesNoPaychecks && update.GetUnrecordedVoidCount() != 0);
}

bool CPayrollServiceManager::Download(OEPayrollUpdateData& data, UpdateProgress& progress) {
    CDownloadManager download(this, &data);
    const ScopedValue downloading(m_bDownloading, 1);
    // The service's version of a record replaces the one that waits. The data is empty if only statuses were stored.
    if (data.AnyValidPresent() || progress.statusesBefore != ServiceStatuses()) RebuildUploads();
    const bool applied = download.Update(progress.transRecreated, progress.companyInfoChanged);
    progress.recordsLocked = download.FoundRecordsLocked();
    return applied;
}

// The token and the marks that the response settles are stored together or not at all.
bool CPayrollServiceManager::StoreTokenAndSettlePaychecks(const OEPayrollUpdateRs& response) {
    RollbackOnExit transaction;
    const ReadWatch reads;
    const OEPayrollUpdateData* const data = response.GetPayrollUpdateData();
    const std::uint32_t nextId = OfxTransactionID(response.GetPayCheckNextID());
    if (!transaction || (data && !LogVoidsOfUnacknowledged(*data, nextId)) || !StoreTokenAndIds(response, false))
        return false;
    const auto received = data ? m_unanswered.MarkThoseReceived(*data) : UnansweredPaychecks::Outcome();
    if (received.failed || !ResetPaychecksNotReceived(response) || reads.Failed() || !transaction.Commit())
        return false;
    ShareToken(response);
    // Payments whose IDs the service has used are renumbered when the request is rebuilt.
    if (received.changed || !OvertakenPayrollTxs().empty()) RebuildUploads();
    return true;
}

bool CPayrollServiceManager::ResetPaychecksNotReceived(const OEPayrollUpdateRs& response) {
    const std::uint32_t nextId = OfxTransactionID(response.GetPayCheckNextID());
    // A lower ID than before means that the service has lost data.
    const bool nextIdIsProof = nextId != 0 && nextId >= GetPPayrollDynPrefs()->GetServerNextPayCheckID() &&
                               !SupportResetIsInEffect() && !DebugIgnoreServerIDs();
    if (!nextIdIsProof) return true;
    const UnansweredPaychecks::Outcome lost = m_unanswered.ResetThoseNotReceived(nextId);
    if (lost.changed) RebuildUploads();
    m_freedTooOldDeposit |= lost.tooOldDeposit;
    m_lostHistory |= lost.history;
    return !lost.failed;
}
