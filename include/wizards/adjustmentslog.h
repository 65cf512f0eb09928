#pragma once
// The web page that lists the adjustments of a correction run, by employee and period.
#include "api.h"
#include "host/hostbase/dates.h"
#include "host/hostbase/logfile.h"

#include <cstdint>

class CCPayItem;
class CPayrollEmployee;

class PAYROLL_API CWageAndTaxAdjsLog : public CLogFile {
public:
    bool Start(); // replaces the log of the previous run; returns false if the file cannot be written
    // The three texts are the adjustments as they are shown.
    bool AddAdjustmentLine(DateType32 date, const CPayrollEmployee& employee, const CCPayItem& item,
                           Util::TextView wageBase, Util::TextView income, Util::TextView tax);
    bool Finish();
    void ViewHtml(); // the page opens when the host next dispatches its messages

private:
    bool AddHeader();
    void AddEmployeeQuarterHeader(const CPayrollEmployee& employee);
    void AddQuarterBreak();

    std::int32_t m_employee = 0; // of the last heading
    DateType32 m_date;           // of the current block
};
