// Formats the employee's values for the employee list message.
#include "host/hostbase/clocktime.h"
#include "host/hostbase/money.h"
#include "host/wagecalc/codes.h"
#include "host/wagecalc/employee.h"

namespace {
Util::TString Text(DateType32 date) { return DateToString(date, FourDigitYear); }
Util::TString Text(TimeType hours) { return hours.HasValue() ? TimeToString(hours) : Util::TString(); }
Util::TString Text(BalType amount) { return amount.HasValue() ? Money2Str(amount) : Util::TString(); }
} // namespace

#define XML_GETTER(Name, value) \
    Util::TString CPayrollEmployee::GetXML##Name() const { return value; }

XML_GETTER(Dob, Text(GetBirthDate()))
XML_GETTER(HireDate, Text(GetHireDate()))
XML_GETTER(ReleaseDate, Text(GetReleaseDate()))
XML_GETTER(MaskedEmployeeSSN, Masked(GetTaxID()))
XML_GETTER(SickHrsRate, Text(GetSickHrsRate()))
XML_GETTER(SickAccrued, Text(GetSickAccrued()))
XML_GETTER(SickLimit, Text(GetSickLimit()))
XML_GETTER(SickUsed, Text(GetSickUsed()))
XML_GETTER(SickYearBeginsOn, Text(GetSickYearBeginsOn()))
XML_GETTER(SickAccrueAfter, Text(GetSickAccrueAfter()))
XML_GETTER(SickAccrualType, AccrualTypeName(GetSickAccrualType()))
XML_GETTER(VacationHrsRate, Text(GetVacationHrsRate()))
XML_GETTER(VacationAccrued, Text(GetVacationAccrued()))
XML_GETTER(VacationLimit, Text(GetVacationLimit()))
XML_GETTER(VacationUsed, Text(GetVacationUsed()))
XML_GETTER(VacationYearBeginsOn, Text(GetVacationYearBeginsOn()))
XML_GETTER(VacationAccrueAfter, Text(GetVacationAccrueAfter()))
XML_GETTER(VacAccrualType, AccrualTypeName(GetVacAccrualType()))
XML_GETTER(PayScheduleName, GetPaySchedule().Get().name)
XML_GETTER(PaySchedulePayPeriod, PayPeriodName(GetPaySchedule().Get().payPeriod))
XML_GETTER(PayScheduleEndDate, Text(GetPaySchedule().Get().endDate))
XML_GETTER(PaySchedulePayPeriodDate, Text(GetPaySchedule().Get().payPeriodDate))
XML_GETTER(PayPeriod, PayPeriodName(GetPayPeriod()))
XML_GETTER(FilingStatus, FilingStatusName(GetFedFilingStatus()))
XML_GETTER(FederalExtra, Text(GetFedExtra()))
XML_GETTER(StateFilingStatus, FilingStatusName(GetStateFilingStatus()))
XML_GETTER(StateExtra, Text(GetStateExtra()))
