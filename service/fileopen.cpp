#include "service/fileopen.h"

#include "host/commandhub/runner.h"
#include "host/companysettings/prefs.h"
#include "host/filingbridge/subscriptionstatus.h"
#include "host/hostbase/notify.h"
#include "host/hostshell/application.h"
#include "host/small/remotesession.h"
#include "service/behaviours.h"
#include "service/derozurirav.h"
#include "service/statusnotification.h"
#include "service/validate.h"
#include "updates/updatepayrollinfo.h"

#include <utility>

namespace {

constexpr std::int32_t settingWithoutOpenTasks = 3; // a value of the company's payroll setting

} // namespace

bool LacksUsageDataDate() {
    if (!EmployeeManagement::SubscriptionDrivenBehaviors().MustHaveValidUsageDataActiveDate()) return false;
    const ClassicPayrollService* const record = CachedClassicServiceRecord();
    return !record || !LegalDate(record->GetCpUsageDataSubscriptionActivationDate(), 0, 0);
}

void PaySvcFileOpenMessage() {
    if (!IsServerMode(0) && !IsCompanySample()) new PSFileOpenMsg; // the host's queue owns it
}

std::int32_t PSFileOpenMsg::ProcessMsg() {
    const PrefsTag* const preferences = PrefGetPrefHandle();
    if (!SystemIsOpen() || !preferences || preferences->GetPayrollSetting() == settingWithoutOpenTasks) return 0;
    if (LacksUsageDataDate()) UpdatePayrollInfo(false, false, false, nullptr, false);
    if (std::exchange(CNotifyPayrollSvcStatusChange::s_isUpdate, false)) CNotifyPayrollSvcStatusChange().NotifyAll();
    ExecuteCommandDelayed({"vxw:process_payroll_usage_data", "scanAndMarkPaychecks=true&oneTime=true"});
    return 0;
}

std::int32_t LundaMessagesAppMsg::ProcessMsg() {
    OLPayrollLundaMsgs();
    return 0;
}

void CUpdatePayrollCalled::NotifyAll() const {
    CSubscriptionStatus::GetInstance()->Rebuild();
    CNotify<CUpdatePayrollCalled>::NotifyAll(this);
}
