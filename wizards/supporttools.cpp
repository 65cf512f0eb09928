// Tools for the provider's support staff.

#include "foundation/prtracedebuglog.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/dialogkit/messages.h"
#include "host/storedsettings/dbpreferences.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/transactionguards.h"
#include "resources/texts/service.h"
#include "rules/restrictiongate.h"
#include "service/accountreturn.h"
#include "service/featurestatuschange.h"
#include "service/putils.h"
#include "service/servicerecordchange.h"
#include "service/statusnotification.h"
#include "service/validate.h"
#include "updates/upgraderpagemsg.h"
#include "wizards/psapply.h"
#include "wizards/signuphelpers.h"

namespace {

const char* StatusName(FSFeature feature) {
    constexpr const char* names[] = {"NO", "APPLIED", "ACTIVE", "TERMINATED", "VERIFIED"};
    const std::int32_t status = GetFeatureActivationStatus(feature);
    return status >= 0 && status < std::ssize(names) ? names[status] : "";
}

bool ConfirmCancellation() {
    constexpr std::size_t maxNameLength = 100;
    return SignUp::Ask(text::EmergencyCancelQuestion, SignUp::DefaultNo, text::ServiceCaption) &&
           PSRestrictionsPasswordManager::IsSuspended() &&
           SignUp::Ask(SignUp::Filled(
                           text::EmergencyCancelSecondQuestion, SignUp::LegalNameOfCompany().substr(0, maxNameLength)),
                       SignUp::DefaultNo, text::ServiceCaption);
}

bool CancelService(PayrollClearLevel level) {
    const std::unique_ptr<PayrollValidator> validator(PayrollValidator::GetPayrollValidator());
    RollbackOnExit transaction;
    return transaction && validator && validator->ClearPayrollServiceInfo(level) &&
           DBPreferences::SetCompanyDBPreference("OnlinePayrollServiceInfoReset", "true").Succeeded() &&
           GetPPayrollDynPrefs()->SetPAYSUP(0) && transaction.Commit();
}

} // namespace

bool PayrollValidator::ClearPayrollServiceInfo(PayrollClearLevel level) {
    const auto reset = [](ClassicPayrollService& record) {
        record.Reset();
        return record.SetEsWendraUserID({});
    };
    const ReadWatch reads;
    const std::string userId = GetPsid();
    RollbackOnExit transaction;
    if (!transaction || !ChangeServiceRecord(reset)) return false;
    ESGService::ResetServicesCache();
    return LeaveAccount(userId, level) && !reads.Failed() && transaction.Commit();
}

void DumpPayrollServiceData(const char* title) {
    const CPayrollDynPrefs* const payroll = GetPPayrollDynPrefs();
    Log::Trace("%s\n", title ? title : "");
    Log::Trace("  Payroll service user id: %s\n", GetPsid());
    Log::Trace("  Tax Service Status: %s\n", StatusName(FeatureTFP));
    Log::Trace("  DD Service Status : %s\n", StatusName(FeatureDD));
    Log::Trace("  Token: <%s>\n", std::string(payroll ? payroll->GetWendraToken().str().size() : 0, '*'));
}

void EmergencyCancelPSApply(PayrollClearLevel level) {
    DumpPayrollServiceData("Emergency Cancellation Utility for Payroll Service, BEFORE CANCEL");
    PrTraceDebugLog(true, HERE, "Emergency cancellation started with the keys %s",
                    level == KeepEverSent ? "Ctrl+Shift+K" : "Ctrl+K");
    const std::int32_t oldSubtype = AgreementSubtype();
    const bool cancelled = ConfirmCancellation() && CancelService(level);
    ESGService::ResetServicesCache(); // after a rollback too
    MessageContextContainer({HERE}).InfoMsgO(cancelled ? text::ServiceCancelled : text::NothingCancelled);
    if (cancelled) {
        CNotifyPayrollSvcStatusChange::SetIsUpdateFlag(true);
        FollowPlanChange(oldSubtype);
    }
    DumpPayrollServiceData("Emergency Cancellation Utility for Payroll Service, AFTER CANCEL");
}
