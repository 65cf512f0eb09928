// What the service sends back when it is asked for an update.
#include "host/companysettings/dynamicprefs.h"
#include "host/hostbase/transactions.h"
#include "host/ofxmodel/objects.h"
#include "include/exchange/psqueue.h"
#include "include/foundation/psids.h"
#include "include/internal/servicestates.h"
#include "include/service/behaviours.h"
#include "include/sync/nonddhelper.h"
#include "include/sync/payrolltargunits.h"
#include "include/sync/psmanage.h"

PSStatErrCode CPayrollServiceManager::UpdateVXData(OEPayrollUpdateRs* response, std::uint8_t, bool& noService) {
    noService = NoServiceIsInUse();
    if (response->GetPayrollUpdateData()) { // it must come again: nobody applies it
        RecordStatus(9, PSStatNotProcessed);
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
    const bool good = !wanted || (UpdateTokenAndIds(response, false) && RenumberOvertakenPayrollTxs());
    Finish(message, good);
    if (!good) RecordStatus(10, PSStatNotProcessed);
    return good ? PSStatSuccess : PSStatNotProcessed;
}

// The service numbers its withdrawals as the company numbers its payments. While an answer is on its way, or after it
// was lost, both may give the same ID: the payment would then take the withdrawal's place at the service.
bool CPayrollServiceManager::RenumberOvertakenPayrollTxs() {
    if (DebugIgnoreServerIDs()) return true;
    CPayrollDynPrefs& counters = *GetPPayrollDynPrefs();
    HostTransaction all;
    if (!all) return false;
    const std::uint32_t firstFree = counters.GetServerNextPayrollTxID();
    if (counters.GetLocalNextPayrollTxID() < firstFree) counters.SetLocalNextPayrollTxID(firstFree);
    if (counters.GetLocalNextPayrollTxID() < firstFree) return false; // it could not be stored
    for (const PendingTxEntry& entry : m_uploadDataInfo.m_pToSendPayrollTxs) {
        TargType line(entry.targRecNum, 1, 0, entry.view);
        if (WendraTargEverSent(&line) || !WendraIDEverAcked(entry.view, line.GetPayrollServiceID())) continue;
        m_pQueue->MarkItemsOfKind(DataQueueItem);
        if (!ChangeLocked(entry.targRecNum, std::make_unique<SetPayrollTargServiceIDUnit>(false, 0))) return false;
    }
    return all.End();
}
