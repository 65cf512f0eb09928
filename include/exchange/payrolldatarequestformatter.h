#pragma once
// The Send Center's texts about what a payroll data request sends.
#include "exchange/summarytextformatter.h"
#include "host/corekit/baltype.h"

class CPayrollDataRequestSummary;
class VendorDataRequestSummary;

class PAYROLL_API CPayrollDataRequestFormatter : public CWendraDataFormatter { // for a CPayrollDataRequestSummary
protected:
    bool BuildSummaryLine(SummaryLineType line) override;
    bool AddTaxAdjustmentDetail() override;
    bool BuildPaycheckLine() override;
    bool AddFundsToWithdraw() override;
    bool IsRequestFormatter() const override { return true; }
    bool AddEmployeeAddAndModLines() override;
    bool AddPayrollItemAddAndModLines() override;
    bool AddVendorPaymentRunSummary(ReportText& text) override;
    bool AddVoidedVendorPaymentLines(ReportText& text) override;
    bool AddPaycheckDetail() override;
    bool MayShowEmployee(std::uint32_t record) override;

private:
    const CPayrollDataRequestSummary& Request() const;
    const VendorDataRequestSummary& Vendors() const;
    std::string SummaryText(SummaryLineType line);
    std::string PaychecksText() const;
    std::string VendorPaymentsText() const;
    bool ShowsFunds() const;
    bool PaysVendors() const;     // false if vendor payments are held back, though their voids are sent
    BalType PayrollFunds() const; // the amount that the service will withdraw
    BalType VendorFunds() const;

    bool m_refusalLogged = false;
};
