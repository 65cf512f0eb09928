#include "include/sync/psmanage.h"

#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/dialogkit/messages.h"
#include "host/ofxmodel/objects.h"
#include "host/wageassets/resources.h"
#include "include/exchange/pspalvosession.h"
#include "include/exchange/psqueue.h"
#include "include/internal/servicestates.h"
#include "include/service/behaviours.h"
#include "include/sync/nonddhelper.h"

namespace {

void Record(PSStatErrKind kind, PSStatErrCode code) {
    if (PSPalvoSession* const session = PSPalvoSession::_pPaySession) session->SetStatus(7, kind, code);
}

// Keeps the payroll preferences, and tells the user what the service has sent besides.
void Finish(const OEString& message, bool recovered) {
    if (recovered) GetPPayrollDynPrefs()->SetErrorRecoveryState(0);
    PrefsWriteAll(2);
    if (!message.IsEmpty()) MessageContextContainer({HERE}).InfoMsgO(GetVXPInstance(), 10230, message.View());
}

} // namespace

CPayrollServiceManager* GetActivePayrollServiceManager() {
    const COfxPayrollQueue* const queue = COfxPayrollQueue::GetQueue();
    return queue ? queue->GetPayrollServiceManager() : nullptr;
}

bool CPayrollServiceManager::AddOfxUploadData(OEPayrollRq*) {
    return true;
}

void CPayrollServiceManager::MarkUploadDataPending() {}

const std::vector<VXComplianceItemSettingGroup>*
CPayrollServiceManager::FindEmployeeComplianceSettings(const CPayrollEmployee&) const {
    return nullptr;
}

PSStatErrCode CPayrollServiceManager::UpdateServiceStatuses(const OEPayrollUpdateRs& response, OEString& message) {
    const OETaxServiceStatus* const tax = response.GetTaxServiceStatus();
    const PSStatErrCode taxCode = tax ? UpdateTaxServiceStatus(tax, message) : PSStatSuccess;
    if (taxCode != PSStatSuccess) return taxCode;
    const OEDirectDepositStatus* const deposit = response.GetDirectDepositStatus();
    return deposit ? UpdateDirectDepositStatus(deposit, message) : PSStatSuccess;
}

PSStatErrCode CPayrollServiceManager::ConfirmUploadData(OEPayrollRq*, OEPayrollUpdateRs* response,
                                                        OEPayrollRs* payroll, bool responseValid, bool serverError) {
    OEString message;
    if (!responseValid) {
        if (serverError) Finish(message, true);
        return PSStatNotProcessed;
    }
    const PSStatErrCode statuses = UpdateServiceStatuses(*response, message);
    if (!PSStatusLog::IsStatusOK(statuses)) return statuses;
    // Changes that nobody applies must come again, so the token stays.
    const bool changes =
        payroll && (payroll->GetNumPayCheckMod() || payroll->GetNumPayrollTxMod() || payroll->GetNumPayrollTx());
    const bool good = !changes && UpdateTokenAndIds(response, true);
    Finish(message, good);
    const PSStatErrCode code = good ? PSStatSuccess : PSStatNotProcessed;
    Record(changes ? 7 : 10, code);
    return code;
}

PSStatErrCode CPayrollServiceManager::UpdateVXData(OEPayrollUpdateRs* response, std::uint8_t, bool& noService) {
    noService = NoServiceIsInUse();
    if (response->GetPayrollUpdateData()) { // it must come again: nobody applies it
        Record(9, PSStatNotProcessed);
        return PSStatNotProcessed;
    }
    OEString message;
    const bool background = COfxPayrollQueue::GetTransferType() == BackgroundTransfer;
    if (!background && !NonDDHelper::GetInstance().GetNonDDEligibilityStatus()) {
        const PSStatErrCode statuses = UpdateServiceStatuses(*response, message);
        if (!PSStatusLog::IsStatusOK(statuses)) {
            Finish(message, false);
            return statuses;
        }
    }
    noService = NoServiceIsInUse();
    const bool wanted = background || !noService ||
                        EmployeeManagement::SubscriptionDrivenBehaviors().CanUploadCloudOrNonDDData();
    const bool good = !wanted || UpdateTokenAndIds(response, false);
    Finish(message, good);
    if (!good) Record(10, PSStatNotProcessed);
    return good ? PSStatSuccess : PSStatNotProcessed;
}
