#pragma once
// Applies the engine's response about a filing to the tax form and the audit trail, and a combined response to both the
// check and the form.
#include "api.h"
#include "efile/efptransactionresponse.h"

#include <cstdint>

class VXPayrollTaxForm;

namespace EFP {

class PAYROLL_API EFPFilingResponse : public EFPTransactionResponse {
public:
    using EFPTransactionResponse::EFPTransactionResponse;

    HRESULT UpdateTransaction(const IEFPTransactionResponseAdapter& response) override;
    HRESULT Apply(const IEFPTransactionResponseAdapter& response); // leaves the token to the caller

private:
    // Returns TaxRecordNotFound if no form has that ID.
    static HRESULT FindMatchingTransaction(std::uint32_t filingId, VXPayrollTaxForm& form);
    HRESULT UpdateTaxFormData(VXPayrollTaxForm& form) const;
    HRESULT UpdateFilingHistory(const VXPayrollTaxForm& form) const;
};

class PAYROLL_API EFPPaymentAndFilingResponse : public EFPTransactionResponse {
public:
    using EFPTransactionResponse::EFPTransactionResponse;

    HRESULT UpdateTransaction(const IEFPTransactionResponseAdapter& response) override;
};

} // namespace EFP
