#pragma once
// The warning that came with the payroll service's response to a payroll data request.
#include "exchange/summarydata.h"

class OEPayrollUpdateRs;
class OEWarning;

class PAYROLL_API PayrollDataWarningResponseSummary : public CWendraSummaryData {
public:
    PayrollDataWarningResponseSummary() : CWendraSummaryData(WarningSummary) {}

    // The reply owns both objects and must stay alive while they are used here.
    void SetWarningData(OEPayrollUpdateRs* response, OEWarning* warning) {
        m_response = response;
        m_warning = warning;
    }
    bool Calculate() override { return true; }
    OEWarning* GetWarning() const { return m_warning; }

private:
    OEPayrollUpdateRs* m_response = nullptr;
    OEWarning* m_warning = nullptr;
};
