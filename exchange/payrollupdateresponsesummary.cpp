#include "exchange/payrollupdateresponsesummary.h"

#include "host/ofxmodel/objects.h"
#include "exchange/psqueue.h"
#include "foundation/psids.h"
#include "foundation/checkedreads.h"
#include "mapping/pscutil.h"

void CPayrollUpdateResponseSummary::SetResponse(OEPayrollUpdateData* data, OEPayrollUpdateRs* response) {
    data_ = data;
    response_ = response;
    Calculate();
}

bool CPayrollUpdateResponseSummary::Calculate() {
    Reset();
    directDepositTxs_ = unrecordedPaychecks_ = 0;
    if (!data_) return true;
    const ReadWatch reads;
    const bool directDepositTransfer = COfxPayrollQueue::GetTransferType() == DirectDepositTransfer;
    for (std::uint32_t i = 0; directDepositTransfer && i < data_->GetNumPayCheckMod(); ++i)
        unrecordedPaychecks_ += IsUnrecordedPaycheck(*data_->GetPayCheckMod(i));
    for (std::uint32_t i = 0; i < data_->GetNumPayrollTxMod(); ++i)
        directDepositTxs_ += data_->GetPayrollTxMod(i)->IsDirectDepositTx();

    const auto count = [](std::uint32_t number) { return static_cast<std::uint16_t>(number); };
    counts_.modifiedPayrollItems = count(data_->GetNumPayrollItemMod());
    counts_.deletedPayrollItems = count(data_->GetNumPayrollItemDelID());
    counts_.modifiedEmployees = count(data_->GetNumEmployeeMod());
    counts_.deletedEmployees = count(data_->GetNumEmployeeDelID());
    counts_.modifiedPaychecks = count(data_->GetNumPayCheckMod() - unrecordedPaychecks_);
    counts_.modifiedLiabilityTxs = count(data_->GetNumPayrollTxMod() - directDepositTxs_);
    counts_.deletedLiabilityTxs = count(data_->GetNumPayrollTxDelID());
    companyInfoModified_ = data_->GetCompanyInfoMod() != nullptr;
    return !reads.Failed();
}

OEPayrollTxMod* CPayrollUpdateResponseSummary::GetDirectDepositTx(std::uint32_t index) const {
    if (!data_ || index >= directDepositTxs_) return nullptr;
    for (std::uint32_t i = 0; i < data_->GetNumPayrollTxMod(); ++i) {
        OEPayrollTxMod* const transaction = data_->GetPayrollTxMod(i);
        if (transaction->IsDirectDepositTx() && index-- == 0) return transaction;
    }
    return nullptr;
}

OEPayrollAmount CPayrollUpdateResponseSummary::GetPaycheckAmount(const OEPayCheck& paycheck) {
    OEPayrollAmount amount = paycheck.GetAmount();
    for (std::uint32_t i = 0; i < paycheck.GetNumDirectDepositLine(); ++i)
        amount.Add(paycheck.GetDirectDepositLine(i)->GetAmount());
    return amount;
}

bool CPayrollUpdateResponseSummary::IsUnrecordedPaycheck(const OEPayCheck& paycheck) {
    const auto id = static_cast<std::uint32_t>(OfxStringToLong(paycheck.GetPayCheckID()));
    return UnlessReadFails([&] { return PayCheckTargFromID(id) == 0; });
}
