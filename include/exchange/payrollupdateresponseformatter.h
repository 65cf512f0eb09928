#pragma once
// The Send Center's report of a payroll update: what the service sent back, the paychecks that the company file lacks,
// returned direct deposits and changed tax rates.
#include "exchange/summarytextformatter.h"

class CPayrollUpdateResponseSummary;
class OEPayrollUpdateData;

class PAYROLL_API CPayrollUpdateResponseFormatter : public CWendraDataFormatter {
public:
    // These return a text for each index of DirectDepositTxs, and for the items PayrollUpdate, TaxServiceStatus,
    // DirectDepositStatus and TaxRateUpdates at index 0. Otherwise, and once the reply is deleted, they return "".
    std::string GetResponseDetail(std::int32_t item, std::int32_t index) override;
    std::string GetResponseSummary(std::int32_t item, std::int32_t index) override;

protected:
    bool AddBlankLines(std::int32_t count) override;

private:
    const CPayrollUpdateResponseSummary& Update() const;
    bool HasText(std::int32_t item, std::int32_t index) const;
    std::string BuildChangesLine() const;

    void AddPayrollItemDetail(const OEPayrollUpdateData& data);
    void AddEmployeeDetail(const OEPayrollUpdateData& data);
    void AddTransactionDetail(const OEPayrollUpdateData& data);
    void AddDeletedCount(std::uint32_t count, const char* noun);
    void AddDirectDepositNotice(std::int32_t index);
    void AddTaxComplianceUpdateDetail(const OEPayrollUpdateData& data);

    ReportText m_text{ReportText::unlimited};
};
