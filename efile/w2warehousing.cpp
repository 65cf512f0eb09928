#include "efile/w2warehousing.h"

#include "efile/efpcommunicationmanager.h"
#include "host/corekit/log.h"

namespace EFP {

W2Warehousing::W2Warehousing(const char* firstText, const char* formId, const DateType32& periodStart,
                             const DateType32& periodEnd, const char* secondText, std::int32_t number)
    : m_content{firstText, formId, periodStart, periodEnd, secondText, number} {}

HRESULT W2Warehousing::SetFormData(const std::uint8_t* bytes, std::int32_t length) {
    return m_content.SetFormData(bytes, length);
}

HRESULT W2Warehousing::SetFilingData(IEFPFilingAdapter& request) const {
    m_content.Fill(request, GetTransactionID());
    return S_OK;
}

HRESULT W2Warehousing::Initialize() {
    const HRESULT result = EFPTransaction::Initialize();
    if (FAILED(result)) return result;
    m_processor2 = GetCommunicationManager()->GetTransactionProcessor2();
    const std::optional<std::uint32_t> id = NewFilingId();
    if (!id) return E_FAIL;
    SetLocalTransactionId(*id);
    return result;
}

HRESULT W2Warehousing::Preprocess() {
    Log::Information("Preprocessing W2Warehousing");
    HRESULT result = m_processor2->CreateEFPFiling(m_request);
    if (SUCCEEDED(result)) result = SetFilingData(m_request);
    return FAILED(result) ? result : EFPTransaction::Preprocess();
}

HRESULT W2Warehousing::SubmitRequest() {
    ResetTokenIfRequested();
    Log::Information(
        "Syncing and submitting W2Warehousing to EFE, token=%d, VX filing id=%d", GetEFPToken(), GetTransactionID());
    return m_processor2->SyncSubmitW2ForWarehousing(
        GetServiceCredentials(), m_request, GetEFPToken(), m_silent, GetTransactionResponseList());
}

HRESULT W2Warehousing::ProcessResults() { return GetTransactionResponseList().GetCount() > 0 ? S_OK : NotTaken; }

} // namespace EFP
