#include "service/statusnotification.h"

#include "host/filingbridge/subscriptionstatus.h"
#include "host/hostbase/notify.h"
#include "host/small/statereset.h"

bool CNotifyPayrollSvcStatusChange::s_isUpdate = false;

void CNotifyPayrollSvcStatusChange::NotifyAll() const {
    CSubscriptionStatus::GetInstance()->Rebuild();
    CNotify<CNotifyPayrollSvcStatusChange>::NotifyAll(this);
}

const StateReset stateReset([] { CNotifyPayrollSvcStatusChange::SetIsUpdateFlag(false); });
