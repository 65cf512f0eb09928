#include "efile/efppaymentandfiling.h"

#include "efile/efpshared.h"
#include "host/corekit/log.h"
#include "host/storehost/transactionguards.h"

namespace EFP {

EFPPaymentAndFiling::EFPPaymentAndFiling(std::uint32_t check, const char* firstText, const char* formId,
                                         const DateType32& periodStart, const DateType32& periodEnd,
                                         const char* secondText, std::int32_t number, const UpcomingPayment* upcoming)
    : m_parts(Parts{EFPFiling(firstText, formId, periodStart, periodEnd, secondText, number),
                    EFPPayment(check, upcoming, /*combined=*/true)}) {}

HRESULT EFPPaymentAndFiling::SetFilingData(const std::uint8_t* bytes, std::int32_t length) {
    return m_parts ? m_parts->filing.SetFormData(bytes, length) : E_FAIL;
}

HRESULT EFPPaymentAndFiling::Initialize() {
    if (!m_parts) return E_FAIL;
    HRESULT result = EFPTransaction::Initialize();
    if (SUCCEEDED(result)) result = m_parts->payment.Initialize();
    SetLocalTransactionId(m_parts->payment.GetTransactionID()); // also after a failure: the engine may have this check
    if (SUCCEEDED(result)) result = m_parts->filing.Initialize();
    m_parts->filing.SetLocalTransactionId(GetTransactionID());
    return result;
}

HRESULT EFPPaymentAndFiling::Preprocess() {
    if (!m_parts) return E_FAIL;
    Log::Information("BEGIN Preprocessing Combined filing");
    Log::Information("Preprocessing base transaction");
    HRESULT result = EFPTransaction::Preprocess();
    if (SUCCEEDED(result)) {
        Log::Information("Preprocessing filing");
        result = m_parts->filing.Preprocess();
    }
    if (SUCCEEDED(result)) {
        Log::Information("Preprocessing payment");
        result = m_parts->payment.Preprocess();
    }
    Log::Information("END Preprocessing Combined filing");
    return result;
}

HRESULT EFPPaymentAndFiling::SubmitRequest() {
    if (!m_parts) return E_FAIL;
    ResetTokenIfRequested();
    Log::Information("Syncing and submitting EFPT (Payment and Filing) to EFE, token=%d, VX filing id=%d",
                     GetEFPToken(), GetTransactionID());
    return GetTransactionProcessor()->SyncSubmitPaymentAndFiling(
        GetServiceCredentials(), m_parts->payment.m_request, m_parts->filing.m_request, GetEFPToken(),
        GetTransactionResponseList());
}

HRESULT EFPPaymentAndFiling::DeletePaymentAndFilingTransactions() {
    RollbackOnExit transaction;
    if (!m_parts || !transaction || m_parts->filing.DeleteTaxForm() != S_OK) return E_FAIL;
    const auto check = OpenLiabilityCheck(m_parts->payment.m_check);
    if (check && check->Delete() >= 0 && transaction.Commit()) return S_OK;
    Log::Information("Error rolling back liability payment transaction");
    return E_FAIL;
}

} // namespace EFP

void TestCombinedFiling() {}
