// What the service sends back when it is asked for an update.
#include "host/ofxmodel/objects.h"
#include "include/exchange/psqueue.h"
#include "include/internal/servicestates.h"
#include "include/service/behaviours.h"
#include "include/sync/nonddhelper.h"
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
    const bool good = !wanted || UpdateTokenAndIds(response, false);
    if (good && !OvertakenPayrollTxs().empty()) m_pQueue->MarkItemsOfKind(DataQueueItem); // its filling renumbers them
    Finish(message, good);
    if (!good) RecordStatus(10, PSStatNotProcessed);
    return good ? PSStatSuccess : PSStatNotProcessed;
}
