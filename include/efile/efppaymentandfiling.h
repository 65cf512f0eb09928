#pragma once
// Files a tax form together with its payment, in one request. Check and form share the check's filing ID. Stored agency
// sign-ins are not used. After a rejection both are submitted again with a new check and a new object.
#include "efile/efpfiling.h"
#include "efile/efppayment.h"

#include <cstdint>
#include <optional>

namespace EFP {

class PAYROLL_API EFPPaymentAndFiling : public EFPTransaction {
public:
    EFPPaymentAndFiling() = default; // has no parts, so every operation fails
    EFPPaymentAndFiling(std::uint32_t check, const char* firstText, const char* formId, const DateType32& periodStart,
                        const DateType32& periodEnd, const char* secondText, std::int32_t number,
                        const UpcomingPayment* upcoming);

    HRESULT SetFilingData(const std::uint8_t* bytes, std::int32_t length);
    // Rolls back a submission that the engine has not taken: deletes both records or none.
    HRESULT DeletePaymentAndFilingTransactions();

private:
    HRESULT Initialize() override;
    HRESULT Preprocess() override;
    HRESULT SubmitRequest() override;

    struct Parts {
        EFPFiling filing;
        EFPPayment payment;
    };
    std::optional<Parts> m_parts;
};

} // namespace EFP

// An entry point for developers that hosts may call. It does nothing.
PAYROLL_API void TestCombinedFiling();
