#pragma once
// Applies the engine's response about a payment to the liability check and the audit trail.
#include "api.h"
#include "efile/efptransactionresponse.h"

#include <cstdint>
#include <optional>

class CLiabilityCheck;

namespace EFP {

class PAYROLL_API EFPPaymentResponse : public EFPTransactionResponse {
public:
    using EFPTransactionResponse::EFPTransactionResponse;

    HRESULT UpdateTransaction(const IEFPTransactionResponseAdapter& response) override;
    HRESULT Apply(const IEFPTransactionResponseAdapter& response); // leaves the token to the caller

private:
    // Returns the record number of the check with that ID, 0 if there is none, or nullopt if the search fails.
    static std::optional<std::uint32_t> FindMatchingTransaction(std::uint32_t filingId);
    HRESULT UpdateLiabilityData(CLiabilityCheck& check) const;
    HRESULT UpdatePaymentHistory(const CLiabilityCheck& check) const;
};

} // namespace EFP
