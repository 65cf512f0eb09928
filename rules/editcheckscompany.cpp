// The edit checks for the company's own data, its tax forms and imports.
#include "rules/editchecks.h"

#include "foundation/psutils.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/text.h"
#include "host/dialogkit/messages.h"
#include "host/hostbase/codes.h"
#include "host/small/statereset.h"
#include "resources/texts/restrictions.h"
#include "rules/conditions.h"
#include "rules/restrictiongate.h"
#include "service/flexsubs.h"
#include "service/hcmhelper.h"
#include "service/psidshared.h"
#include "service/servicelevel.h"
#include "service/servicestates.h"

#include <utility>

namespace {

// The payroll transactions among the types of an import file.
constexpr std::uint16_t firstPayrollImportType = 23;
constexpr std::uint16_t lastPayrollImportType = 26;

bool importWasRestricted = false;
const StateReset stateReset([] { importWasRestricted = false; });

bool RestrictImport() {
    const bool restricted = TaxServiceRestricts();
    importWasRestricted |= restricted;
    return restricted;
}

bool ChangesLegalField(std::int16_t field, std::int64_t value, const PrefsTag& stored) {
    const auto differsFrom = [value](const Util::TString& text) {
        const char* const typed = reinterpret_cast<const char*>(static_cast<std::intptr_t>(value));
        return text.str() != (typed ? typed : "");
    };
    switch (field) {
    case LegalField::Name: return differsFrom(stored.GetLegalName());
    case LegalField::Street1: return differsFrom(stored.GetLegalAddr1());
    case LegalField::Street2: return differsFrom(stored.GetLegalAddr2());
    case LegalField::City: return differsFrom(stored.GetLegalCity());
    case LegalField::State: return value != stored.GetLegalState();
    case LegalField::Zip: return differsFrom(stored.GetLegalZip());
    case LegalField::Country: return value != stored.GetLegalCountry();
    default: return false;
    }
}

void RefreshRetirementPlanStatus() {
    if (!HcmHelper::IsGuidelineDREnabledInIniOrDCE() || HcmHelper::IsGuidelineIntegrated()) return;
    const PrefsTag* preferences = GetPreferences();
    if (!preferences) return;
    const Util::TString validated = preferences->ReadDBPreferences("CF_RESTORE_PAYROLL_VALIDATION_SUCCESSFULL");
    if (Util::CompareStrings(validated, "T", Util::CaseIgnored) != 0) UpdateGuidelineStatus();
}

} // namespace

// --- the company

std::uint8_t PSRestrictTokenOutOfSynch(std::uint8_t countDirectDeposit) {
    if (!IsPSTokenOutOfSynch()) return false;
    RefreshRetirementPlanStatus();
    const bool restricted = HcmHelper::IsGuidelineEnabledForDR()
                                ? TaxServiceRestricts() || (countDirectDeposit && DirectDepositIsActive())
                                : TaxServiceIsInUse();
    return WarnIf({HERE}, restricted, text::CompanyFileOutOfDate);
}

std::uint8_t PSRestrictInterviewPayrollTab() {
    return WarnIf({HERE}, TaxServiceRestricts(), text::CannotSetUpPayrollHere);
}

std::uint8_t PSRestrictPayrollPref(PayEdit* edit) {
    if (!edit || edit->GetPayrollState() == PayrollOn || !TaxServiceRestricts()) return false;
    WarnMsgO({HERE}, text::CannotTurnOffPayroll);
    edit->SetPayrollState(PayrollOn);
    return true;
}

void PSRestrictTerminatedFile() {}

std::uint8_t PSRestrictCompanyInfoEmployerID(const char* id, std::uint8_t isChange) {
    if (!IsFederalEmployerIDRestricted()) return false;
    if (WarnIf({HERE}, IsEmptyText(id), text::EnterEmployerID)) return true;
    return isChange &&
           (WarnIf({HERE}, WhatClassicService() == CWendraAppNum::SERVICE_7, text::CallToChangeEmployerID) ||
            WarnIf({HERE}, IsDirectDepositActive(/*acceptApplied=*/true), text::DepositUsesEmployerID));
}

std::uint8_t PSRestrictCompanyInfoLegalAddress(const char* street1, const char*, const char* city,
                                               VxEnumerations::StateType state, const char* zip,
                                               VxEnumerations::CountryType country) {
    if (!TaxServiceRestrictsOrIsPending()) return false;
    const bool incomplete = IsEmptyText(street1) || IsEmptyText(city) || IsEmptyText(zip) || state == 0;
    return WarnIf({HERE}, incomplete || country != 0, text::EnterLegalAddress) ||
           WarnIf({HERE}, !IsValidZipUS(zip), text::EnterLegalZip);
}

std::uint8_t PSRestrictCompanyLegalNameAddressChange(std::int16_t field, std::int64_t value, PrefsTag* stored) {
    if (!DoRestrictionsApply(RestrictIfEitherActive | RestrictIfPending, /*orDirectDeposit=*/false)) return false;
    if (HasDirectDepositOnly() || !stored) return false;
    return WarnIf({HERE}, ChangesLegalField(field, value, *stored), text::CallToChangeLegalData);
}

std::int32_t PSRestrictExcludedStates(VxEnumerations::StateType state) {
    const bool restricted = TaxServiceRestrictsOrIsPending() && IsStateExcluded(state);
    return WarnIf({HERE}, restricted, text::StateNotServed) ? RESTRICTED_STATE : S_OK;
}

// --- tax forms

std::uint8_t PSRestrictFedFormDate(DateType32 date) {
    if (!TaxServiceRestrictsQuarter(date)) return false;
    MessageContextContainer({HERE}).InfoMsgOHTML(text::ServiceFilesFormCaption, text::ServiceFilesForm);
    return true;
}

std::uint8_t PSRestrictForm940Year(std::int16_t year) {
    return WarnIf({HERE}, TaxServiceRestrictsYear(year), text::ServiceFilesForm940);
}

std::uint8_t PSRestrictForm941Date(DateType32 date) {
    return WarnIf({HERE}, TaxServiceRestrictsQuarter(date), text::ServiceFilesForm941);
}

std::uint8_t PSRestrictFormW2YearPick(std::int16_t year) { return TaxServiceRestrictsYear(year); }

void PSRestrictFormW2Message() { MessageContextContainer({HERE}).InfoMsgO(text::ServicePreparesW2); }

// --- imports

std::uint8_t PSRestrictImportPayrollItem() { return RestrictImport(); }

std::uint8_t PSRestrictImportPayrollEmployee() { return RestrictImport(); }

std::uint8_t PSRestrictImportTransactionType(std::uint16_t type) {
    return type >= firstPayrollImportType && type <= lastPayrollImportType && RestrictImport();
}

std::uint8_t PSRestrictImportEnd() {
    WarnIf({HERE}, std::exchange(importWasRestricted, false), text::ImportIncomplete);
    return false;
}
