#pragma once
// What the host's menus and links call to enrol the company in direct deposit or the tax service. Each opens a page of
// the service, the host's money-movement plug-in, or a local page. For a page of the service the result is whether it
// handed data back. It does so with a redirect to "vxw:payroll_page_result?" and name=value pairs, which the host's
// browser reports as a navigation.
#include "api.h"
#include "host/corekit/tstring.h"
#include "service/servicesguide.h"

#include <cstdint>

class CArguments;

PAYROLL_API std::uint8_t DoDDActivate(); // applies for direct deposit; verifies the bank account once applied for
PAYROLL_API std::uint8_t DoDDXSell(Util::TString trackCode); // the same from an offer; offline it shows a local page
PAYROLL_API std::uint8_t DoDD4VendorsActivation(Util::TString trackCode);
PAYROLL_API std::uint8_t DoTaxServiceActivate();
PAYROLL_API std::uint8_t DoOpenTaxFormsPage();
PAYROLL_API std::uint8_t DoServiceSelectionGeneric(FSRequest request, Util::TString desiredAction,
                                                   Util::TString trackCode1, Util::TString trackCode2,
                                                   Util::TString trackCode3);

// The host's commands pass their arguments to these two, which always return false.
PAYROLL_API std::uint8_t DoOpenW2PrintOptionPage(const CArguments& arguments);
PAYROLL_API std::uint8_t PayrollOnlineOfflineGenericLanding(const CArguments& arguments);

// Whether a bank account is connected through the money-movement plug-in instead of a page.
PAYROLL_API bool CanLaunchKORVA();
// Runs the plug-in. Returns false only when offline or when the company file cannot be read; a refusal or a failure of
// the plug-in is not reported.
PAYROLL_API bool DoDDActivateKORVA(Util::TString accessPoint, bool confirmation);
// Unless it is empty, this replaces the access point of DoDDActivateKORVA. The host looks it up by name.
extern "C" PAYROLL_API Util::TString connectBankAccountAccessPoint;
