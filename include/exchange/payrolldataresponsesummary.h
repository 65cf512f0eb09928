#pragma once
// What the payroll service answered to a payroll data request: the money that it will withdraw, and where from.
#include "host/ofxmodel/amount.h"
#include "host/ofxmodel/string.h"
#include "exchange/summarydata.h"

class OEDirectDepositStatus;
class OEPayrollRs;
class OETaxServiceStatus;

class PAYROLL_API CPayrollDataResponseSummary : public CWendraSummaryData {
public:
    CPayrollDataResponseSummary() : CWendraSummaryData(DataResponseSummary) {}

    // The objects belong to the reply, which must live as long as they are read here. Any of them may be missing.
    void SetResponse(OEPayrollRs* payroll, OETaxServiceStatus* tax, OEDirectDepositStatus* directDeposit);
    bool Calculate() override; // forgets them; the amounts stay

    OEPayrollAmount GetServiceFee() const { return serviceFee_; }
    OEPayrollAmount GetDirectDepositAmount() const { return directDeposit_; }
    OEPayrollAmount GetTaxAmount() const { return taxes_; }
    OEPayrollAmount GetExcessTaxFunds() const { return excessTaxFunds_; }
    OEString GetFundingAccountName() const { return fundingAccount_; }
    OETaxServiceStatus* GetTaxServiceStatus() const { return taxStatus_; }
    OEDirectDepositStatus* GetDirectDepositStatus() const { return directDepositStatus_; }

private:
    OEPayrollAmount serviceFee_;
    OEPayrollAmount directDeposit_;
    OEPayrollAmount taxes_;
    OEPayrollAmount excessTaxFunds_;
    OEString fundingAccount_;
    OETaxServiceStatus* taxStatus_ = nullptr;
    OEDirectDepositStatus* directDepositStatus_ = nullptr;
};
