#pragma once
// Date rules of the payroll service. The service works on Pacific time, closes its day at 5 pm and counts business
// days. The tax service starts on an activation date and keeps payroll by quarters.
#include "api.h"
#include "host/corekit/tstring.h"
#include "host/hostbase/dates.h"
#include "host/journalengine/views.h"

#include <cstdint>

class OEPayrollDateTime;
class TargType;

PAYROLL_API DateType32 GetSystemDateInPST();
PAYROLL_API bool IsItBeyond5pmPST();
// Returns the business day on which a request that is sent now and takes `businessDays` will be complete.
PAYROLL_API DateType32 GetCutoffDateForWarning(std::int16_t businessDays);
PAYROLL_API DateType32 PSNextBusinessDay(std::int16_t businessDays);
// A void stops a payment until 5 pm Pacific time, this many business days before the pay date.
inline constexpr std::int16_t voidLeadDays = 2;

PAYROLL_API DateType32 GetOnTaxServiceDate(); // zero while the tax service is not active
PAYROLL_API std::uint32_t TimeOfServiceStart(
    DateType32 day); // the form in which the start of the tax service is stored
PAYROLL_API DateType32 PSGetLastValidServiceDate();
PAYROLL_API bool DateSubjectToTaxService(const DateType32& date);
PAYROLL_API bool PSIsInOnServiceQtr(DateType32 date);
bool TaxServiceIsWantedNextYear(); // as the sign-up has stored it, until that year begins

// Returns the effective date of a transaction: its through date if it has one, else its date.
PAYROLL_API DateType32 PSGetTargDate(TargType* line);
PAYROLL_API DateType32 PSGetTargDate(TViewType view, const DateType32& date, const DateType32& thruDate);

// The state of the paychecks in and around a quarter, which decides whether the quarter may be changed.
enum QuarterEditStatus : std::int32_t {
    LaterQuarterSent = 1,
    LaterQuarterUnsent = 2,
    PreviousQuarterUnacknowledged = 3,
    BeforeService = 4,
    QuarterAcknowledged = 5,
    QuarterUnacknowledged = 6,
    NoDecidingPaycheck = 7,
    PreviousBeforeService = 8,
};
std::int32_t PSGetQuarterEditStatus(DateType32 date);
char* PSGetQuarterLabel(char* buffer, std::int32_t quarter); // "Q3, 2024"
// Whether there are transactions for the service after the date's quarter. A failed read returns false too.
bool FuturePayrollTxExist(DateType32 date);

OEPayrollDateTime GetOfxCurrentDateTime();
// Formats the version as "34.00.R.7/22401", optionally followed by "#" and the edition. Always returns true.
PAYROLL_API bool PSGetAppVerString(Util::TString& out, bool withEdition);
