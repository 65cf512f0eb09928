#include "exchange/psqitems.h"

#include "exchange/newofx.h"
#include "exchange/olsuimessagehandler.h"
#include "exchange/performancemonitor.h"
#include "exchange/pspalvosession.h"
#include "exchange/psqueue.h"
#include "foundation/companyfileid.h"
#include "foundation/ofxtext.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/format.h"
#include "host/corekit/log.h"
#include "host/dialogkit/messages.h"
#include "host/hostbase/texts.h"
#include "host/hostshell/application.h"
#include "host/ofxmodel/objects.h"
#include "host/ofxmodel/utility.h"
#include "host/small/editioninfo.h"
#include "host/small/statereset.h"
#include "host/storehost/filemgr.h"
#include "host/storehost/transactionguards.h"
#include "host/windows/clock.h"
#include "mapping/pscprefs.h"
#include "resources/texts/service.h"
#include "service/accountreturn.h"
#include "service/payrollstatus.h"
#include "service/psdates.h"
#include "service/psdebug.h"
#include "service/psids.h"
#include "service/putils.h"
#include "service/servicerecordchange.h"
#include "service/servicestates.h"
#include "service/sessionpin.h"
#include "service/validate.h"

#include <cstdlib>
#include <ctime>
#include <string>

namespace {

// Process-wide state of the sign-on date check.
constexpr std::int16_t noDateLimit = -1;
std::int16_t toleratedDays = noDateLimit;
bool outOfTolerance = false;

std::string LocalTimeText(std::int64_t seconds) { // "Wed Jan  3 14:05:00 2024"
    const std::time_t time = seconds;
    char text[32];
    std::string line = ctime_r(&time, text) ? text : "";
    while (line.ends_with('\n')) line.pop_back();
    return line;
}

std::string SubscriptionNumber() {
    const std::unique_ptr<PayrollValidator> validator(PayrollValidator::GetPayrollValidator());
    constexpr FSService anyService = -1;
    char id[100] = {};
    if (validator) validator->GetCompanySubscriptionID(id, nullptr, anyService);
    return std::to_string(std::strtoll(id, nullptr, 10));
}

// Describes the connection to the company file, for the service's support staff.
std::string ConnectionText(DBMgr::IDBFileMgr& file) {
    std::string text;
    if (file.GetKind() != DBMgr::OldIndexFile) {
        Util::TString engine, name;
        std::int32_t number = 0;
        file.GetConnectionInfo(engine, name, number);
        text = Util::FormatText("FileInfo:%s:%s#%d", engine, name, number);
    }
    if (file.GetServerMode() == DBMgr::NoServer) return text;
    return Util::FormatText(
        "%s ServerInfo:%s:%s#%d", text, file.GetServerName(), file.GetServerAddress(), file.GetServerPort());
}

std::string CompanyEmployerID() {
    const PrefsTag* const preferences = PrefGetPrefHandle();
    return preferences ? preferences->GetEmpID().str() : std::string();
}

// Returns false if the user declines.
bool AskToSetClock(const COfxPayrollQueue& queue, const Util::TString& serverTime, const Util::TString& localTime) {
    COLSMessage message(OLSMessage::TimeMismatch);
    message.AddParam(OLSParam::ServerTime, &serverTime);
    message.AddParam(OLSParam::LocalTime, &localTime);
    return COLSUIMessageHandler::DispatchToHandler(&message, queue.GetMessageHandler(), nullptr);
}

} // namespace

const OEStatus* UsableStatus(const OEStatus* status) {
    if (!status) Log::CheckFailed("pStatus");
    else if (!status->ValidateTag(OE_ID_SEVERITY)) Log::CheckFailed("pStatus->ValidateTag(OE_ID_SEVERITY)");
    else return status;
    return nullptr;
}

OEString StatusMessage(const OEStatus* status) { return status ? ReadOfxText(status->GetMessage()) : OEString(); }

bool RecordResponse(PSStatErrKind kind, PSStatErrCode code, const OEString& detail) {
    if (PSPalvoSession* const session = PSPalvoSession::_pPaySession)
        session->SetStatus(PSStepProcessResponses, kind, code, nullptr, detail.GetText(), nullptr);
    return PSStatusLog::IsStatusOK(code);
}

// --- common

COfxPayrollQueueItem::COfxPayrollQueueItem(COfxPayrollQueue& queue, PayrollServiceQueueItemType kind)
    : COfxQueueItem(queue, kind), m_payrollQueue(queue) {}

bool COfxPayrollQueueItem::UserCancelled() {
    if (!PSPalvoSession::_pPaySession || !PSPalvoSession::_pPaySession->DidUserCancel()) return false;
    PerformanceDataMonitor::AddData("userCancelledTheSession_Ofx", "TRUE");
    m_payrollQueue.SetStatInfo(PSStatCancelled);
    return true;
}

bool COfxPayrollQueueItem::CheckResponseReceived() {
    if (UserCancelled()) return false;
    if (m_state != REQUEST_WAITING) return true;
    m_payrollQueue.SetStatInfo(PSStatNoResponse);
    return false;
}

bool COfxPayrollQueueItem::IsSyncRequest() {
    const OETagID tag = m_pOfxRequest ? m_pOfxRequest->GetType() : OE_ID_UNKNOWN;
    if (m_queue.MsgIDToMsgSetID(tag) != OE_ID_HALVPS_PAYROLLMSGSRQV1)
        Log::CannotContinue("OE_ID_HALVPS_PAYROLLMSGSRQV1 == m_queue.MsgIDToMsgSetID (tag)");
    return tag == OE_ID_HALVPS_PAYROLLUPDATERQ;
}

bool COfxPayrollQueueItem::AddRequestToMessageSet(OERequest* request) {
    constexpr std::int32_t showAbovePercent = 5;
    m_payrollQueue.UpdateProgressPercentDone(ProgressPhase::CollectingRequests, showAbovePercent);
    return COfxQueueItem::AddRequestToMessageSet(request);
}

// --- sign-on

void SetSignOnDateTolerance(std::int16_t days, std::uint16_t) { toleratedDays = days; }

bool IsSignOnDateOutOfTolerance() { return outOfTolerance; }

bool CPayrollSignOnQueueItem::BuildRequest() {
    if (!OEDataObj::GetFactory()) {
        Log::CheckFailed("((pOfxFactory = OEDataObj::GetFactory())!=0)");
        return false;
    }
    auto request = std::make_unique<PayrollSignOnRq>();
    const auto text = [](const std::string& value) { return TextOrNoValue(value.c_str()); };
    request->SetDtClient(GetOfxCurrentDateTime());
    request->SetLanguage("ENG");
    request->SetAppIdString(CActiveSKU().GetDetails().HasFeature("KESH_LegacyFeatures") ? "VXWKESH" : "VXW");
    Util::TString version;
    PSGetAppVerString(version, true);
    request->SetAppVerString(text(version));
    request->SetUserId(text(GetPsid()));
    request->SetRqEIN(text(CompanyEmployerID()));
    request->SetSubsNum(text(SubscriptionNumber()));
    request->SetUserPass(TextOrNoValue(GetSessionPin().c_str()));
    request->SetFullFilename(text(GetVXCurDataFSSpec()->GetPath()));
    if (DBMgr::IDBFileMgr* const file = DBMgr::DBManager::GetActiveFileMgr()) {
        request->SetIPAddress(text(ConnectionText(*file)));
        request->SetVXUserName(text(DBMgr::IDBFileMgr::DecodeUserName(file->GetUserName())));
        request->SetUniqueFileID(text(CompanyFileId()));
        request->SetOAuth2(text(PayrollStatus::GetOAuth2OfxTagValue(COfxPayrollQueue::GetTransferType())));
    }
    m_pOfxRequest = std::move(request);
    return true;
}

bool CPayrollSignOnQueueItem::MatchRequest(const OEDataObj* response) { return response->GetType() == OE_ID_SONRS; }

bool CPayrollSignOnQueueItem::ProcessResponse() {
    outOfTolerance = false;
    if (!m_pOfxResponse || m_pOfxResponse->GetType() != OE_ID_SONRS) {
        Log::CheckFailed(m_pOfxResponse ? "pSignOnRs->GetType() == OE_ID_SONRS" : "pSignOnRs");
        return RecordResponse(PSKindSignOn, PSStatNotProcessed);
    }
    const auto& response = static_cast<const OESignOnRs&>(*m_pOfxResponse);
    const OEStatus* const status = UsableStatus(response.GetStatus());
    return RecordResponse(
        PSKindSignOn, status ? CheckSignOn(response, *status) : PSStatNotProcessed, StatusMessage(status));
}

PSStatErrCode CPayrollSignOnQueueItem::CheckSignOn(const OESignOnRs& response, const OEStatus& status) {
    constexpr std::int64_t toleratedSeconds = 1800;
    const std::uint16_t severity = status.GetSeverity();
    if (severity == OESeverityWarning || severity == OESeverityError) {
        m_payrollQueue.InvalidateConnectTime();
        return status.ValidateTag(OE_ID_CODE) ? PSStatusLog::MapOFXStatusToPSStat(status.GetCode())
                                              : PSStatSignOnRefused;
    }
    if (severity != OESeverityInfo) return PSStatSuccess;
    m_payrollQueue.SetConnectTime(response.GetDtServer());
    const std::int64_t clockSkew = response.GetDtServer().GetTimeT() - Clock::Seconds();
    if (std::abs(clockSkew) <= toleratedSeconds || !PSDebugFlag("DebugOFXSyncServerTime", true)) return PSStatSuccess;
    return SetClock(response);
}

PSStatErrCode CPayrollSignOnQueueItem::SetClock(const OESignOnRs& response) {
    const OEDateTime server = response.GetDtServer();
    const DateType32 today = GetSystemDate();
    if (!AskToSetClock(m_payrollQueue, LocalTimeText(server.GetTimeT()), LocalTimeText(Clock::Seconds())) ||
        !SetSystemTime(ToSystemTime(server.GetTimeT())))
        return PSStatClockNotSet;
    MessageContextContainer({HERE}).InfoMsgO(text::ClockWasSet);

    const DateType32 serverDate(server.GetMonth(), server.GetDay(), server.GetFullYear());
    outOfTolerance = toleratedDays >= 0 && std::abs(DateMinusDate(serverDate, today)) > toleratedDays;
    return outOfTolerance ? PSStatDateOutOfTolerance : PSStatSuccess;
}

// --- enrolment

bool CPayrollEnrollQueueItem::BuildRequest() {
    auto transaction =
        NewOfx(&OEFactory::NewTransRq, "((pOfxFactory) && ((pOfxPayrollEnrollTrnRq=pOfxFactory->NewTransRq()) !=0))");
    if (!transaction) return false;
    auto enrolment = NewOfx(&OEFactory::NewPayrollEnrollRq,
                            "((pOfxFactory) && ((pOfxPayrollEnrollRq=pOfxFactory->NewPayrollEnrollRq()) !=0))");
    if (!enrolment) return false;
    OEString id;
    if (!OEUtility::GenerateTransactionID(id)) {
        Log::CheckFailed("(OEUtility::GenerateTransactionID (transUserID))");
        return false;
    }
    enrolment->SetTaxService(TaxServiceIsInUse());
    enrolment->SetDirectDeposit(DirectDepositIsInUse());
    if (auto company = VXApplyWizardDataToOfxCompanyInfo(m_data)) enrolment->SetCompanyInfo(company.release());
    const ClassicPayrollService* const service = CachedClassicServiceRecord();
    enrolment->SetAppKey(TextOrNoValue(service ? service->GetEsServiceKey() : nullptr));

    transaction->SetType(OE_ID_HALVPS_PAYROLLENROLLTRNRQ);
    transaction->SetTransUserID(id);
    transaction->SetActualTransaction(enrolment.release());
    transaction->SetTag(OE_ID_HALVPS_PAYROLLENROLLRQ);
    m_pOfxRequest = std::move(transaction);
    return true;
}

bool CPayrollEnrollQueueItem::MatchRequest(const OEDataObj* response) {
    return response->GetType() == OE_ID_HALVPS_PAYROLLENROLLTRNRS;
}

bool CPayrollEnrollQueueItem::ProcessResponse() {
    if (!m_pOfxResponse) {
        Log::CheckFailed("m_pOfxResponse");
        return RecordResponse(PSKindEnrollment, PSStatNotProcessed);
    }
    const auto& response = static_cast<const OETransRs&>(*m_pOfxResponse);
    const OEStatus* const status = UsableStatus(response.GetStatus());
    if (!status) return RecordResponse(PSKindEnrollment, PSStatNotProcessed);
    if (status->GetSeverity() != OESeverityInfo) {
        const bool hasSpecificCode = status->ValidateTag(OE_ID_CODE) && status->GetCode() != OEStatusSuccess &&
                                     status->GetCode() != OEStatusEnrollmentRefused;
        return RecordResponse(
            PSKindEnrollment,
            hasSpecificCode ? PSStatusLog::MapOFXStatusToPSStat(status->GetCode()) : PSStatEnrollmentRefused,
            StatusMessage(status));
    }
    const OEDataObj* const enrolment = response.GetActualResponse();
    if (!enrolment || enrolment->GetType() != OE_ID_HALVPS_PAYROLLENROLLRS ||
        !enrolment->ValidateTag(OE_ID_HALVPS_SERVICEUSERID)) {
        Log::CheckFailed("pOfxPayrollEnrollRs");
        return RecordResponse(PSKindEnrollment, PSStatNotProcessed, StatusMessage(status));
    }
    const OEString userID = static_cast<const OEPayrollEnrollRs*>(enrolment)->GetUserID();
    char text[32]; // a longer ID is rejected: truncated, it could be another company's
    if (IsOfxMarker(userID) || userID.GetLength() >= sizeof text)
        return RecordResponse(PSKindEnrollment, PSStatNoUserID, StatusMessage(status));
    CopyText(text, sizeof text, userID.View());
    RollbackOnExit transaction;
    const auto store = [&](ClassicPayrollService& record) {
        return record.SetEsWendraUserID(text) == 0 && ReturnToAccount(record, /*isAccepted=*/false) ? 0 : E_FAIL;
    };
    if (!transaction || !ChangeServiceRecord(store) || !SetDefaultServerIDs(false) || !transaction.Commit()) {
        Log::CheckFailed("FALSE");
        return false;
    }
    return RecordResponse(PSKindEnrollment, PSStatSuccess, StatusMessage(status));
}

void CPayrollEnrollQueueItem::SetTesting(const OEString& value) {
    const auto& transaction = static_cast<const OETransRq&>(*m_pOfxRequest);
    const auto* const enrolment = static_cast<const OEPayrollEnrollRq*>(transaction.GetActualTransaction());
    if (enrolment && enrolment->GetCompanyInfo()) enrolment->GetCompanyInfo()->SetTesting(value);
}

const StateReset stateReset([] {
    toleratedDays = noDateLimit;
    outOfTolerance = false;
});
