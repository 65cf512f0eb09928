// The employee's values as the texts of the employee list message.
#include "host/hostbase/clocktime.h"
#include "host/hostbase/money.h"
#include "host/wagecalc/codes.h"
#include "host/wagecalc/employee.h"

namespace {
Util::TString Text(DateType32 date) { return DateToString(date, FourDigitYear); }
Util::TString Text(TimeType hours) { return hours.HasValue() ? TimeToString(hours) : Util::TString(); }
Util::TString Text(BalType amount) { return amount.HasValue() ? Money2Str(amount) : Util::TString(); }
} // namespace

#define READY_TEXT(Name, value) \
    Util::TString CPayrollEmployee::GetXML##Name() const { return value; }

READY_TEXT(Dob, Text(GetBirthDate()))
READY_TEXT(HireDate, Text(GetHireDate()))
READY_TEXT(ReleaseDate, Text(GetReleaseDate()))
READY_TEXT(MaskedEmployeeSSN, Masked(GetTaxID()))
READY_TEXT(SickHrsRate, Text(GetSickHrsRate()))
READY_TEXT(SickAccrued, Text(GetSickAccrued()))
READY_TEXT(SickLimit, Text(GetSickLimit()))
READY_TEXT(SickUsed, Text(GetSickUsed()))
READY_TEXT(SickYearBeginsOn, Text(GetSickYearBeginsOn()))
READY_TEXT(SickAccrueAfter, Text(GetSickAccrueAfter()))
READY_TEXT(SickAccrualType, AccrualTypeName(GetSickAccrualType()))
READY_TEXT(VacationHrsRate, Text(GetVacationHrsRate()))
READY_TEXT(VacationAccrued, Text(GetVacationAccrued()))
READY_TEXT(VacationLimit, Text(GetVacationLimit()))
READY_TEXT(VacationUsed, Text(GetVacationUsed()))
READY_TEXT(VacationYearBeginsOn, Text(GetVacationYearBeginsOn()))
READY_TEXT(VacationAccrueAfter, Text(GetVacationAccrueAfter()))
READY_TEXT(VacAccrualType, AccrualTypeName(GetVacAccrualType()))
READY_TEXT(PayScheduleName, GetPaySchedule().Get().name)
READY_TEXT(PaySchedulePayPeriod, PayPeriodName(GetPaySchedule().Get().payPeriod))
READY_TEXT(PayScheduleEndDate, Text(GetPaySchedule().Get().endDate))
READY_TEXT(PaySchedulePayPeriodDate, Text(GetPaySchedule().Get().payPeriodDate))
READY_TEXT(PayPeriod, PayPeriodName(GetPayPeriod()))
READY_TEXT(FilingStatus, FilingStatusName(GetFedFilingStatus()))
READY_TEXT(FederalExtra, Text(GetFedExtra()))
READY_TEXT(StateFilingStatus, FilingStatusName(GetStateFilingStatus()))
READY_TEXT(StateExtra, Text(GetStateExtra()))
