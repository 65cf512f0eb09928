#pragma once
// Converts the company information to OFX objects: names, addresses, contacts and the bank account.
#include <memory>

class OECompanyInfo;
class OECompanyInfoMod;
struct applyWizardData;

// --- upload. These report a failure and return null.

// Converts the preferences. Also returns null if a number of the bank account is too long.
std::unique_ptr<OECompanyInfoMod> VXPrefsToOfxCompanyInfoMod();
// Converts what the user entered when signing up, completed from the preferences.
std::unique_ptr<OECompanyInfo> VXApplyWizardDataToOfxCompanyInfo(const applyWizardData* data);

// --- download

// Whether the company's preferences would change.
inline bool DifferentOfxCompanyInfoModToVXPrefs(const OECompanyInfoMod*) { return true; }
