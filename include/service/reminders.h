#pragma once
// When to remind the user or start background work, and the bank account that the money movement plug-in has chosen.
#include "api.h"
#include "host/corekit/tstring.h"

#include <cstdint>

// Whether the plug-in that collects address information may be offered at this place of the host's user interface.
// `display` is true when its banner is about to be shown, and false when the user has clicked it.
PAYROLL_API bool CanLaunchMTLCompliancePlugin(Util::TString accessPoint, bool display);

// Whether a liability payment is due within seven days, and the user should be told.
PAYROLL_API bool NeedToShowPayLiabilitiesReminder();

// Posts the alert about workers compensation, unless it exists. Throws _com_error if the alert store fails.
void PostWorkersCompPromoReminder();

// Starts the sync of a company without direct deposit, unless the previous call was too recent. Never throws.
void TriggerNonDDFrequencyBasedWorkflow();

// The host sets this when the plug-in's reply names one of the company's bank accounts.
PAYROLL_API extern Util::TString strVXBankAccountStrFromKORVA;
// Makes that account the service's liability account and clears the name. Always returns 0.
PAYROLL_API std::int32_t ProcessBankAccountMappingForKORVA();

// Makes the bank account of this name the service's liability account; if there is none or several, the user chooses.
// Returns 1, or 0 if the company file could not be read or written.
std::int32_t MatchServiceLiabilityAccount(void* owner, std::int32_t kind, const char* name);
