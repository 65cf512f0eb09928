#pragma once
// The Send Center's confirmation of a payroll data send: the money that the payroll service will withdraw, then what
// was sent, as the request's report had it.
#include "exchange/summarytextformatter.h"

class CPayrollDataResponseSummary;

class PAYROLL_API CPayrollDataResponseFormatter : public CWendraDataFormatter {
public:
    // `request` has the report of what was sent; it must live as long as this. Null = there is none.
    explicit CPayrollDataResponseFormatter(const CWendraDataFormatter* request) : m_request(request ? request : this) {}

    // Items PayrollData, TaxServiceStatus and DirectDepositStatus, each with index 0; "" for all others.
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
