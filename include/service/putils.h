#pragma once
// General payroll utilities: conversions, queries about the environment, and user interface helpers.
#include "api.h"
#include "host/corekit/baltype.h"
#include "host/corekit/tstring.h"
#include "host/hostbase/dates.h"
#include "host/windows/results.h"
#include "host/windows/screen.h"

#include <cstdint>
#include <utility>
#include <vector>

class CName;
class ExternalResourceLoader;

// An index that hosts store and copy. The library does not use it.
struct URPStoreCIndex {
    std::int64_t value = 0;
};

// --- conversions

PAYROLL_API Util::TString AssembleUniqueID(std::uint32_t a, std::uint32_t b); // "12-345"
PAYROLL_API const char* AlphabetMap(std::int32_t number);                     // 1 gives "A"; "" outside 1 to 26
PAYROLL_API std::uint32_t Bal2TaxTableRate(const BalType& amount);
// Splits an amount into a whole number and its count of decimal places: 12.50 gives 125 and 1. Rounds to `maxDecimals`
// places unless that is 0. A negative amount gives 0 and 0. Both functions always return 0.
PAYROLL_API std::uint32_t Bal2WholeNumber(const BalType& amount, std::int32_t maxDecimals, std::uint64_t& number,
                                          std::uint32_t& decimals);
PAYROLL_API std::uint32_t Bal2WholeNumberRate(const BalType& amount, std::int32_t maxDecimals, std::uint64_t& number,
                                              std::uint32_t& decimals); // keeps a percentage in per cent: 5% gives 5
PAYROLL_API DateType32 MakeDateFromString(const char* text);            // parses "MM/DD/YYYY" without validation
PAYROLL_API Util::TString GetDateTimeStamp();                           // now as "YYYY-MM-DDThh:mm:ss", UTC
PAYROLL_API Util::TString GetEmpIDDigits();                             // of the federal employer ID

PAYROLL_API CString URLEncode(const char* text, bool spacesAsPlus);
PAYROLL_API CString URLEncodeSignature(const char* text, bool spacesAsPlus);

// The attributes of the root element of an XML text, in order.
using ValuePairs = std::vector<std::pair<_bstr_t, _bstr_t>>;
PAYROLL_API bool SetValuePairsFromXML(ValuePairs& pairs, const char16_t* xml);
// Returns null if the name is missing or has no value. The text is valid as long as the pairs are.
PAYROLL_API const char* GetValueFromValuePairs(const ValuePairs& pairs, const char* name, std::int32_t ignoreCase);

// --- environment

PAYROLL_API bool VXPIsCurrentlyOnline();
PAYROLL_API std::uint8_t CheckRealmUnhealthy(); // also returns 1 if the check cannot be run
PAYROLL_API std::int16_t GetDataXferTimeoutInSeconds();
PAYROLL_API std::int16_t GetSignonTimeoutInSeconds();
PAYROLL_API std::int16_t GetUsageDataSignonTimeoutInSeconds();
PAYROLL_API std::int16_t GetUsageDataXferTimeoutInSeconds();
PAYROLL_API DateType32 GetPayrollTestDate(); // zero unless the data settings file has one
PAYROLL_API Util::TString GetPsid();         // the company's user ID at the payroll service
PAYROLL_API bool IsStateFormsAvailable();
PAYROLL_API void TrackPayrollData(Util::TString line); // sends a complete line in the payroll category

// The forms of the payroll wizards, loaded while one of them runs.
PAYROLL_API ExternalResourceLoader* GetWizardResourceLoader();

// --- user interface

// These load the paystub picture and a picture from the payroll resources. The caller releases the picture.
PAYROLL_API Picture GetCustomOrDefaultImage();
PAYROLL_API Picture GetImageFromResource(std::int16_t id);
PAYROLL_API std::uint8_t IsPrintingBrandedLogoFeatureAvailable();
PAYROLL_API std::uint8_t IsPrintingBrandedLogoFeaturePrefEnabled();

// These warn the user and return 1 if the dates contradict each other.
PAYROLL_API std::uint8_t HrWarnEmployeeHireOrigHireDates(DateType32 hire, DateType32 originalHire);
PAYROLL_API std::uint8_t HrWarnEmployeeLeaveDates(DateType32 first, DateType32 second);
PAYROLL_API bool ShouldHrGuideButtonsBeEnabled(CName* name);

PAYROLL_API void ModifyToolBarPayroll(std::uint8_t add);
PAYROLL_API void ShowMUMessageIfNecessary();
PAYROLL_API void TurnOnPayrollPrefIfNecessary();
