#include "service/enrolment.h"

#include "foundation/checkedreads.h"
#include "foundation/payrolltracking.h"
#include "host/commandhub/runner.h"
#include "host/companysettings/prefs.h"
#include "host/companysettings/users.h"
#include "host/corekit/log.h"
#include "host/corekit/scopedvalue.h"
#include "host/dialogkit/messages.h"
#include "host/hostbase/product.h"
#include "host/hostshell/application.h"
#include "host/hostshell/permissions.h"
#include "host/small/statereset.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/filemgr.h"
#include "host/windows/machine.h"
#include "service/cloudbridge.h"
#include "service/companystate.h"
#include "service/crewlanehelper.h"
#include "service/flexsubs.h"
#include "service/genericsubscription.h"
#include "service/offlinewarning.h"
#include "service/putils.h"
#include "service/reminders.h"
#include "service/servicestates.h"
#include "service/statusnotification.h"
#include "updates/updatepayrollinfo.h"

#include <initializer_list>
#include <utility>

Util::TString connectBankAccountAccessPoint;

namespace {

using Text = Util::TString;

constexpr char menuAccessPoint[] = "EEMNUActDD";
constexpr char portalAccessPoint[] = "ACTIVATEDD";
constexpr std::int32_t enrolAction = 1, taxFormsAction = 2; // the host's user actions of the payroll setup

bool IsPermitted(std::int32_t action) { return FeaturePermissionAvailable(ProgramFeature::PayrollSetup, action, true); }

bool IsLaunchApproved() {
    return IsPermitted(enrolAction) &&
           ApproveLaunchFeature(ProgramFeature::PayrollSetup, 0, true).ApproveAll().Succeeded();
}

bool TaxServiceIsApplied() { return PSTestServiceStatus(PSTaxService, PSServiceApplied); }

// --- pages

bool OpenActivationPage(const Text& desiredAction, FSService service) {
    return CSignupWithNewAction(desiredAction, service, RequestActivation).DoSignup() == SignupDone;
}

const char* DirectDepositAction() { return IsDirectDepositApplied() ? "VBANKDD" : "ACTDD"; }

void ShowLocalPage(std::initializer_list<std::pair<const char*, Text>> values) {
    CArguments arguments;
    for (const auto& [name, value] : values) arguments.PutString(name, value);
    ExecuteCommand(CCommandAndArgs("vxw:vxbrowser", arguments));
}

void ShowOfflineOffer() {
    constexpr std::int32_t partOfScreen = 3;
    const SystemMetricsTag& screen = *VXGetSystemMetrics();
    const std::string track = URLEncode(CTrackCode::GetTrackCode().c_str(), true);
    ShowLocalPage(
        {{"HideURL", "y"},
         {"showToolbar", "n"},
         {"modal", "y"},
         {"relativeURL", "y"},
         {"width", std::to_string(screen.screenWidth / partOfScreen)},
         {"height", std::to_string(screen.screenHeight / partOfScreen)},
         {"center", "y"},
         {"DesiredAction", "DDCACHED"},
         {"url", "Components/services/payroll_dd1.html?DesiredAction=DDCACHED&TRACK=" + track}});
}

bool ActivateTaxService() {
    if (PSTestServiceStatus(PSTaxService, PSServiceVerified)) {
        ShowLocalPage({{"url", "Components/services/payroll_ba_activated.htm"},
                       {"HideURL", "y"},
                       {"showToolbar", "n"},
                       {"modal", "no"},
                       {"relativeURL", "y"},
                       {"center", "y"}});
        return false;
    }
    const char* const action = TaxServiceIsApplied() ? "VBANKTS" : "ACTTS";
    return CanLaunchKORVA() ? DoDDActivateKORVA(action, false) : OpenActivationPage(action, WhatClassicService());
}

// --- the money-movement plug-in

bool HasUsedPlugin() {
    const PrefsTag* preferences = PrefGetPrefHandle();
    return preferences && preferences->GetKORVAUsedForMoneyMovementOnboarding() != 0;
}

void SetHasUsedPlugin(bool used) {
    PrefsTag* preferences = PrefGetPrefHandle();
    if (!preferences || HasUsedPlugin() == used) return;
    preferences->SetKORVAUsedForMoneyMovementOnboarding(used);
    if (!PrefsWriteAll(PrefGroupCompany)) Log::CheckFailed("PrefsWriteAll(PrefGroupCompany)");
}

Text ConnectBankLine(const char* action, const Text& accessPoint, const char* subscription) {
    return Util::FormatText(
        "Event=OSTREL_PAYROLL_ACTIVATION,ACTION=CONNECT_BANK_%s,PARAMS=AccessPoint=%s;SUBSCRIPTION_TYPE=%s;", action,
        accessPoint.c_str(), subscription);
}

bool SignInTokensExist() {
    bool exist = true;
    try {
        CallBridge<std::int32_t()>(
            "CheckIdentityManagerOAuthTokensExist", [&](const auto& check) { exist = check() != 0; });
    } catch (...) {
        Log::UnexpectedError("CheckIdentityManagerOAuthTokensExist");
    }
    return exist;
}

Text PluginContext(const Text& accessPoint, bool confirmation, bool enablesPortal) {
    Text context = BuildTrackedHelpUrl(accessPoint);
    if (confirmation)
        context += SignInTokensExist() ? "&ostrelConfirmation=true" : "&showPayrollConfirmationPreROA=true";
    if (DBMgr::FileMetaData file; DBMgr::IDBFileMgr::GetFileMetaData(*GetVXCurDataFSSpec(), file))
        context += "&GUID=" + file.GetGuid();
    if (enablesPortal) context += "&autoSRK=true";
    return context;
}

// Returns whether a bank account was connected.
bool RunPlugin(const Text& context) {
    CArguments arguments;
    arguments.PutString("pluginid", "PayrollMoneyMovementV2Plugin");
    arguments.PutString("plugincontext", context);
    return ExecuteCommand(CCommandAndArgs("vxw:launch_appshell_plugin", arguments)) == 0;
}

} // namespace

// An application that was begun on the service's pages is finished there.
bool CanLaunchKORVA() try {
    if (!PayrollStatus::IsKORVAEnabledFromVXWIni()) {
        if (PayrollStatus::ShouldClearPrefFlag()) SetHasUsedPlugin(false);
        return false;
    }
    if (!PayrollStatus::IsFeatureAvailableKORVAMoneyMovement()) return false;
    const ReadWatch reads; // an unread status may be that of such an application
    if (TaxServiceIsApplied() || IsDirectDepositApplied() || reads.Failed()) return HasUsedPlugin();
    SetHasUsedPlugin(true);
    return true;
} catch (const StoreError& error) {
    return ReportAndReturn(error, false);
}

bool DoDDActivateKORVA(Util::TString accessPoint, bool confirmation) try {
    if (!connectBankAccountAccessPoint.IsEmpty()) accessPoint = connectBankAccountAccessPoint;
    const char* const subscription = IsFeatureIncluded(FeatureTFP) ? "OSTREL" : "DIY";
    TrackPayrollEvent(payrollCategory, ConnectBankLine("OPEN", accessPoint, subscription));
    if (!IsLaunchApproved()) return true;
    if (!InternetGetConnectedState()) {
        VXWarnMsgO({HERE}, offlineWarning);
        return false;
    }
    const bool enablesPortal =
        PayrollStatus::PayrollFeatureAvailable("autoEnableSRK") && CrewlaneHelper::CanAutoEnableCrewlane();
    const Text context = PluginContext(accessPoint, confirmation, enablesPortal);
    CrewlaneHelper::TrackIsSRKAlreadyEnabled(portalAccessPoint);
    const bool hasRealm = !PayrollStatus::GetRealmID().IsEmpty();
    TrackPayrollEvent(
        payrollCategory, TrackAdminRealmEvent("PAYROLL_KORVA", "STARTED", hasRealm, CurrentUserIsOwner()));
    if (!RunPlugin(context)) return true;

    ProcessBankAccountMappingForKORVA();
    UpdatePayrollInfo(false, true, false, nullptr, false);
    SetHasUsedPlugin(true);
    TrackPayrollEvent(payrollCategory, "PAYROLL_KORVA_ENDED");
    if (IsDirectDepositActive(false))
        TrackPayrollEvent(payrollCategory, ConnectBankLine("COMPLETED", accessPoint, subscription));
    if (enablesPortal) CrewlaneHelper::TrackIsSRKAutoEnabled(portalAccessPoint);
    return true;
} catch (const StoreError& error) {
    return ReportAndReturn(error, false);
}

std::uint8_t DoDDActivate() try {
    if (!IsLaunchApproved()) return false;
    if (!IsDirectDepositApplied()) CTrackCode::SetTrackCode(menuAccessPoint, "", "");
    if (CanLaunchKORVA()) return DoDDActivateKORVA(menuAccessPoint, false);
    return OpenActivationPage(DirectDepositAction(), CWendraAppNum::SERVICE_4);
} catch (const StoreError& error) {
    return ReportAndReturn(error, false);
}

std::uint8_t DoDDXSell(Util::TString trackCode) try {
    if (CanLaunchKORVA()) return DoDDActivateKORVA(trackCode, false);
    const bool online = VXPIsCurrentlyOnline();
    if (online && !IsLaunchApproved()) return false;
    CTrackCode::SetTrackCode(trackCode, "", "");
    if (online) return OpenActivationPage(DirectDepositAction(), ServiceForPages());
    ShowOfflineOffer();
    return false;
} catch (const StoreError& error) {
    return ReportAndReturn(error, false);
}

std::uint8_t DoDD4VendorsActivation(Util::TString trackCode) try {
    if (!VXPIsCurrentlyOnline()) return false;
    CTrackCode::SetTrackCode(trackCode, "", "");
    return OpenActivationPage(IsDirectDepositActive(false) ? "ACTDD4V" : "", ServiceForPages());
} catch (const StoreError& error) {
    return ReportAndReturn(error, false);
}

std::uint8_t DoTaxServiceActivate() try {
    if (!IsPermitted(enrolAction)) return false;
    const bool done = ActivateTaxService();
    CNotifyPayrollSvcStatusChange().NotifyAll();
    return done;
} catch (const StoreError& error) {
    return ReportAndReturn(error, false);
}

std::uint8_t DoOpenTaxFormsPage() try {
    if (!IsPermitted(taxFormsAction)) return false;
    const FSService service = WhatClassicService();
    return service >= 0 && OpenActivationPage("TAXFORMS", service);
} catch (const StoreError& error) {
    return ReportAndReturn(error, false);
}

std::uint8_t DoServiceSelectionGeneric(FSRequest request, Util::TString desiredAction, Util::TString trackCode1,
                                       Util::TString trackCode2, Util::TString trackCode3) try {
    if (!IsPermitted(enrolAction)) return false;
    CTrackCode::SetTrackCode(trackCode1, trackCode2, trackCode3);
    return CSignupWithNewAction(desiredAction, ServiceForPages(), request).DoSignup() == SignupDone;
} catch (const StoreError& error) {
    return ReportAndReturn(error, false);
}

std::uint8_t DoOpenW2PrintOptionPage(const CArguments& arguments) {
    if (Text action; arguments.GetString("Action", &action))
        DoServiceSelectionGeneric(RequestMaintenance, "W2PRINT", "Payroll Center", "", "");
    return false;
}

std::uint8_t PayrollOnlineOfflineGenericLanding(const CArguments& arguments) {
    Text action, desiredAction, accessPoint, placement, message;
    if (!arguments.GetString("Action", &action) || !arguments.GetString("DesiredAction", &desiredAction)) return false;
    if (arguments.GetString("accesspoint", &accessPoint)) {
        arguments.GetString("placementID", &placement);
        arguments.GetString("messageID", &message);
    }
    const bool connectsBank = desiredAction == "ACTDD" || desiredAction == "ACTTS" || desiredAction == "DDSWITCH";
    if (connectsBank && CanLaunchKORVA()) {
        connectBankAccountAccessPoint.Empty();
        const ScopedValue replaced(connectBankAccountAccessPoint, accessPoint);
        DoDDActivateKORVA(desiredAction, false);
    } else {
        DoServiceSelectionGeneric(RequestActivation, desiredAction, accessPoint, placement, message);
    }
    return false;
}

const StateReset stateReset([] { connectBankAccountAccessPoint.Empty(); });
