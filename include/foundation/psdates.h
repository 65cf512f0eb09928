#pragma once
// The dates of the payroll service. It works on Pacific time, closes its day at 5 pm and counts business days; its
// tax service starts on an activation date, and payroll is kept by quarters.
#include "api.h"
#include "host/corekit/tstring.h"
#include "host/hostbase/dates.h"
#include "host/journalengine/views.h"

#include <cstdint>

class OEPayrollDateTime;
class TargType;

PAYROLL_API DateType32 GetSystemDateInPST();
PAYROLL_API bool IsItBeyond5pmPST();
// The business day on which something that is sent now will have been done.
PAYROLL_API DateType32 GetCutoffDateForWarning(std::int16_t businessDays);
PAYROLL_API DateType32 PSNextBusinessDay(std::int16_t businessDays);

PAYROLL_API DateType32 GetOnTaxServiceDate(); // zero while the tax service is not active
PAYROLL_API DateType32 PSGetLastValidServiceDate();
PAYROLL_API bool DateSubjectToTaxService(const DateType32& date);
PAYROLL_API bool PSIsInOnServiceQtr(DateType32 date);

// The date by which a transaction counts.
PAYROLL_API DateType32 PSGetTargDate(TargType* line);
PAYROLL_API DateType32 PSGetTargDate(TViewType view, const DateType32& date, const DateType32& thruDate);

// What the paychecks around a quarter say about changing it.
enum QuarterEditStatus : std::int32_t {
    LaterQuarterSent = 1,
    LaterQuarterUnsent = 2,
    PreviousQuarterUnacknowledged = 3,
    BeforeService = 4,
    QuarterAcknowledged = 5,
    QuarterUnacknowledged = 6,
    NothingDecides = 7,
    PreviousBeforeService = 8,
};
std::int32_t PSGetQuarterEditStatus(DateType32 date);
char* PSGetQuarterLabel(char* buffer, std::int32_t quarter); // "Q3, 2024"
bool FuturePayrollTxExist(DateType32 date);                  // service transactions after the date's quarter

OEPayrollDateTime GetOfxCurrentDateTime();
// "34.00.R.7/22401", and the edition behind a "#"; always true.
PAYROLL_API bool PSGetAppVerString(Util::TString& out, bool withEdition);
