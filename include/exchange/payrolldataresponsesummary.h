#pragma once
// What the payroll service answered to a payroll data request: the money that it will withdraw, and where from.
#include "exchange/summarydata.h"
#include "host/ofxmodel/amount.h"
#include "host/ofxmodel/string.h"

class OEDirectDepositStatus;
class OEPayrollRs;
class OETaxServiceStatus;

class PAYROLL_API CPayrollDataResponseSummary : public CWendraSummaryData {
public:
    CPayrollDataResponseSummary() : CWendraSummaryData(DataResponseSummary) {}

    // The objects belong to the reply, which must live as long as they are read here. Any of them may be missing.
    void SetResponse(OEPayrollRs* payroll, OETaxServiceStatus* tax, OEDirectDepositStatus* directDeposit);
    bool Calculate() override; // forgets them; the amounts stay

    OEPayrollAmount GetServiceFee() const { return m_serviceFee; }
    OEPayrollAmount GetDirectDepositAmount() const { return m_directDeposit; }
    OEPayrollAmount GetTaxAmount() const { return m_taxes; }
    OEPayrollAmount GetExcessTaxFunds() const { return m_excessTaxFunds; }
    OEString GetFundingAccountName() const { return m_fundingAccount; }
    OETaxServiceStatus* GetTaxServiceStatus() const { return m_taxStatus; }
    OEDirectDepositStatus* GetDirectDepositStatus() const { return m_directDepositStatus; }

private:
    OEPayrollAmount m_serviceFee;
    OEPayrollAmount m_directDeposit;
    OEPayrollAmount m_taxes;
    OEPayrollAmount m_excessTaxFunds;
    OEString m_fundingAccount;
    OETaxServiceStatus* m_taxStatus = nullptr;
    OEDirectDepositStatus* m_directDepositStatus = nullptr;
};
