#pragma once
// The pay dates of the open company. These functions throw std::runtime_error when the paychecks or the
// employees cannot be read.
#include "host/hostbase/dates.h"

class CPayrollEmployee;

namespace host {

constexpr std::int32_t daysToPayDate = 5; // from the end of the pay period

DateType32 NewestPayDate(); // zero when there are no paychecks
// Of the paychecks that are not void, with those that only the service has (unrecordedpayroll.h); zero when there are
// none.
DateType32 NewestPayPeriodEnd();
// Whether the next payroll pays the period of that pay date again, because its paychecks are all void.
bool IsPaidAgain(DateType32 payDate);
DateType32 UnrecordedPeriodEnd(); // NewestPayPeriodEnd if only the service has paychecks of that period, else zero

// The release date is the employee's last day, and can be ahead.
bool HasLeftBefore(DateType32 day, const CPayrollEmployee& employee);
// The last day before the period of the next payroll. That period follows the newest one, except after a pause: periods
// that are over, and in which nobody worked who has been paid before, get no payroll.
DateType32 DayBeforeNextPeriod();

DateType32 BusinessDayFrom(DateType32 day); // that day, or the next business day
DateType32 FirstDateInTime();               // the first pay date that the service can still meet

// A business day without a payroll, at least a week from today and in time for the service. If the next quarter has
// payroll already, it is in that quarter, since the tax service takes no new paychecks for an earlier one.
DateType32 SoonestPayDate();
// The same for the next payroll, as long after the end of its period as usual. So a pay date that a holiday has moved
// does not move the later ones.
DateType32 NextPayDate();
// Whether anybody works in its period, and its usual pay date is no later than the earliest one that is still possible.
bool NextPayrollIsDue();

} // namespace host
