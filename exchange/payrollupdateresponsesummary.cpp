#include "exchange/payrollupdateresponsesummary.h"

#include "exchange/psqueue.h"
#include "foundation/checkedreads.h"
#include "foundation/deletedlogs.h"
#include "foundation/ofxtext.h"
#include "host/journalengine/targtype.h"
#include "host/ofxmodel/objects.h"
#include "service/psidqueries.h"
#include "service/servicestates.h"

namespace {

// Reads the paycheck's main line. Another copy of the company file may have uploaded what this one has never sent. If
// it waits here, it would be paid again, so it counts as missing.
bool ReadOwn(const OEPayCheck& paycheck, TargType& own) {
    const std::uint32_t line = PayCheckTargFromID(OfxTransactionID(paycheck.GetPayCheckID()));
    if (line != 0) return own.Read(line);
    return ReadTransWithListID(ReadOfxText(paycheck.GetVXUniqueID()), own) &&
           (own.GetPayrollEverSent() != NeverSent || own.GetOnlineState() != ONLINE_TO_SEND);
}

} // namespace

void CPayrollUpdateResponseSummary::SetResponse(OEPayrollUpdateData* data, OEPayrollUpdateRs* response,
                                                Skipped skipped) {
    m_skipped = skipped;
    m_data = data;
    m_response = response;
    m_deletedPaychecks.clear();
    const ReadWatch reads;
    CWendraDeletedItemsLog deleted;
    for (auto id = deleted.FirstPaycheck(); id != 0; id = deleted.NextPaycheck()) m_deletedPaychecks.insert(id);
    m_knowsDeletions = !reads.Failed();
    Calculate();
}

bool CPayrollUpdateResponseSummary::Calculate() {
    Reset();
    m_directDepositTxs = m_unrecordedPaychecks = m_unrecordedVoids = 0;
    if (!m_data) return true;
    const ReadWatch reads;
    const bool reportsMissing = m_skipped.records || COfxPayrollQueue::GetTransferType() == DirectDepositTransfer;
    std::uint32_t paychecks = 0;
    for (std::uint32_t i = 0; i < m_data->GetNumPayCheckMod(); ++i) {
        const OEPayCheck& paycheck = *m_data->GetPayCheckMod(i);
        if (NeedsNoRecord(paycheck)) continue;
        ++paychecks;
        const bool isSkipped = m_skipped.depositsOnly && HasDepositsOnly(paycheck);
        m_unrecordedPaychecks += (reportsMissing || isSkipped) && IsUnrecordedPaycheck(paycheck);
        m_unrecordedVoids += IsUnrecordedVoid(paycheck);
    }
    for (std::uint32_t i = 0; i < m_data->GetNumPayrollTxMod(); ++i)
        m_directDepositTxs += m_data->GetPayrollTxMod(i)->IsDirectDepositTx();

    const auto count = [](std::uint32_t number) { return static_cast<std::uint16_t>(number); };
    if (!m_skipped.records) {
        m_counts.modifiedPayrollItems = count(m_data->GetNumPayrollItemMod());
        m_counts.deletedPayrollItems = count(m_data->GetNumPayrollItemDelID());
        m_counts.modifiedEmployees = count(m_data->GetNumEmployeeMod());
        m_counts.deletedEmployees = count(m_data->GetNumEmployeeDelID());
        m_counts.modifiedPaychecks = count(paychecks - m_unrecordedPaychecks - m_unrecordedVoids);
        m_companyInfoModified = m_data->GetCompanyInfoMod() != nullptr;
    }
    if (!m_skipped.payrollTxs) {
        m_counts.modifiedLiabilityTxs = count(m_data->GetNumPayrollTxMod() - m_directDepositTxs);
        m_counts.deletedLiabilityTxs = count(m_data->GetNumPayrollTxDelID());
    }
    return !reads.Failed();
}

OEPayrollTxMod* CPayrollUpdateResponseSummary::GetDirectDepositTx(std::uint32_t index) const {
    if (!m_data || index >= m_directDepositTxs) return nullptr;
    for (std::uint32_t i = 0; i < m_data->GetNumPayrollTxMod(); ++i) {
        OEPayrollTxMod* const transaction = m_data->GetPayrollTxMod(i);
        if (transaction->IsDirectDepositTx() && index-- == 0) return transaction;
    }
    return nullptr;
}

OEPayrollAmount CPayrollUpdateResponseSummary::GetPaycheckAmount(const OEPayCheck& paycheck) {
    OEPayrollAmount amount = paycheck.GetAmount();
    for (std::uint32_t i = 0; i < paycheck.GetNumDirectDepositLine(); ++i) {
        OEPayrollAmount deposit = paycheck.GetDirectDepositLine(i)->GetAmount();
        if (deposit.GetSign() < 0) deposit.Negate(); // its line reduces the check, but the employee gets both
        amount.Add(deposit);
    }
    return amount;
}

bool CPayrollUpdateResponseSummary::IsUnrecordedPaycheck(const OEPayCheck& paycheck) {
    TargType own;
    return UnlessReadFails([&] { return !ReadOwn(paycheck, own); });
}

bool CPayrollUpdateResponseSummary::NeedsNoRecord(const OEPayCheck& paycheck) const {
    const bool isDeleted = m_deletedPaychecks.contains(OfxTransactionID(paycheck.GetPayCheckID())) || !m_knowsDeletions;
    return (isDeleted || paycheck.GetVoid()) && IsUnrecordedPaycheck(paycheck);
}

// A company without the tax service applies no paycheck changes, so a restored backup can lack a void.
bool CPayrollUpdateResponseSummary::IsUnrecordedVoid(const OEPayCheck& paycheck) {
    return paycheck.GetVoid() && UnlessReadFails([&] {
               TargType own;
               return ReadOwn(paycheck, own) && !SourceTargIsVoid(own);
           });
}

bool CPayrollUpdateResponseSummary::HasDepositsOnly(const OEPayCheck& paycheck) {
    const std::uint32_t payLines =
        paycheck.GetNumSalaryLine() + paycheck.GetNumHourlyWageLine() + paycheck.GetNumAdjustmentLine();
    const OEPayrollAmount amount = paycheck.GetAmount();
    const bool hasNoLineForItsAmount =
        paycheck.GetNumTaxLine() == 0 && !paycheck.GetVoid() && !amount.IsEmpty() && !amount.IsZero();
    return payLines == 0 && (paycheck.GetNumDirectDepositLine() != 0 || hasNoLineForItsAmount || !TaxServiceIsActive());
}
