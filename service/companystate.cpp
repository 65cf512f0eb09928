#include "service/companystate.h"

#include "foundation/addresses.h"
#include "foundation/payrolltracking.h"
#include "host/commandhub/desktop.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/format.h"
#include "host/corekit/log.h"
#include "host/hostbase/product.h"
#include "host/hostbase/query.h"
#include "host/hostbase/switches.h"
#include "host/journalengine/views.h"
#include "host/recordstore/records.h"
#include "host/wagecalc/employee.h"
#include "service/cloudbridge.h"
#include "service/derozurirav.h"
#include "service/psdates.h"
#include "service/putils.h"
#include "service/servicestates.h"
#include "service/trackedrealm.h"

#include <algorithm>
#include <exception>

namespace {

std::string SignInPage() {
    const std::string configured =
        KillSwitchHelper::getInstance().GetKeyValueFromIniOrDCE("PayrollHcmKybLoginPlugin", "PreROAURL");
    if (!configured.empty()) return configured;
    const std::string host = AddressSetting("KYBHost");
    return host.empty() ? "" : "https://" + host + "/http.halvern/KYBRealm/PreROAV2.html";
}

bool IsSignedIn() { return !PayrollStatus::GetOAuth2HeaderString().IsEmpty(); }

} // namespace

void PayrollStatus::PayrollQuickLogToSplunkAndDataLake(std::string event, std::string action, std::string accessPoint,
                                                       std::string message) {
    std::string parameters = "REALMID=" + TrackedRealm() + "; PSID=" + GetPsid().str() + "; ";
    if (!message.empty()) parameters += "MESSAGE=" + message + "; ";
    TrackAction(std::move(event), std::move(action), std::move(accessPoint), std::move(parameters));
}

// The code may come from a link, so it is encoded: an "&" in it would add arguments to the page.
Util::TString BuildTrackedHelpUrl(Util::TString code) {
    const Util::TString track = CTrackCode::CreateTrackCode(code + "_KORVA", "", "");
    Util::TString version;
    PSGetAppVerString(version, true);
    return Util::FormatText("?track=%s&version=%s %s %s", URLEncode(track.c_str(), false), "Vexley", "2024",
                            URLEncode(version.c_str(), true));
}

Util::TString TrackAdminRealmEvent(const Util::TString& event, const Util::TString& action, bool realmExists,
                                   bool databaseAdmin) {
    return Util::FormatText("Event=%s,ACTION=%s,PARAMS=SYBASE_ADMIN=%s;REALM_EXISTS=%s;", event, action,
                            databaseAdmin ? "YES" : "NO", realmExists ? "YES" : "NO");
}

bool PayrollStatus::HCMLaunchKYB(Util::TString source, Util::TString url) {
    try {
        if (source.IsEmpty()) source = "Hcm401kSync";
        if (url.IsEmpty()) url = SignInPage();
        if (IsSignedIn()) return true;
        if (!IsSecureAddress(url)) {
            Log::Error("HCM::Duduruzur::The sign-in page has no https address");
            return false;
        }
        bool signedIn = false;
        const LibraryCall call =
            CallBridge<void(Window, bool, Util::TString, Util::TString)>("LaunchKYBScreen", [&](const auto& launch) {
                launch(GetCurrentWindow(), true, source, url);
                signedIn = IsSignedIn();
            });
        if (call == LibraryCall::NoLibrary) Log::Error("HCM::Duduruzur::Failed in loading cloudgate.dll");
        if (call == LibraryCall::NoEntry) Log::Error("HCM::Duduruzur::Failed in getting LaunchKYBWindow function ptr");
        return signedIn;
    } catch (const std::exception& error) {
        Log::Error("HCM::Duduruzur::Error in LaunchKYBWindow.Error:%s", error.what());
    }
    return false;
}

std::int32_t PayrollStatus::GetEmployeesMarkedToSend() {
    DQEWrapper employees;
    employees.SetTrans(RowKind::Employees);
    employees.SetSelect(Col::Employee, DQE::Count);
    employees.SetStatement(Col::ToSend, SelectOp::NotEqual, 0);
    return employees.DoQuery().Succeeded() && employees.First() ? employees.GetInt(0) : 0;
}

std::int32_t PayrollStatus::GetPaychecksMarkedToSend() {
    std::int32_t marked = 0;
    try {
        DQEWrapper paychecks(true);
        paychecks.SetTrans(RowKind::Paychecks);
        paychecks.SetSelect(Col::OnlineState, DQE::Count);
        paychecks.SetStatement(Col::OnlineState, SelectOp::Equal, ONLINE_TO_SEND);
        if (!paychecks.DoQuery().Succeeded()) return 0;
        for (bool row = paychecks.First(); row; row = paychecks.Next()) marked += paychecks.GetInt(0);
    } catch (const std::exception& error) {
        Log::Error("PayrollStatus::GetPaychecksMarkedToSend encountered exception: %s", error.what());
        PayrollQuickLogToSplunkAndDataLake("GET_PAYCHECKS_COUNT", "", "", "Exception_GetPaychecksMarkedToSend");
    }
    return marked;
}

bool PayrollStatus::IsEmployeeListEmpty() {
    return std::ranges::all_of(Records<CPayrollEmployee>(EmployeeView, HideInactive), VXPEmpHasBeenReleased);
}

bool PayrollStatus::IsFullPayrollServiceEnabled() {
    const PrefsTag* preferences = PrefGetPrefHandle();
    if (!preferences || preferences->GetPayrollSetting() == PayrollOff) return false;
    const ClassicPayrollService* record = CachedClassicServiceRecord();
    return record && record->GetEsServiceKey()[0] != 0;
}

bool PayrollStatus::IsNewPayrollSetupActive() {
    return !PayrollFeatureAvailable("OldPayrollSetupActive") && !TaxServiceIsActive();
}
