#pragma once
// The company information as the payroll service knows it: names, addresses, contacts, the bank account.
#include <memory>

class OECompanyInfo;
class OECompanyInfoMod;
struct applyWizardData;

// --- upload. Null when it could not be made, which is reported.

// From the preferences. Null also when a number of the bank account is too long to be one.
std::unique_ptr<OECompanyInfoMod> VXPrefsToOfxCompanyInfoMod();
// What the user has entered when signing up, completed from the preferences.
std::unique_ptr<OECompanyInfo> VXApplyWizardDataToOfxCompanyInfo(const applyWizardData* data);

// --- download

// Whether the company's preferences would change.
inline bool DifferentOfxCompanyInfoModToVXPrefs(const OECompanyInfoMod*) { return true; }
