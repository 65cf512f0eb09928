#pragma once
// Converts the company information to OFX objects and back: names, addresses, contacts and the bank account.
#include "host/ofxmodel/codes.h"

#include <cstdint>
#include <memory>

class OECompanyInfo;
class OECompanyInfoMod;
class OEContact;
struct AContact;
struct applyWizardData;

// The type of the company's own bank account. OFX objects use the numbers of DepositAccountKind.
enum CompanyAccountType : std::int16_t { CompanyChecking = 0, CompanySavings = 1 };

constexpr std::size_t longestAccountNumber = 22; // of the company's bank account, as the service takes it

// --- upload. These report a failure and return null.

// Converts the preferences. Also returns null if a number of the bank account is too long.
std::unique_ptr<OECompanyInfoMod> VXPrefsToOfxCompanyInfoMod();
// Converts what the user entered when signing up, completed from the preferences.
std::unique_ptr<OECompanyInfo> VXApplyWizardDataToOfxCompanyInfo(const applyWizardData* data);

// --- download

// Whether an element that the modification carries differs from the company file. Also true for null and after a failed
// read.
bool DifferentOfxCompanyInfoModToVXPrefs(const OECompanyInfoMod* change);
// Stores the elements that the modification carries: first all preferences or none, then the service record. Returns
// false if either cannot be written, or if a number of the bank account is longer than its field.
bool OfxCompanyInfoModToVXPrefs(const OECompanyInfoMod* change);

std::int16_t OfxFederalTaxPaymentFrequencyToVX(OEFederalTaxPaymentFrequency frequency); // 1 for an unknown one
void OfxContactToVXContact(AContact& to, const OEContact* from); // sets the fields that `from` carries

// Sets the parts that are not null in the legal address, or in the company's address and its printed lines. The caller
// writes the preferences.
void SetCompanyPrefsAddress(const char* line1, const char* line2, const char* city, const char* state, const char* zip,
                            bool legal);
