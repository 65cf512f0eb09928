#pragma once
// The modal forms in which the user confirms payments that are too late for the bank, or an edit that the payroll
// service discourages.
#include "api.h"
#include "host/corekit/tstring.h"
#include "host/hostbase/dates.h"
#include "host/windows/results.h"

#include <cstdint>

struct FormWinTag;

// Both return S_OK if the user confirms, otherwise E_FAIL. The date may be null.
PAYROLL_API std::int32_t WarnAboutLatePayroll(std::uint8_t taxes, std::uint8_t directDeposit, const DateType32* date);
// The entry is that of text::LateVendorPayment or text::LateVendorDeposit.
PAYROLL_API std::int32_t WarnAboutLateVendorPayment(const DateType32* date, std::int32_t entry);

// Shows a payroll text with `date` filled in, and returns 1 if the user confirms. Only form::ConfirmVoid, for the void
// of a sent paycheck, is ever shown; all other forms count as confirmed.
std::uint8_t ShowRestrictionConfirmForm(std::int16_t form, std::int32_t list, std::int32_t entry, DateType32 date);

// Replaces the "%s" in an object's title with the value.
void GetAndSetObjTitle(FormWinTag* window, std::int16_t object, const Util::TString& value);

// Gets the service's prices for a late payroll, in dollars. If the lookup fails, both keep their values.
void GetPCLateCharge_And_AdditionalFee(Util::TString& lateCharge, Util::TString& additionalFee);
