// Stores the data that any response may carry: the states of the company's two services, the next IDs, and the sync
// token, which identifies the last change that the company file has received.
#include "exchange/pspalvosession.h"
#include "exchange/psqueuedebug.h"
#include "foundation/ofxtext.h"
#include "foundation/prtracedebuglog.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/log.h"
#include "host/dialogkit/messages.h"
#include "host/ofxmodel/objects.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/transactionguards.h"
#include "host/wageassets/resources.h"
#include "mapping/pscutil.h"
#include "resources/texts/restrictions.h"
#include "resources/texts/service.h"
#include "service/derozurirav.h"
#include "service/featurestatuschange.h"
#include "service/psdates.h"
#include "service/psids.h"
#include "service/psidshared.h"
#include "service/putils.h"
#include "service/servicelevel.h"
#include "service/servicestates.h"
#include "service/serviceutils.h"
#include "service/taxservicemarks.h"
#include "service/validate.h"
#include "sync/nextids.h"
#include "sync/psmanage.h"

#include <optional>

namespace {

std::string TerminationText(TextId ended, const OEString& reason) {
    std::string text = ResourceText(ended).str();
    if (!reason.IsEmpty()) text += ResourceText(text::ReasonLeadIn).str() + reason.GetText();
    return text;
}

PSStatErrCode Recorded(PSStatErrCode code, const OEString& reason) {
    if (PSPalvoSession* const session = PSPalvoSession::_pPaySession)
        session->SetStatus(PSStepProcessResponses, PSKindServiceStatus, code, reason.GetText());
    return code;
}

// Returns no value if the response does not report the tax service.
std::optional<std::uint16_t> ReportedTaxStatus(const OEPayrollUpdateRs& response) {
    const OETaxServiceStatus* const tax = response.GetTaxServiceStatus();
    if (!tax || !tax->ValidateTag(OE_ID_HALVPS_TAXSERVICEMODE)) return std::nullopt;
    return tax->GetTaxServiceMode();
}

// Any other token would count as never synchronised.
bool IsRealToken(const OEString& token) { return !token.IsEmpty() && !IsOfxMarker(token) && token != "-1"; }

// The end of the tax service leaves a record with a user ID but without a plan. A status stored there would turn on a
// service that has no level, and no later update could be applied. Enrolling or a recovery brings the service back. A
// sign-up works without a level, and leaves both services applied for.
bool HasLeftService() { return HasPSUserID() && WhatClassicService() < 0 && !AnyServiceIsInUse(); }

bool MayStoreStatuses(const CPayrollServiceManager& manager) {
    return manager.m_bDisasterRecovery || !HasLeftService();
}

// Returns false on failure. The service may report a status only once, so it must not be lost to a failed read.
bool StoreStatus(const CPayrollServiceManager& manager, FSFeature feature, std::int32_t status) {
    const ReadWatch reads;
    return MayStoreStatuses(manager) ? ChangeFeatureStatus(feature, status) : !reads.Failed();
}

} // namespace

bool CPayrollServiceManager::EndsTaxService(const OEPayrollUpdateRs& response) {
    const std::optional<std::uint16_t> status = ReportedTaxStatus(response);
    return (status == ESG_FS_INACTIVE || status == ESG_FS_TERMINATED) && TaxServiceIsActive();
}

bool CPayrollServiceManager::BeginsTaxService(const OEPayrollUpdateRs& response) const {
    return ReportedTaxStatus(response) == ESG_FS_ACTIVE && !TaxServiceIsActive() && MayStoreStatuses(*this) &&
           !m_bSendTaxReady;
}

// Without a first upload the service can have the payroll items only from uploads without a PIN, in which another copy
// of the company file may have given them other IDs. So they are sent again. After a refused upload the next update
// renumbers them: it brings what this copy lacks.
bool CPayrollServiceManager::BeginTaxService(const OEPayrollUpdateRs& response, bool accepted, OEString& message) {
    const ReadWatch reads; // without the day of the start, the service would get the taxes of earlier checks too
    const bool hadTaxService = GetPPayrollDynPrefs()->GetWendraDtActive() != 0;
    RollbackOnExit transaction;
    return transaction && PSStatusLog::IsStatusOK(UpdateServiceStatuses(response, message)) &&
           (accepted ? PayrollItemAssignPSIDs(false, /*remarkNumbered=*/true) : ResetServerNextIDs()) &&
           HandChecksToTaxService(hadTaxService) && !reads.Failed() && transaction.Commit();
}

void CPayrollServiceManager::RecordStatus(PSStatErrKind kind, PSStatErrCode code, TextId detail) {
    if (PSPalvoSession* const session = PSPalvoSession::_pPaySession)
        session->SetStatus(PSStepProcessResponses, kind, code, "", detail ? ResourceText(detail).c_str() : "");
}

bool CPayrollServiceManager::Finish(const OEString& message, bool recovered) {
    const bool stateStored = !recovered || GetPPayrollDynPrefs()->SetErrorRecoveryState(0);
    const bool preferencesStored = PrefsWriteAll(PrefGroupCompany);
    if (!message.IsEmpty())
        MessageContextContainer({HERE}).InfoMsgO(textlist::Restrictions, std::string(message.View()));
    return stateStored && preferencesStored;
}

// The result for the tax service takes precedence.
PSStatErrCode CPayrollServiceManager::UpdateServiceStatuses(const OEPayrollUpdateRs& response, OEString& message) {
    const OETaxServiceStatus* const tax = response.GetTaxServiceStatus();
    const OEDirectDepositStatus* const deposit = response.GetDirectDepositStatus();
    const PSStatErrCode taxCode = tax ? UpdateTaxServiceStatus(tax, message) : PSStatSuccess;
    const PSStatErrCode depositCode = deposit ? UpdateDirectDepositStatus(deposit, message) : PSStatSuccess;
    return taxCode == PSStatSuccess ? depositCode : taxCode;
}

PSStatErrCode CPayrollServiceManager::UpdateDirectDepositStatus(const OEDirectDepositStatus* status,
                                                                OEString& message) {
    const OEString reason = ReadOfxText(status->GetReason());
    const OEString model = ReadOfxText(status->GetFundingModel());
    if (!model.IsEmpty() && !ProcessFundingModel(Util::TString(model.View())))
        return Recorded(PSStatNotProcessed, reason);
    if (!status->ValidateTag(OE_ID_HALVPS_DIRDEPMODE)) return Recorded(PSStatSuccess, reason);

    const std::uint16_t mode = status->GetDirectDepositMode();
    if (mode > ESG_FS_VERIFIED) {
        Log::Error("PS_ERROR: VX could not recognize the OFX direct deposit mode.\n");
        return Recorded(PSStatNotProcessed, reason);
    }
    if (!StoreStatus(*this, FeatureDD, mode)) return Recorded(PSStatNotProcessed, reason);
    if (mode == ESG_FS_TERMINATED) message += TerminationText(text::DirectDepositEnded, reason) + "\n\n";
    return Recorded(PSStatSuccess, reason);
}

PSStatErrCode CPayrollServiceManager::UpdateTaxServiceStatus(const OETaxServiceStatus* status, OEString& message) {
    const OEString reason = ReadOfxText(status->GetReason());
    if (!status->ValidateTag(OE_ID_HALVPS_TAXSERVICEMODE)) return Recorded(PSStatSuccess, reason);

    const std::uint16_t mode = status->GetTaxServiceMode();
    if (mode > ESG_FS_VERIFIED) {
        Log::Error("PS_ERROR: VX could not recognize the OFX tax service mode.\n");
        return Recorded(PSStatNotProcessed, reason);
    }
    if (!StoreStatus(*this, FeatureTFP, mode)) return Recorded(PSStatNotProcessed, reason);
    if (mode == ESG_FS_TERMINATED) message += TerminationText(text::TaxServiceEnded, reason) + "\n";
    if (mode == ESG_FS_ACTIVE && MayStoreStatuses(*this) && status->ValidateTag(OE_ID_HALVPS_DTACTIVE)) {
        const OEPayrollDateTime day = status->GetDateActive();
        if (day.IsEmpty()) {
            Log::CheckFailed("!ofxDt.IsEmpty()");
            return Recorded(PSStatNotProcessed, reason);
        }
        const std::uint32_t start = TimeOfServiceStart(OfxPayrollDateTimeToVXDate(day));
        if (!GetPPayrollDynPrefs()->SetWendraDtActive(start)) return Recorded(PSStatNotProcessed, reason);
    }
    return Recorded(PSStatSuccess, reason);
}

bool CPayrollServiceManager::UpdateTokenAndIds(OEPayrollUpdateRs* response, bool raiseLocalIds) {
    if (!StoreTokenAndIds(*response, raiseLocalIds)) return false;
    ShareToken(*response);
    return true;
}

bool CPayrollServiceManager::StoreTokenAndIds(const OEPayrollUpdateRs& response, bool raiseLocalIds) {
    RollbackOnExit transaction; // token and IDs are stored together or not at all
    if (!transaction) return false;
    CPayrollDynPrefs& prefs = *GetPPayrollDynPrefs();
    const std::optional<NextIds> ids = NextIdsOf(response);
    if (!ids) return false;
    const auto [payCheck, payrollTx, employee, payrollItem] = *ids;
    if (!prefs.SetServerNextPayCheckID(payCheck) || !prefs.SetServerNextPayrollTxID(payrollTx) ||
        !prefs.SetServerNextEmployeeID(employee) || !prefs.SetServerNextPayrollItemID(payrollItem)) {
        return false;
    }
    if (raiseLocalIds && !DebugIgnoreServerIDs()) {
        if (prefs.GetLocalNextEmployeeID() < employee && !prefs.SetLocalNextEmployeeID(employee)) return false;
        if (prefs.GetLocalNextPayCheckID() < payCheck && !prefs.SetLocalNextPayCheckID(payCheck)) return false;
    }
    const OEString token = response.GetToken();
    if (IsRealToken(token) && !prefs.SetWendraToken(token.View())) return false;
    PrTraceDebugLog(true, HERE, "Set server next IDs - EmpID=%ld, PayCheck=%ld, Trans=%ld, Payroll=%ld  token=%s",
                    employee, payCheck, payrollTx, payrollItem, std::string(prefs.GetWendraToken().str().size(), '*'));
    return transaction.Commit();
}

void CPayrollServiceManager::ShareToken(const OEPayrollUpdateRs& response) {
    const OEString token = response.GetToken();
    if (!IsRealToken(token)) return;
    PSWriteSharedInfo(text::LastTokenSection.entry, GetPsid().c_str(), token.GetText());
    // The shared next IDs may count paychecks that never reached the service. A backup from before their post would
    // otherwise stay out of date whatever it downloads, and could write no payroll.
    PSWriteLocalNextIDs();
}
