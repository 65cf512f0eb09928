#pragma once
// Hands the company's W-2 forms to the engine for keeping. It stores no record and applies no response: Submit succeeds
// if any response came, and the host reads the errors from the response list.
#include "efile/efpfiling.h"

#include <cstdint>

namespace EFP {

class PAYROLL_API W2Warehousing : public EFPTransaction {
public:
    W2Warehousing() = default;
    W2Warehousing(const char* firstText, const char* formId, const DateType32& periodStart, const DateType32& periodEnd,
                  const char* secondText, std::int32_t number);

    HRESULT SetFormData(const std::uint8_t* bytes, std::int32_t length);
    HRESULT SetFilingData(IEFPFilingAdapter& request) const;
    void SetIsSilentMode(bool silent) { m_silent = silent; }
    bool GetIsSilentMode() const { return m_silent; }
    IEFPTransactionProcessor2Adapter* GetTransactionProcessor2() const { return m_processor2; }
    Util::TString GetFormID() const { return m_content.formId; }

protected:
    HRESULT Initialize() override;
    HRESULT Preprocess() override;
    HRESULT SubmitRequest() override;
    HRESULT ProcessResults() override;

private:
    FilingContent m_content;
    bool m_silent = false;
    IEFPFilingAdapter m_request;
    IEFPTransactionProcessor2Adapter* m_processor2 = nullptr;
};

} // namespace EFP
