/*
 * Decides when payroll notices appear and ties the service's liability account to a local bank
 * account. The compliance plug-in and the reminders pass through chains of switches, permissions
 * and stored dates, and the first condition that fails ends them. The account part starts from a
 * name kept in a global string: ProcessBankAccountMappingForKORVA takes it, has it matched and
 * then empties it. Where a failed read could pass for missing data, a ReadWatch is created before
 * the reading and asked before the result is used.
 */
#include "service/reminders.h"

#include "foundation/addresses.h"
#include "foundation/moduleinit.h"
#include "foundation/payrolltracking.h"
#include "host/commandhub/runner.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/log.h"
#include "host/corekit/remoteconfig.h"
#include "host/filingbridge/upcomingpayments.h"
#include "host/hostbase/clocktime.h"
#include "host/hostbase/states.h"
#include "host/hostbase/switches.h"
#include "host/hostshell/permissions.h"
#include "host/ledgerentries/account.h"
#include "host/recordstore/lists.h"
#include "host/small/editioninfo.h"
#include "host/small/statereset.h"
#include "host/storedsettings/dbpreferences.h"
#include "host/storehost/failedreads.h"
#include "host/windows/alertstore.h"
#include "service/flexsubs.h"
#include "service/payrollstatus.h"
#include "service/psverify.h"
#include "service/servicesguide.h"
#include "service/servicestates.h"
#include "service/trackedrealm.h"
#include "service/validate.h"

#include <strings.h>
#include <algorithm>
#include <cstdlib>
#include <string>
#include <vector>

// --- the address compliance plug-in

namespace {

constexpr char pluginSection[] = "PayrollMTLAddressV2Plugin";
constexpr char payeeAccessPoint[] = "PAYEE_MTL";

bool IsPluginSwitchOn(const Util::TString& key) {
    return KillSwitchHelper::getInstance().IsFeatureEnabledInDCE(pluginSection, key);
}

bool IsBanner(const Util::TString& accessPoint, Util::CaseSensitivity mode) {
    return Util::CompareStrings(accessPoint, "HPB_MTL", mode) == 0 ||
           Util::CompareStrings(accessPoint, "PCB_MTL", mode) == 0;
}

// The payee's switch turns the plug-in off; that of every other access point turns it on.
bool SwitchesAllowPlugin(const Util::TString& accessPoint) {
    const bool isPayee = accessPoint == payeeAccessPoint;
    // Comparing the switch with isPayee covers both meanings: the payee is refused when its switch
    // is on, any other access point when its switch is off. "Enabled" stands above both and must
    // be on in either case.
    if (!IsPluginSwitchOn("Enabled") || IsPluginSwitchOn(accessPoint) == isPayee) return false;
    const CActiveSKU edition;
    return !IsPluginSwitchOn("SumaraSKUDisabled") || !(edition.IDEquals(sumara) || edition.IDEquals(sumaralimited));
}

std::int32_t PayeeWaitingDays() {
    constexpr std::int32_t defaultDays = 3;
    std::string days;
    try {
        FileSystem::DCE::GetValue(pluginSection, "DaysToNotShowMTLInPayEE", days);
    } catch (const std::exception&) { // the default applies
    }
    // Text that is no number counts as 0 days, which ends the wait on the day the plug-in was last
    // seen; only a missing setting gives the default.
    return days.empty() ? defaultDays : std::atoi(days.c_str());
}

bool PayeeWaitIsOver() {
    Util::TString lastSeen;
    // When the last date can't be read or understood, the wait counts as over, so the payee sees
    // the plug-in rather than never getting it.
    if (!DBPreferences::GetUserDBPreference("MTL_PLUGIN_LAST_SEEN_IN_PAYEE", lastSeen).Succeeded()) return true;
    const DateType32 date = StringToDate(lastSeen);
    // With 3 days and a last date of March 1, the wait is over from March 4 on.
    return date.IsZero() || DateMinusDate(GetSystemDate(), date) >= PayeeWaitingDays();
}

void TrackBanner(const Util::TString& accessPoint, bool display) {
    TrackPayrollEvent(
        payrollCategory,
        Util::FormatText("Event=%s,ACTION=%s,PARAMS=ACCESSPOINT=%s;REALMID=%s", "PAYROLL_MTL",
                         display ? "VX_Banner_MTL_SHOW" : "VX_Banner_MTL_CLICKED", accessPoint, TrackedRealm()));
}

} // namespace

// display tells showing from clicking, which matters for banners: it selects the tracked event and
// whether a completed status still blocks the launch.
bool CanLaunchMTLCompliancePlugin(Util::TString accessPoint, bool display) {
    if (!SwitchesAllowPlugin(accessPoint) || !IsDirectDepositActive(0)) return false;
    const PrefsTag* const preferences = PrefGetPrefHandle();
    if (!preferences || preferences->GetKORVAUsedForMoneyMovementOnboarding()) return false;
    // A click on a banner gets through even after completion, while merely showing the banner does
    // not.
    const bool clickedBanner = !display && IsBanner(accessPoint, Util::CaseIgnored);
    if (preferences->GetMTLComplianceStatus() == "Completed" && !clickedBanner) return false;

    if (Util::CompareStrings(accessPoint, payeeAccessPoint, Util::CaseIgnored) == 0) return PayeeWaitIsOver();
    // Tracked only after all conditions have passed, so refused launches leave no event. The payee
    // has already returned by then and isn't tracked here.
    if (IsBanner(accessPoint, Util::CaseExact)) TrackBanner(accessPoint, display);
    return true;
}

// --- reminders

bool NeedToShowPayLiabilitiesReminder() {
    constexpr std::int32_t action = 2, daysAhead = 7;
    if (!FeaturePermissionAvailable(ProgramFeature::Reminders, action, false)) return false;
    if (!PayrollStatus::FeatureAvailableBadgeReminder()) return false;
    const ReadWatch reads;                                        // without its record the service would seem to be off
    // A sample company gets the reminder even with an active service.
    if (TaxServiceIsActive() && !IsCompanySample()) return false; // the service makes the payments

    const DateType32 limit = DateAdd(GetSystemDate(), daysAhead);
    // The limit is inclusive and has no lower bound: on March 10, payments due by March 17 count,
    // overdue ones too. A zero date means no due date and would otherwise pass as long overdue.
    const auto isNear = [limit](DateType32 due) { return !due.IsZero() && due <= limit; };
    FilingsAndPaymentsModel model;
    model.InitializeUpcomingPayments("", NullDate, NullDate);
    const bool isDue = std::ranges::any_of(model.GetUpcomingPayments(), [&](const UpcomingPayment& payment) {
        return isNear(payment.dueDate2) || isNear(payment.dueDate1);
    });
    // Asked last so that it covers the reads of the service state as well as those of the
    // payments.
    return isDue && !reads.Failed();
}

void PostWorkersCompPromoReminder() {
    // Serves both as the name to look for and as the name of the new alert. They must agree, or an
    // alert already posted would not be recognised.
    constexpr char alert[] = "VEXLEY.Payroll.WorkersComp.PromoReminder";
    constexpr std::int32_t daysUntilDue = 30, daysShownAfter = 14;
    constexpr std::string_view statesWithoutOffer[] = {"AK", "ND", "OH", "WA", "WY"};
    if (!PayrollStatus::GetWCReminderActivationFlag() || AlertStore::AlertExists(payrollAlertProfile, alert)) return;
    const PrefsTag* const preferences = PrefGetPrefHandle();
    const std::string host = AddressSetting("WCAlertHost");
    if (!preferences || host.empty()) return; // an alert with a dead link would never be replaced
    const std::string state = StateNameFromStateType(preferences->GetLegalState()).str();
    if (std::ranges::count(statesWithoutOffer, state) != 0) return;

    CArguments arguments;
    arguments.PutString("origin", "WC_PROMO_REMINDER");
    arguments.PutString("name", alert);
    arguments.PutString("messagetext", "Learn about pay-as-you-go Workers Comp");
    arguments.PutString("action", "vxw:browser?url=http://" + host + "/wc_30day_alert");
    arguments.PutString("context", "Company Navigator,AlertsManager");
    arguments.PutString("profile", "");
    arguments.PutInt("daysuntildue", daysUntilDue);
    arguments.PutInt("daysbefore", 0);
    arguments.PutInt("daysafter", daysShownAfter);
    arguments.PutBool("confirm", false);
    ExecuteCommandInCurrentContext({"vxw:new_alert", arguments});
}

void TriggerNonDDFrequencyBasedWorkflow() {
    constexpr char preference[] = "NON_DD_LAST_SEND_TRIGGERED";
    try {
        const std::uint32_t seconds = EmployeeManagement::ServicesGuide::GetESGNonDDFrequency();
        std::string last;
        DBPreferences::GetCompanyDBPreference(preference, last);
        // Without a stored time the workflow starts at once. Otherwise more than the given number
        // of seconds must have passed: with 3600, an age of 3600 is not enough but 3601 is.
        if (last.empty() || GetVXSystemTime() - SystemTimeAndTimeTConverter::timestamp(last) > seconds) {
            Log::Trace("TriggerNonDDFrequencyBasedWorkflow: triggering non DD workflow %s",
                       last.empty() ? "for the first time" : "after frequency elapse");
            CArguments arguments;
            arguments.PutString("accessPoint", "NONDD_FREQUENCY");
            ExecuteCommand({"vxw:process_payroll_nondd_data", arguments});
        }
        if (!DBPreferences::SetCompanyDBPreference(preference, GetVXSystemTimeString()).Succeeded())
            Log::Error("TriggerNonDDFrequencyBasedWorkflow: the time could not be stored");
    } catch (...) {
        Log::EncounteredException("TriggerNonDDFrequencyBasedWorkflow:");
    }
}

// --- the bank account of the money movement plug-in

namespace {

bool HasName(const CAccnt& account, const char* name) {
    return Util::CompareStrings(account.GetName(), name, Util::CaseIgnored) == 0;
}

// Returns every match instead of the first, because MatchAccount accepts a name only when exactly
// one active bank account has it.
std::vector<std::int32_t> BankAccountsNamed(const char* name) {
    std::vector<std::int32_t> found;
    EdListViewIter accounts(GetModuleHandles().accounts, AllRecordsView, HideInactive);
    CAccnt account;
    for (accounts.First(account); account.IsValid(); accounts.Next(account)) {
        if (account.DoAccntTypesMatch(BankAccount) && HasName(account, name)) found.push_back(account.GetRecNum());
    }
    return found;
}

bool StoreLiabilityAccount(const CAccnt& account, const char* nameOnServer) {
    // The preferences are written only if the account was accepted, and both steps must succeed
    // for a true result.
    return GetPPayrollDynPrefs()->SetServiceLiabAccnt(account, nameOnServer) && PrefsWriteAll(PrefGroupCompany);
}

// Tries the unique local match first, then the account already stored, then the server name stored
// with it, and asks the user only when all of these fail. True means that nothing more is to be
// done, not that an account was stored.
bool MatchAccount(const char* name) {
    constexpr std::size_t nameWidthOnServer = 31;
    const ReadWatch reads;
    const std::vector<std::int32_t> found = BankAccountsNamed(name);
    CAccnt account;
    GetPPayrollDynPrefs()->GetServiceLiabAccnt(account);
    const Util::TString nameOnServer = GetPPayrollDynPrefs()->GetServiceLiabAccntNameOnServer();
    // No match and several matches both give record 0 and so no valid account, which leaves the
    // choice to the later steps.
    const CAccnt only(found.size() == 1 ? found.front() : 0);
    // Must precede the decisions below: after a failed read, an existing account could look
    // missing, and the user would be asked or a setting overwritten for no reason.
    if (reads.Failed()) return false;

    if (only.IsValid()) return StoreLiabilityAccount(only, nullptr);
    if (account.IsValid() && HasName(account, name)) return true;
    // Recognises an earlier answer: the last line stores the server's name with an account that
    // may be called something else. Only the first 31 characters are compared, without regard to
    // case.
    if (strncasecmp(nameOnServer.c_str(), name, nameWidthOnServer) == 0) return true;
    // If the prompt returns false, nothing is stored and the result is still true. Otherwise the
    // account it was given by pointer is stored together with the server's name.
    return !PSPromptForLiabilityWithMissing(&account, name) || StoreLiabilityAccount(account, name);
}

} // namespace

std::int32_t MatchServiceLiabilityAccount(void*, std::int32_t, const char* name) {
    try {
        // Returns 1 for success and 0 for failure. A null or empty name is a success with nothing
        // to match, and the null test must come first because the next one reads the text.
        return !name || *name == '\0' || MatchAccount(name);
    } catch (const StoreError& error) {
        ReportFailedRead(error);
        return 0;
    }
}

// Holds the account name waiting to be matched; empty means that there is nothing to do.
Util::TString strVXBankAccountStrFromKORVA;

std::int32_t ProcessBankAccountMappingForKORVA() {
    constexpr std::int32_t kind = 4;
    const Util::TString name = strVXBankAccountStrFromKORVA;
    if (name.IsEmpty()) return 0;
    Log::Trace("ProcessBankAccountMappingForKORVA STARTED: Starting ProcessDDBankAccount with VXAccntName: %s", name);
    if (MatchServiceLiabilityAccount(nullptr, kind, name.c_str()) == 0)
        Log::Error("ProcessBankAccountMappingForKORVA: the liability account could not be set");
    TrackPayrollEvent(payrollCategory, "PAYROLL_KORVA: VXAccntName Mapping UI Shown");
    Log::Trace("ProcessBankAccountMappingForKORVA ENDED: Done ProcessDDBankAccount with VXAccntName: %s", name);
    // Emptied even when the match failed, so the same name isn't processed again on the next call.
    strVXBankAccountStrFromKORVA = "";
    Log::Trace("ProcessBankAccountMappingForKORVA : Setting strVXBankAccountStrFromKORVA to BLANK");
    return 0;
}

// Defined after the string on purpose of initialisation order: within a source file, globals are
// built from top to bottom, so the string exists before the reset that refers to it.
const StateReset stateReset([] { strVXBankAccountStrFromKORVA = ""; });
