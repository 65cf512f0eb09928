#pragma once
// The Send Center's confirmation of a payroll data send: the money that the payroll service will withdraw, then what
// was sent, as the request's report had it.
#include "exchange/summarytextformatter.h"

class CPayrollDataResponseSummary;

class PAYROLL_API CPayrollDataResponseFormatter : public CWendraDataFormatter {
public:
    // `request` supplies the report of what was sent. It may be null, and must otherwise outlive this object.
    explicit CPayrollDataResponseFormatter(const CWendraDataFormatter* request) : m_request(request ? request : this) {}

    // These return a text for the items PayrollData, TaxServiceStatus and DirectDepositStatus at index 0, otherwise "".
    std::string GetResponseDetail(std::int32_t item, std::int32_t index) override;
    std::string GetResponseSummary(std::int32_t item, std::int32_t index) override;

protected:
    bool BuildDetail() override;

private:
    const CPayrollDataResponseSummary& Response() const;
    void AddActualFunds();

    const CWendraDataFormatter* m_request;
    ReportText m_text;
};
