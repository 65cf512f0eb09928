#pragma once
// Summarizes the response to a payroll data request: the money that the service will withdraw, and from which account.
#include "exchange/summarydata.h"
#include "host/ofxmodel/amount.h"
#include "host/ofxmodel/string.h"

class OEDirectDepositStatus;
class OEPayrollRs;
class OETaxServiceStatus;

class PAYROLL_API CPayrollDataResponseSummary : public CWendraSummaryData {
public:
    CPayrollDataResponseSummary() : CWendraSummaryData(DataResponseSummary) {}

    // The reply owns the objects and must stay alive while they are used here. Any of them may be null.
    void SetResponse(OEPayrollRs* payroll, OETaxServiceStatus* tax, OEDirectDepositStatus* directDeposit);
    bool Calculate() override; // drops the pointers into the reply and keeps the amounts

    OEPayrollAmount GetServiceFee() const { return m_serviceFee; }
    OEPayrollAmount GetDirectDepositAmount() const { return m_directDeposit; }
    OEPayrollAmount GetTaxAmount() const { return m_taxes; }
    OEPayrollAmount GetExcessTaxFunds() const { return m_excessTaxFunds; }
    OEPayrollAmount GetOtherCharges() const { return m_otherCharges; }
    OEString GetFundingAccountName() const { return m_fundingAccount; }
    OETaxServiceStatus* GetTaxServiceStatus() const { return m_taxStatus; }
    OEDirectDepositStatus* GetDirectDepositStatus() const { return m_directDepositStatus; }

private:
    OEPayrollAmount m_serviceFee;
    OEPayrollAmount m_directDeposit;
    OEPayrollAmount m_taxes;
    OEPayrollAmount m_excessTaxFunds;
    OEPayrollAmount m_otherCharges; // on accounts of any other kind
    OEString m_fundingAccount;
    OETaxServiceStatus* m_taxStatus = nullptr;
    OEDirectDepositStatus* m_directDepositStatus = nullptr;
};
