#include "service/hcmhelper.h"

#include "foundation/payrolltracking.h"
#include "host/commandhub/runner.h"
#include "host/companysettings/prefs.h"
#include "host/companysettings/users.h"
#include "host/corekit/format.h"
#include "host/corekit/log.h"
#include "host/corekit/text.h"
#include "host/dialogkit/messages.h"
#include "host/filingbridge/subscriptionstatus.h"
#include "host/hostbase/locks.h"
#include "host/hostbase/switches.h"
#include "host/hostshell/permissions.h"
#include "host/recordstore/lists.h"
#include "host/small/statereset.h"
#include "host/storedsettings/dbpreferences.h"
#include "host/storehost/failedreads.h"
#include "host/wageassets/resources.h"
#include "host/wagecalc/employee.h"
#include "host/wagecalc/payrollcds.h"
#include "resources/texts/warnings.h"
#include "service/derozurirav.h"
#include "service/flexsubs.h"
#include "service/fsfeatures.h"
#include "service/payrollstatus.h"
#include "service/servicerecordchange.h"
#include "service/servicestates.h"
#include "service/validate.h"

#include <exception>
#include <memory>
#include <string>

namespace {

// The payroll menu states of a company that does its own payroll.
constexpr std::int32_t firstDiyMenuState = 3;
constexpr std::int32_t lastDiyMenuState = 6;

constexpr char provider[] = "Duduruzur";
constexpr char featureCode[] = "GUIDELINE";
constexpr char statusPreference[] = "GUIDELINE401KSTATUS";
constexpr char unassignedPreference[] = "HCM_UNASSIGNED_ON_TERMINATION";

bool IsSwitchOn(const char* section, const char* key) {
    return KillSwitchHelper::getInstance().IsFeatureKeyExistAndEnabled(section, key);
}

bool HasValue(const char* section, const char* key) {
    return !KillSwitchHelper::getInstance().GetKeyValueFromIniOrDCE(section, key).IsEmpty();
}

bool PreferenceIs(const char* name, const char* value) {
    const PrefsTag* preferences = GetPreferences();
    return preferences && Util::CompareStrings(preferences->ReadDBPreferences(name), value, Util::CaseIgnored) == 0;
}

// Writes only a changed value: a write would wait for another user's.
void WritePreference(const char* name, const std::string& value) {
    PrefsTag* const preferences = GetPreferences();
    if (preferences && preferences->ReadDBPreferences(name).str() != value)
        preferences->WriteDBPreferences(name, value);
}

GUIDELINESTATUS FromFeatureStatus(std::int32_t status) {
    switch (status) {
    case ESG_FS_APPLIED_FOR: return GUIDELINE_APPLIED;
    case ESG_FS_ACTIVE: return GUIDELINE_INTEGRATED;
    case ESG_FS_TERMINATED: return GUIDELINE_TERMINATED;
    default: return GUIDELINE_NONE;
    }
}

void PostUnassignCommand() {
    CArguments arguments;
    arguments.PutString("key", unassignedPreference);
    ExecuteCommandDelayed(CCommandAndArgs("vxw:HCM401KUnassignCommand", arguments));
}

} // namespace

Util::TString HcmHelper::m_realmID;
Util::TString HcmHelper::m_subscriptionType;
Util::TString HcmHelper::m_ddStatus;
bool HcmHelper::m_bIsUserLoggedInToKYB = false;

bool HcmHelper::IsHcmAvailable() {
    if (VexleyValidator().IsFileSample()) {
        Log::Trace("HCM is not enabled for Sample Company file");
        return false;
    }
    if (!IsSwitchOn("Hcm", "EnabledV2")) return false;
    if (TaxServiceIsActive()) return IsSwitchOn("Hcm", "Ostrel");
    const std::int32_t state = PayrollCDS().GetPayrollMenuState();
    return state >= firstDiyMenuState && state <= lastDiyMenuState && IsSwitchOn("Hcm", "Diy");
}

bool HcmHelper::IsGuidelineEnabled() {
    const bool enabled = IsHcmAvailable() && IsSwitchOn(provider, "EnabledV2");
    try {
        WritePreference("GUIDELINE401KENABLED", enabled ? "T" : "F");
    } catch (const std::exception& error) {
        Log::Trace("Unable to write GUIDELINE_401K_ENABLED pref. Exeption:  %s", error.what());
    }
    return enabled;
}

GUIDELINESTATUS HcmHelper::GetGuidelineStatus() {
    GUIDELINESTATUS status = GUIDELINE_NONE;
    try {
        const std::unique_ptr<ClassicPayrollService> record(ClassicServiceRecordFactory());
        LockReturnInfoType lock;
        if (record->AcquireLock(&lock) < 0) {
            Log::Trace("Unable to acquire lock on ESG services. lockRet = %d", lock.lockStatus);
            return GUIDELINE_NONE;
        }
        const std::int32_t index = record->GetIndexByFeatureCode(featureCode);
        const std::int32_t stored = index < 0 ? ESG_FS_INACTIVE : record->GetFeatureStatus(index);
        record->Unlock();
        status = FromFeatureStatus(stored);
        const ReadWatch reads;
        // The integration was started in this company file, and the service does not know of it yet.
        if (status == GUIDELINE_NONE && PreferenceIs(statusPreference, "1")) return GUIDELINE_STARTED;
        if (!reads.Failed()) WritePreference(statusPreference, std::to_string(status));
    } catch (const std::exception& error) {
        Log::Trace("Error while getting Duduruzur Pref from ESG Services. Exception: %s", error.what());
    } catch (...) {
        Log::Trace("Error while getting Duduruzur Pref from ESG Services.");
    }
    return status;
}

bool HcmHelper::SetGuidelineStatus(std::int32_t featureStatus) {
    const auto set = [&](ClassicPayrollService& record) { return SetFeature(record, featureCode, featureStatus); };
    if (!ChangeServiceRecord(set)) return false;
    if (featureStatus == ESG_FS_TERMINATED && !PreferenceIs(unassignedPreference, "T")) PostUnassignCommand();
    return true;
}

bool HcmHelper::IsGuidelineIntegrated() { return IsGuidelineEnabled() && GetGuidelineStatus() == GUIDELINE_INTEGRATED; }

bool HcmHelper::IsGuidelineIntegrationInProgress() {
    if (!IsGuidelineEnabled()) return false;
    const GUIDELINESTATUS status = GetGuidelineStatus();
    return status == GUIDELINE_STARTED || status == GUIDELINE_APPLIED;
}

bool HcmHelper::IsGuidelineDREnabledInIniOrDCE() {
    return IsGuidelineEnabled() && !HasValue(provider, "DisasterRecovery");
}

bool HcmHelper::IsGuidelineEnabledForDR() {
    if (!IsGuidelineDREnabledInIniOrDCE()) return false;
    const GUIDELINESTATUS status = GetGuidelineStatus();
    return status == GUIDELINE_INTEGRATED || status == GUIDELINE_APPLIED;
}

bool HcmHelper::IsGuidelineProspectCreated() { return PreferenceIs("HCM_PROSPECT_CREATED", "T"); }

bool HcmHelper::IsGuidelineUserAdmin() {
    try {
        return CurrentUserIsOwner() || (!PayrollStatus::GetRealmID().IsEmpty() &&
                                        FeaturePermissionAvailable(ProgramFeature::PayrollSetup, 1, false));
    } catch (const std::exception& error) {
        Log::Trace("Error while getting Duduruzur Admin status. Exception: %s", error.what());
    }
    return false;
}

bool HcmHelper::IsGuidelinePItemOperationBlocked(Util::TString payItemName) {
    if (payItemName.IsEmpty() ||
        Util::FindString(payItemName, ResourceText(text::RetirementProviderMark), 0, Util::CaseIgnored) < 0)
        return false;
    MessageContextContainer({HERE}).InfoMsgOHTML(
        GetVXWinInstance(), 0, Util::XMLEncode(payItemName), ResourceText(text::RetirementItemIsManaged));
    return true;
}

bool HcmHelper::IsEmployeeInfoMissing() {
    constexpr std::int16_t needed[] = {
        CPayrollEmployee::TaxIdField,  CPayrollEmployee::BirthDateField, CPayrollEmployee::HireDateField,
        CPayrollEmployee::StreetField, CPayrollEmployee::EmailField,     0};
    EdListViewIter employees(EdListTypeToList(nameList), EmployeeView, HideInactive);
    constexpr std::int32_t featureType = 8; // the host's number for the feature that reads the record
    CPayrollEmployee employee(0, featureType);
    for (employees.First(employee); employee.IsValid(); employees.Next(employee))
        if (!employee.CheckForMandatoryFields(needed)) return true;
    return false;
}

void HcmHelper::InitializeTrackingParams() {
    m_realmID = PayrollStatus::GetRealmID();
    m_subscriptionType = CSubscriptionStatus::GetInstance()->GetPayrollSubscriptionType();
    m_ddStatus = IsDirectDepositActive(true) ? "TRUE" : "FALSE";
}

void HcmHelper::TrackingForGuideline(Util::TString action, Util::TString accessPoint, Util::TString parameters) {
    TrackAction(ResourceText(text::RetirementProviderMark), action, accessPoint,
                Util::FormatText("%sREALM=%s;SUBSCRIPTION_TYPE=%s;DDSTATUS=%s;", parameters, m_realmID,
                                 m_subscriptionType, m_ddStatus));
}

void UpdateGuidelineStatus() {
    const char* const validated = HasValue(provider, "ForcePayrollValidationDR") ? "F" : "T";
    if (!DBPreferences::SetCompanyDBPreference("CF_RESTORE_PAYROLL_VALIDATION_SUCCESSFULL", validated).Succeeded())
        Log::Error("UpdateGuidelineStatus: the result of the validation was not stored");
}

const StateReset stateReset([] {
    HcmHelper::m_realmID = HcmHelper::m_subscriptionType = HcmHelper::m_ddStatus = Util::TString();
    HcmHelper::m_bIsUserLoggedInToKYB = false;
});
