#include "webservices/enablesrkviasoaprequest.h"

#include "foundation/payrolltracking.h"
#include "host/companysettings/prefs.h"
#include "host/companysettings/users.h"
#include "host/corekit/log.h"
#include "host/hostbase/switches.h"
#include "host/hostshell/application.h"
#include "host/storehost/failedreads.h"
#include "service/crewlanehelper.h"
#include "service/flexsubs.h"
#include "service/fsfeatures.h"
#include "service/payrollstatus.h"
#include "webservices/ewsreplies.h"

bool EnableSrkViaSoapRequest::CanMakeSOAPCall(const Util::TString& entryName) const {
    const KillSwitchHelper& switches = KillSwitchHelper::getInstance();
    const PrefsTag* const prefs = PrefGetPrefHandle();
    Util::TString realm = m_realmID;
    const ReadWatch reads;
    return EWSSoapRequestsUtil::CanMakeSOAPCall(entryName) &&
           switches.IsFeatureEnabled(ews::switchSection, "Enabled") &&
           switches.IsFeatureEnabled(ews::switchSection, entryName) &&
           (CrewlaneHelper::CanAutoEnableCrewlane() || MayAskForSrkStatus()) && CurrentUserIsAdminUser() &&
           IsDirectDepositActive(true) && !MultiUserMode() && PayrollStatus::IsUserMmaOrCAOfRealm(realm) && prefs &&
           prefs->GetIsAccntntCopy() == 0 && !reads.Failed();
}

bool EnableSrkViaSoapRequest::AutoEnableSrkRequest(Util::TString entryName) {
    if (IsFeatureAvailable(FeatureSRK2)) NoteSrkStatus(); // an update may have brought it
    if (!CanMakeSOAPCall(entryName)) return false;
    constexpr char action[] = "AUTOENABLESRK";
    const auto stop = [&](const char* reason, const Util::TString& code = {}) {
        TrackingEWSSoapRequests(entryName, m_realmID, action, "FALSE", reason, code);
        return false;
    };
    Log::Trace("AutoEnableSrkRequest: Attempting to auto enable SRK.");
    TrackingEWSSoapRequests(entryName, m_realmID, action, "", "AutoEnableAttempted", "");

    SoapRequestHandler account;
    if (!GetQueryAccountDetailsFromEWS(account))
        return stop("QueryAccountFailed", ews::QueryValue(account, ews::responseCode));
    const Util::TString status = ews::QueryValue(account, ews::srkStatus);
    const bool isActive = ews::Matches(status, "Active");
    if (isActive) SyncSrkCloudV2Status(status, ews::QueryValue(account, ews::cloudStatus));
    const bool wasAdded = CrewlaneHelper::IsCompanyAutoEnabledForSRK(); // by an earlier call; this one only asks
    if (wasAdded) NoteSrkStatus();
    if (isActive) {
        Log::Trace("AutoEnableSrkRequest: SRK already active on PSP. Aborting...");
        return stop("SrkAlreadyActive");
    }
    if (wasAdded) return stop("SrkNotActiveYet");
    if (ews::QueryValue(account, ews::pinExists) == "false") {
        Log::Trace("AutoEnableSrkRequest: Payroll PIN does not exist. Aborting...");
        return stop("PinDoesNotExist");
    }
    const Util::TString realm = ews::QueryValue(account, ews::realmId);
    if (!realm.IsEmpty() && !ews::Matches(realm, m_realmID)) {
        Log::Trace("AutoEnableSrkRequest: Realm Id on PSP and DT is different. Aborting...");
        return stop("RealmIdDifferent");
    }
    if (realm.IsEmpty() && !UpdateRealm(account)) return stop("UpdateAccountFailed");
    return AddSRKServiceAndSyncWithDT() || stop("AddServiceFailed");
}

void EnableSrkViaSoapRequest::TrackingEWSSoapRequests(Util::TString accessPoint, Util::TString realmId,
                                                      Util::TString userAction, Util::TString success,
                                                      Util::TString message, Util::TString responseCode) const {
    std::string parameters;
    if (!success.IsEmpty()) parameters += "SRKAUTOENABLEDSUCCESS=" + success.str() + "; ";
    parameters += "REALMID=" + realmId.str() + "; ";
    if (!message.IsEmpty()) parameters += "MESSAGE=" + message.str() + "; ";
    if (!responseCode.IsEmpty()) parameters += "RESPONSECODE=" + responseCode.str() + "; ";
    TrackAction("PAYROLL_AUTOSRK", userAction, accessPoint, parameters);
}
