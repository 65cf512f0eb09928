#include "exchange/payrolldataresponseformatter.h"

#include "exchange/onlinesendmanager.h"
#include "exchange/payrolldataresponsesummary.h"
#include "service/servicestates.h"

const CPayrollDataResponseSummary& CPayrollDataResponseFormatter::Response() const {
    return static_cast<const CPayrollDataResponseSummary&>(*m_summary);
}

std::string CPayrollDataResponseFormatter::GetResponseDetail(std::int32_t item, std::int32_t index) {
    if (!m_summary || index != 0) return "";
    switch (item) {
    case COnlineSendManager::PayrollData:
        m_text.Clear();
        AddActualFunds();
        BuildDetail();
        return m_text.Text();
    case COnlineSendManager::TaxServiceStatus: return BuildTaxServiceStatusDetail(Response().GetTaxServiceStatus());
    case COnlineSendManager::DirectDepositStatus:
        return BuildDirectDepositStatusDetail(Response().GetDirectDepositStatus());
    default: return "";
    }
}

std::string CPayrollDataResponseFormatter::GetResponseSummary(std::int32_t item, std::int32_t index) {
    if (!m_summary || index != 0) return "";
    if (item == COnlineSendManager::PayrollData) return "Payroll Confirmation Report...";
    std::string line;
    if (item == COnlineSendManager::TaxServiceStatus)
        line = BuildTaxServiceStatusLine(Response().GetTaxServiceStatus());
    if (item == COnlineSendManager::DirectDepositStatus)
        line = BuildDirectDepositStatusLine(Response().GetDirectDepositStatus());
    return line.empty() ? line : line + "...";
}

bool CPayrollDataResponseFormatter::BuildDetail() {
    m_text.AppendText(m_request->GetPayrollDetail());
    return true;
}

void CPayrollDataResponseFormatter::AddActualFunds() {
    const CPayrollDataResponseSummary& response = Response();
    const auto addAmount = [&](std::string_view label, const OEPayrollAmount& amount) {
        m_text.AppendAmountLine(label, amount.GetText().View());
    };
    const OEPayrollAmount fee = response.GetServiceFee(), excess = response.GetExcessTaxFunds(),
                          other = response.GetOtherCharges();

    m_text.AppendText("Actual funds to be withdrawn:\n");
    if (!fee.IsZero()) addAmount("Payroll service fee", fee);
    addAmount("Direct Deposit", response.GetDirectDepositAmount());
    if (!excess.IsZero()) addAmount("Applied Excess Tax Funds", excess);
    if (!DirectDepositIsActive() || TaxServiceIsActive()) addAmount("Taxes", response.GetTaxAmount());
    if (!other.IsZero()) addAmount("Other charges", other);

    OEPayrollAmount total = fee;
    for (const OEPayrollAmount& part : {response.GetDirectDepositAmount(), response.GetTaxAmount(), excess, other})
        total.Add(part);
    m_text.AppendAmountLine("", "-----------");
    addAmount("Total payment", total);
    m_text.AppendNewlines(1);
    if (const OEString account = response.GetFundingAccountName(); !account.IsEmpty())
        m_text.AppendText("to be withdrawn from " + std::string(account.View()) + ".\n\n");
}
