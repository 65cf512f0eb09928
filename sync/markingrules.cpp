#include "sync/markingrules.h"

#include "foundation/recordchange.h"
#include "foundation/supportreset.h"
#include "host/corekit/log.h"
#include "host/wagecalc/employee.h"
#include "service/derozurirav.h"
#include "service/payrollstatus.h"
#include "service/psdates.h"
#include "service/psidqueries.h"

using EmployeeManagement::IPayrollServerPreferences;
using EmployeeManagement::IPayrollTransaction;

namespace EmployeeManagement {

DateType32 PayrollSubscription::GetUsageDataSubscriptionActivationDate() const {
    return m_pServiceRecord ? m_pServiceRecord->GetCpUsageDataSubscriptionActivationDate() : DateType32();
}

bool PreferencesDrivenBehaviors::IsOnlinePayrollServiceInfoReset() const { return GetOnlinePayrollServiceInfoReset(); }

} // namespace EmployeeManagement

std::unique_ptr<EmployeeManagement::IPayrollSubscription> CreatePayrollSubscription() {
    return std::make_unique<EmployeeManagement::PayrollSubscription>(CachedClassicServiceRecord());
}

bool IsNewPaycheck(const IPayrollTransaction& paycheck) {
    return paycheck.GetPayrollServiceID() == 0 && paycheck.GetOnlineState() == ONLINE_NOT_TO_SEND;
}

bool IsKnownToService(const IPayrollTransaction& paycheck) {
    return paycheck.IsEverAccepted() || paycheck.IsSentUnanswered();
}

bool IsVoidOrBeingVoided(const IPayrollTransaction& paycheck) { return paycheck.IsBeingVoided() || paycheck.IsVoid(); }

bool IsUnacknowledgedDeposit(const IPayrollTransaction& paycheck) {
    const std::uint32_t id = paycheck.GetPayrollServiceID();
    const bool acknowledged = paycheck.IsEverAccepted() && id != 0 && WendraEverAcked(TVIEW_PAYCHECK, id, EverSent);
    return paycheck.HasDirectDepositTarget() && !acknowledged;
}

bool IsWithinUploadedYears(DateType32 date) {
    if (!PayrollStatus::IsOTSFixAvailable()) return true;
    const DateType32 lookback = PSGetLastValidServiceDate();
    Log::Detail("Does paycheck date mark it for inclusion in SRK [paycheckDate = %s, lookbackThreshold = %s]",
                DateToString(date, FourDigitYear), DateToString(lookback, FourDigitYear));
    return date >= lookback;
}

bool AssignPaycheckServiceID(IPayrollTransaction& paycheck, IPayrollServerPreferences& preferences) {
    if (paycheck.GetPayrollServiceID() != 0) return true;
    if (paycheck.GetViewType() != TVIEW_PAYCHECK || paycheck.IsDraft()) return true;
    const std::uint32_t id = preferences.IncrementNextPaycheckServiceID(); // so that no other user gets the same ID
    if (id == 0) {
        Log::Error("PS_ERROR: no payroll-service ID for paycheck %lu", paycheck.GetRecNum());
        return false;
    }
    paycheck.SetPayrollServiceID(id);
    return true;
}

RecordChange MarkEmployee(CPayrollEmployee& employee, bool toSend) {
    return ChangeRecord(employee, [&] {
        if (employee.GetPayrollServiceID() == 0) employee.SetPayrollServiceID();
        if (toSend) employee.SetToSend(1);
        return employee.GetPayrollServiceID() != 0;
    });
}
