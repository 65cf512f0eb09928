// Applies the service's response to an update request.
#include "exchange/psqueue.h"
#include "exchange/psqueuedebug.h"
#include "foundation/ofxtext.h"
#include "foundation/supportreset.h"
#include "host/ofxmodel/objects.h"
#include "host/storehost/transactionguards.h"
#include "service/behaviours.h"
#include "service/servicestates.h"
#include "sync/nonddhelper.h"
#include "sync/payrolltargunits.h"
#include "sync/psmanage.h"

#include <utility>

PSStatErrCode CPayrollServiceManager::UpdateVXData(OEPayrollUpdateRs* response, std::uint8_t, bool& noService) {
    const UnansweredPaychecks unanswered = std::exchange(m_unanswered, {}); // unlocked on return
    noService = NoServiceIsInUse();
    if (response->GetPayrollUpdateData()) { // the data is not applied here, so it must be sent again
        RecordStatus(PSKindResponses, PSStatNotProcessed);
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
    const bool wanted =
        background || !noService || EmployeeManagement::SubscriptionDrivenBehaviors().CanUploadCloudOrNonDDData();
    PSStatErrCode result = wanted ? StoreTokenAndSettlePaychecks(*response, unanswered) : PSStatSuccess;
    const bool good = PSStatusLog::IsStatusOK(result);
    // Rebuilding the request renumbers them.
    if (good && !OvertakenPayrollTxs().empty()) m_pQueue->MarkItemsOfKind(DataQueueItem);
    if (!Finish(message, good)) result = PSStatNotProcessed;
    if (result != PSStatSuccess)
        RecordStatus(PSStatusLog::IsStatusOK(result) ? PSKindConfirmation : PSKindServiceIDs, result);
    return result;
}

// The token and the marks of the paychecks that never arrived are stored together or not at all.
PSStatErrCode CPayrollServiceManager::StoreTokenAndSettlePaychecks(OEPayrollUpdateRs& response,
                                                                   const UnansweredPaychecks& unanswered) {
    RollbackOnExit transaction;
    if (!transaction) return PSStatNotProcessed;
    const std::uint32_t nextId = OfxTransactionID(response.GetPayCheckNextID());
    const bool nextIdIsProof = nextId != 0 && !SupportResetIsInEffect() && !DebugIgnoreServerIDs();
    const auto outcome = nextIdIsProof ? unanswered.ResetThoseNotReceived(nextId) : UnansweredPaychecks::Outcome();
    if (outcome.failed || !StoreTokenAndIds(response, false) || !transaction.Commit()) {
        return PSStatNotProcessed;
    }
    ShareToken(response);
    if (outcome.changed) {
        m_pQueue->MarkItemsOfKind(DataQueueItem);
        m_pQueue->MarkItemsOfKind(UsageDataQueueItem);
    }
    // This code stops the exchange before the upload. The next Send Center lists the deposit as too old.
    return outcome.tooOldDeposit ? PSStatSuccessWithText : PSStatSuccess;
}
