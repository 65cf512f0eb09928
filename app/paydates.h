#pragma once
// The pay dates of the open company. These functions throw std::runtime_error when the paychecks cannot be read.
#include "host/hostbase/dates.h"

DateType32 NewestPayDate();      // zero when there are no paychecks
DateType32 NewestPayPeriodEnd(); // of the paychecks that are not void; zero when there are none

// A business day, at least a week from today, on which no payroll is dated.
DateType32 SoonestPayDate();
DateType32 NextPayDate(); // also at least two weeks after the newest one that is not void

// Call this before a new payroll's date is checked: with nobody there, the first payroll of a quarter is confirmed.
void AgreeToNewQuarter();
