#include "sync/nonddhelper.h"

#include "foundation/payrolltracking.h"
#include "host/companysettings/users.h"
#include "host/corekit/log.h"
#include "host/hostbase/switches.h"
#include "host/recordstore/records.h"
#include "host/storedsettings/dbpreferences.h"
#include "host/storehost/failedreads.h"
#include "host/wagecalc/employee.h"
#include "rules/employeemandatoryfieldhelper.h"
#include "service/cloudbridge.h"
#include "service/flexsubs.h"
#include "service/identityuserrole.h"
#include "service/payqueries.h"
#include "service/payrollstatus.h"
#include "service/servicestates.h"
#include "service/trackedrealm.h"
#include "sync/markingsupport.h"
#include "sync/payrollservicehelper.h"

#include <map>
#include <vector>

namespace {

constexpr char eligible[] = "NON_DD_ELIGIBLE";
constexpr char tracked[] = "NON_DD_TRACKING";

bool IsOn(const char* key) { return KillSwitchHelper::getInstance().IsFeatureEnabled("NonDD", key); }
std::string SwitchValue(const char* key) {
    return KillSwitchHelper::getInstance().GetKeyValueFromIniOrDCE("NonDD", key);
}

bool PreferenceIsSet(const char* name) { return CompanyPreference(name) == "1"; }

void TrackCheck(const char* outcome) { TrackNonDD("FEATURE_CHECK", outcome); }

// --- eligibility

// Once its marking has begun, a company stays eligible however much it grows.
bool IsEmployeeCountBeyondThreshold() {
    if (!IsOn("EmployeeThresholdEnabled") || PreferenceIsSet(nonDDStarted)) return false;
    const EdListTag* names = EdListTypeToList(nameList);
    constexpr std::int32_t usualLimit = 50;
    const std::int32_t limit = SwitchNumber("NonDD", "EmployeeThreshold", usualLimit);
    return names && EdListViewIter(names, EmployeeView, ShowInactive).GetTotal() > limit;
}

bool IsFeatureDisabledForLegacy() {
    bool disabled = true;
    try {
        disabled = !IsOn("LegacyEnabled") && !IsFeatureActivated(FeatureUSAGERPT);
        if (disabled) {
            Log::Trace("IsFeatureDisabledForLegacy: Non DD feature is disabled for this legacy company");
        }
    } catch (...) {
        Log::Exception("NonDDHelper::IsFeatureDisabledForLegacy encountered exception: %s",
                       " NonDDHelper::IsFeatureDisabledForLegacy encountered exception");
    }
    return disabled;
}

bool IsFeatureDisabledInTVQ() {
    if (IsOn("TVQDisabled")) return false;
    constexpr char usualExperiment[] = "122805";
    std::string experiment = SwitchValue("TVQExperimentID");
    if (experiment.empty()) experiment = usualExperiment;
    const TVQExperimentHelper& experiments = TVQExperimentHelper::getInstance();
    if (!experiments.IsFeatureAvailableInTvq(experiment, experiments.getValue(0))) return true;
    Log::Trace("IsFeatureDisabledInTVQ: Non DD feature is enabled for this company");
    TrackCheck("TVQ_ENABLED");
    return false;
}

struct Verdict {
    const char* line;
    const char* outcome = nullptr; // for the tracking line, when there is one
    bool eligible = false;
};

Verdict Judge() {
    if (AnyServiceIsInUse()) return {"SetNonDDEligibilityStatus: Ostrel/DD company not eligible for Non DD"};
    if (IsFeatureAvailable(FeatureSRK2)) return {"SetNonDDEligibilityStatus: SRK company not eligible for Non DD"};
    if (IsEmployeeCountBeyondThreshold()) {
        return {"SetNonDDEligibilityStatus: company not eligible for Non DD - total employee count beyond threshold"};
    }
    if (IsFeatureDisabledInTVQ()) {
        return {"SetNonDDEligibilityStatus: company not eligible for Non DD - disabled through TVQ"};
    }
    if (IsFeatureDisabledForLegacy()) {
        return {"SetNonDDEligibilityStatus: Legacy company not eligible for Non DD - company disabled through TVQ"};
    }
    if (!CPayrollServiceHelper::ValidateLegalInformation()) {
        return {"SetNonDDEligibilityStatus: company without legal address is not eligible for Non DD",
                "LEGAL_ADDRESS_MISSING"};
    }
    return {"SetNonDDEligibilityStatus: company eligible for Non DD", "COMPANY_ELIGIBLE", true};
}

bool IsCompanyEligibleForNonDDTracking() {
    return IsOn("Enabled") && !IsDirectDepositActive(0) && !TaxServiceIsActive();
}

// --- tracking lines

struct SsnCount {
    std::int32_t given = 0;
    std::int32_t unique = 0; // compared by its digits
};

SsnCount GetCountOfEmployeesWithSSN(EdListHideType hide) {
    struct Holders {
        std::int32_t all = 0;
        std::int32_t given = 0; // those whose number is not empty; a number without digits equals an empty one
    };
    std::map<std::string, Holders> byDigits;
    for (const CPayrollEmployee& employee : Records<CPayrollEmployee>(EmployeeView, hide)) {
        const Util::TString number = employee.GetSSNStr();
        Holders& holders = byDigits[CName::GetDigitsOnly(number)];
        ++holders.all;
        if (!number.IsEmpty()) ++holders.given;
    }
    SsnCount count;
    for (const auto& [digits, holders] : byDigits) {
        count.given += holders.given;
        if (holders.all == 1) count.unique += holders.given;
    }
    return count;
}

std::int32_t GetCountOfActiveEmployeesWithCompleteProfile() {
    const auto helper = EmployeeMandatoryFieldHelper::GetInstance();
    std::int32_t complete = 0;
    for (const CPayrollEmployee& employee : Records<CPayrollEmployee>(EmployeeView, HideInactive)) {
        complete += helper->GetRequiredFieldsMissingListForEmployee(&employee, NotMandatory).empty();
    }
    return complete;
}

std::string DescribeCompany() {
    Util::TString realm = PayrollStatus::GetRealmID();
    std::int32_t active = 0, inactive = 0;
    GetEmployeeCount(active, inactive);
    const SsnCount all = GetCountOfEmployeesWithSSN(ShowInactive);
    return Util::FormatText(
        "REALMID=%s; PSID=%s; TOTAL_EMPLOYEES=%d; ACTIVE_EMPLOYEES=%d; INACTIVE_EMPLOYEES=%d; EMPLOYEES_WITH_SSN=%d; "
        "EMPLOYEES_WITH_UNIQUE_SSN=%d; ACTIVE_EMPLOYEES_WITH_UNIQUE_SSN=%d; "
        "ACTIVE_EMPLOYEES_WITH_COMPLETE_PROFILE=%d; SRK=%s; ORVANTA=%s; LEGAL_ADDRESS_PRESENT=%s; USER_LOGGED_IN=%s",
        TrackedRealm(), PayrollStatus::GetCompanyPSID(), active + inactive, active, inactive, all.given, all.unique,
        GetCountOfEmployeesWithSSN(HideInactive).unique, GetCountOfActiveEmployeesWithCompleteProfile(),
        YesNo(IsFeatureAvailable(FeatureSRK2)), YesNo(IsFeatureActivated(FeatureUSAGERPT)),
        YesNo(CPayrollServiceHelper::ValidateLegalInformation()), YesNo(PayrollStatus::IsUserMmaOrCAOfRealm(realm)));
}

const char* RoleIn(const Util::TString& realm) {
    const IdentityUserRole& user = IdentityUserRole::GetInstance();
    if (user.IsUserMasterAdminOfRealm(realm)) return "MasterAdminOfRealm";
    if (user.IsUserCompanyAdminOfRealm(realm)) return "CompanyAdminOfRealm";
    return user.IsUserEmployeeOfRealm(realm) ? "UserEmployeeOfRealm" : "";
}

} // namespace

NonDDHelper& NonDDHelper::GetInstance() {
    static NonDDHelper helper;
    return helper;
}

bool NonDDHelper::GetNonDDEligibilityStatus() const {
    try {
        if (!IsOn("EnabledV2")) return false;
        std::string decided;
        const ReadWatch reads;
        if (!DBPreferences::GetCompanyDBPreference(eligible, decided).Succeeded() && !reads.Failed()) {
            SetNonDDEligibilityStatus();
        }
        // The stored decision is out of date from an enrolment until the next background upload.
        return PreferenceIsSet(eligible) && !AnyServiceIsInUse();
    } catch (...) {
        Log::Exception("NonDDHelper::GetNonDDEligibilityStatus encountered exception: %s",
                       " NonDDHelper::GetNonDDEligibilityStatus encountered exception");
    }
    return false;
}

void NonDDHelper::SetNonDDEligibilityStatus() const {
    try {
        if (!IsOn("EnabledV2")) return;
        const ReadWatch reads;
        const Verdict verdict = Judge();
        if (reads.Failed()) return; // a wrong decision would be stored
        Log::Plain(Util::LogTrace, verdict.line);
        if (verdict.outcome) TrackCheck(verdict.outcome);
        DBPreferences::SetCompanyDBPreference(eligible, verdict.eligible ? "1" : "0");
    } catch (...) {
        Log::EncounteredException("NonDDHelper::SetNonDDEligibilityStatus");
    }
}

std::string NonDDHelper::OAuth2HeaderForUser() const {
    std::string header;
    try {
        std::string user;
        CallBridge<const char*()>("GetIAMUserId", [&](const auto& entry) {
            if (const char* id = entry()) user = id;
        });
        if (user.empty()) return {};
        CallBridge<std::string(const char*, bool)>("GetOAuth2Header", [&](const auto& entry) {
            header = entry(user.c_str(), GetCurrentUser().IsAccountant());
        });
    } catch (const std::exception& error) {
        Log::Error("NonDDHelper::IsUserLoggedIn: Exception occurred : %s", error.what());
    }
    header.erase(header.find_last_not_of("\r\n") + 1); // the sender adds the line ending
    return header;
}

void NonDDHelper::TrackForTargetBaseIdentification() const {
    try {
        if (!IsCompanyEligibleForNonDDTracking()) return;
        const bool once = KillSwitchHelper::getInstance().IsFeatureKeyExistAndEnabled("NonDD", "EnabledOnce");
        if (once && PreferenceIsSet(tracked)) return;
        SendTrackingEvent(
            payrollCategory, "NonDDTargetBase", "CreatingPaychecks", "CREATE_PAYCHECKS", DescribeCompany());
        if (once) DBPreferences::SetCompanyDBPreference(tracked, "1");
    } catch (...) {
        Log::Exception("NonDDHelper::TrackForTargetBaseIdentification: Exception occurred : %s",
                       "NonDDHelper::TrackForTargetBaseIdentification encountered exception");
    }
}

void NonDDHelper::UserRoleBasedTracking() const {
    try {
        if (!KillSwitchHelper::getInstance().IsFeatureEnabled("Tracking", "RoleTracking")) return;
        const Util::TString realm = PayrollStatus::GetRealmID();
        const bool hydrated = !IdentityUserRole::GetInstance().GetIAMUserId().IsEmpty();
        std::string text = Util::FormatText(
            "Ostrel=%s;Srk=%s;DirectDeposit=%s;ORVANTA=%s;HYDRATED=%s;", YesNo(IsFeatureIncluded(FeatureTFP)),
            YesNo(IsFeatureAvailable(FeatureSRK2)), YesNo(IsDirectDepositActive(0)),
            YesNo(IsFeatureActivated(FeatureUSAGERPT)), hydrated ? "True" : "False");
        if (hydrated) text += Util::FormatText("ROLE=%s", RoleIn(realm));
        PayrollStatus::PayrollQuickLogToSplunkAndDataLake("ROLE_TRACKING", "AFTER_PAYCHECK_CREATE", "ON_CLOSE", text);
    } catch (...) {
        Log::EncounteredException("NonDDHelper::UserRoleBasedTracking");
    }
}
