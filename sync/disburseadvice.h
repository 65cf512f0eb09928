#pragma once
// What the payroll service has to pay out for each payroll run: the taxes and other liabilities of its date.
#include "host/hostbase/dates.h"

#include <cstdint>
#include <map>

class CDisburseAdvice {
public:
    // Call once for each paycheck. Paychecks of one date get the same amounts, so only their count is kept.
    void AddPayrollRunDate(DateType32 date) { ++m_runDates[date]; }

private:
    std::map<DateType32, std::int32_t> m_runDates;
};

// The remote switch that leaves the advice out of every upload.
bool IsDisburseAdviceDisabled();
