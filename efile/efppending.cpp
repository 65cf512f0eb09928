#include "efile/efppending.h"

#include "efile/efpshared.h"
#include "host/corekit/log.h"
#include "host/hostbase/writelockguard.h"
#include "host/postings/epayrules.h"
#include "host/storehost/transactionguards.h"
#include "service/psidqueries.h"
#include "sync/payrollservicehelper.h"

namespace EFP {

bool EFPPendingPayment::CreateLiabilityCheck() {
    m_check = OpenLiabilityCheck(m_record);
    if (!m_check) Log::Detail("Failed limbo payment creation for transaction %d.", m_record);
    return m_check != nullptr;
}

HRESULT EFPPendingPayment::DeleteTransaction() {
    if (!m_check) return S_OK;
    const WriteLockGuard lock(*m_check); // reads the check again
    if (!lock) return E_FAIL;
    if (m_check->GetEPayStatus() != EFPStatusText(LiabilityPayment::EFPSent)) return S_OK;
    TargType& own = m_check->GetAccountLine();
    // If the payroll service may have the payment, the deletion must wait until it can be logged under its ID.
    if (m_check->GetOnlineState() == ONLINE_TO_SEND && WendraTargEverSent(&own) && !WendraTargEverAcked(&own))
        return E_FAIL;
    RollbackOnExit transaction;
    if (!transaction || m_check->Delete() < 0) return E_FAIL;
    const bool logged = CLiabilityCheckPayrollServiceHelper(m_check.get()).FinishDeleteTransData() >= 0;
    return logged && transaction.Commit() ? S_OK : E_FAIL;
}

Util::TString EFPPendingPayment::GetName() const {
    return m_check ? m_check->GetEPayRules().GetName() : Util::TString();
}

BalType EFPPendingPayment::GetAmount() const { return m_check ? m_check->GetAmount() : BalType(); }

HRESULT EFPPendingFiling::DeleteTransaction() {
    const auto forms = VXBusinessObjectFactory::GetVXPayrollTaxFormBusinessObject();
    RollbackOnExit transaction; // forms have no lock; this keeps other writers out between the read and the deletion
    if (!transaction) return E_FAIL;
    VXPayrollTaxForm current;
    const HRESULT found = forms.FindByEfpServerId(m_form.GetEfpServerId(), current);
    if (FAILED(found)) return found == TaxRecordNotFound ? S_OK : found;
    if (current.GetEfpFilingStatus() != EFPStatusText(LiabilityPayment::EFPSent)) return S_OK;
    return SUCCEEDED(forms.Delete(current.GetRecordId())) && transaction.Commit() ? S_OK : E_FAIL;
}

Util::TString EFPPendingFiling::GetPeriodText() const {
    return DateToString(m_form.GetPeriodStart(), FourDigitYear) + " - " +
           DateToString(m_form.GetPeriodEnd(), FourDigitYear);
}

} // namespace EFP
