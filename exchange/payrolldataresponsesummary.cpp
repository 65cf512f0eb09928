#include "exchange/payrolldataresponsesummary.h"

#include "foundation/ofxtext.h"
#include "host/ledgerentries/account.h"
#include "host/ledgerentries/payitem.h"
#include "host/ofxmodel/objects.h"
#include "mapping/payitemofline.h"
#include "mapping/pscptxdownload.h"

#include <string>

namespace {
std::string SpecialAccountName(std::int16_t kind) {
    const CAccnt account = CAccnt::FindSpecial(kind);
    return account.IsValid() ? account.GetQualifiedNameNoANum().str() : std::string();
}

// Only the last copy of a repeated transaction stays in the company file.
bool IsRepeatedLater(const OEPayrollRs& payroll, std::uint32_t index) {
    for (std::uint32_t later = index + 1; later < payroll.GetNumPayrollTx(); ++later)
        if (OfxPayrollTxRepeats(*payroll.GetPayrollTx(later), *payroll.GetPayrollTx(index))) return true;
    return false;
}
} // namespace

void CPayrollDataResponseSummary::SetResponse(OEPayrollRs* payroll, OETaxServiceStatus* tax,
                                              OEDirectDepositStatus* directDeposit) {
    m_taxStatus = tax;
    m_directDepositStatus = directDeposit;
    if (!payroll || payroll->GetNumPayrollTx() == 0) return;
    const std::string feeAccount = SpecialAccountName(PayrollExpenses);
    const std::string excessAccount = SpecialAccountName(ServiceCustomerAsset);
    for (std::uint32_t i = 0; i < payroll->GetNumPayrollTx(); ++i) {
        if (IsRepeatedLater(*payroll, i)) continue;
        const OEPayrollTx& transaction = *payroll->GetPayrollTx(i);
        for (std::uint32_t number = 0; number < transaction.GetNumTxLine(); ++number) {
            const OETxLine& line = *transaction.GetTxLine(number);
            const OEString account = line.GetAccountName();
            CCPayItem item;
            if (GetPayItemFromOfxTxLine(transaction, &line, item))
                (item.IsDirDep() ? m_directDeposit : m_taxes).Add(line.GetAmount());
            else if (!account.IsEmpty() && account.View() == feeAccount) m_serviceFee.Add(line.GetAmount());
            else if (!account.IsEmpty() && account.View() == excessAccount) m_excessTaxFunds.Add(line.GetAmount());
            else m_otherCharges.Add(line.GetAmount());
        }
        m_fundingAccount = ReadOfxText(transaction.GetAccountName());
    }
}

bool CPayrollDataResponseSummary::Calculate() {
    m_taxStatus = nullptr;
    m_directDepositStatus = nullptr;
    return true;
}
