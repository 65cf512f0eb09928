#pragma once
// What the payroll service has to pay out for each payroll run: the taxes of its date, with those of its quarter and
// year. CPayrollRunDataManager collects the amounts here, and adds the advices in disburseadvice.cpp.
#include "host/hostbase/dates.h"
#include "mapping/disburseadvicegenerator.h"
#include "service/preservicedata.h"

#include <cstdint>
#include <map>

struct WendraPaycheckTaxLineTag;

class CDisburseAdvice {
public:
    // Call once for each paycheck, before its amounts are added. Paychecks of one date share their amounts.
    void AddPayrollRunDate(DateType32 date);
    // A line counts for the quarter unless it is void. It counts for the run of its date only while the service has not
    // acknowledged it; a void one is subtracted. Payments never count.
    void AccumulateDisburseAdvice(const WendraPaycheckTaxLineTag& line, std::int32_t item, bool notYetAcknowledged);
    bool SetYTDAmountAndWageBase(DateType32 date); // loads the date's year; returns false if it cannot be read

    std::int32_t CountPaychecks() const { return m_paychecks; }
    CDisburseAdviceGenerator::Periods AmountsOf(DateType32 runDate, const CCPayItem& item) const;

private:
    std::map<DateType32, AmountsByItem> m_runDates;
    std::map<std::int32_t, AmountsByItem> m_quarters; // those that have a run
    CStoredYTDTotals m_years;
    std::int32_t m_paychecks = 0;
};

// The remote switch that leaves the advice out of every upload.
bool IsDisburseAdviceDisabled();
