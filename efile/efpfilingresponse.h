#pragma once
// Applies the engine's response about a filing to the tax form and the audit trail, and a combined response to both the
// check and the form.
#include "efile/efptransactionresponse.h"

class VXPayrollTaxForm;

namespace EFP {

class EFPFilingResponse : public EFPTransactionResponse {
public:
    using EFPTransactionResponse::EFPTransactionResponse;

    HRESULT UpdateTransaction(const IEFPTransactionResponseAdapter& response) override;
    HRESULT Apply(const IEFPTransactionResponseAdapter& response); // leaves the token to the caller

private:
    HRESULT UpdateTaxFormData(VXPayrollTaxForm& form) const;
    HRESULT UpdateFilingHistory(const VXPayrollTaxForm& form) const;
};

class EFPPaymentAndFilingResponse : public EFPTransactionResponse {
public:
    using EFPTransactionResponse::EFPTransactionResponse;

    HRESULT UpdateTransaction(const IEFPTransactionResponseAdapter& response) override;
};

} // namespace EFP
