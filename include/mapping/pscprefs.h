#pragma once
// The company information as the payroll service knows it: names, addresses, contacts, the bank account.
class OECompanyInfo;
struct applyWizardData;

// What the user has entered when signing up; the caller owns it. Null = there is none.
inline OECompanyInfo* VXApplyWizardDataToOfxCompanyInfo(const applyWizardData*) { return nullptr; }
