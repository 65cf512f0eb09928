#include "efile/efpfilingresponse.h"

#include "efile/efppaymentresponse.h"
#include "efile/efptransaction.h"
#include "host/corekit/log.h"
#include "host/wagecalc/taxforms.h"

namespace EFP {

HRESULT EFPFilingResponse::UpdateTransaction(const IEFPTransactionResponseAdapter& response) {
    return FinishResponse({Apply(response)});
}

HRESULT EFPFilingResponse::Apply(const IEFPTransactionResponseAdapter& response) {
    BeginResponse(response);
    VXPayrollTaxForm form;
    const HRESULT found = FindMatchingTransaction(GetTransactionId(), form);
    if (found == TaxRecordNotFound) {
        Log::Detail("No matching filing found for VX filing id=%d (note: VX filing id == clientFilingId in EFE)",
                    GetTransactionId());
        return Unresolved;
    }
    if (FAILED(found)) return E_FAIL;
    Log::Detail("Found transaction for %s in VX", form.GetTaxFileName());
    const HRESULT result = UpdateTaxFormData(form);
    return FAILED(result) ? result : UpdateFilingHistory(form);
}

HRESULT EFPFilingResponse::FindMatchingTransaction(std::uint32_t filingId, VXPayrollTaxForm& form) {
    const auto forms = VXBusinessObjectFactory::GetVXPayrollTaxFormBusinessObject();
    const HRESULT found = forms.FindByEfpServerId(static_cast<std::int32_t>(filingId), form);
    if (found == TaxRecordNotFound) Log::Information("Form transaction %d not found in VX", filingId);
    return found;
}

HRESULT EFPFilingResponse::UpdateTaxFormData(VXPayrollTaxForm& form) const {
    Log::Detail("Updating tax form data from EFE response");
    form.SetEfpFilingStatus(Response().status);
    form.SetConfirmationCode(TrackingNumber());
    if (form.GetEfpFilingStatus() == EFPStatusText(LiabilityPayment::EFPAcknowledged))
        form.SetAgencyAckNum(GetAgencyAckNumber());
    SetConfirmationCode();
    return VXBusinessObjectFactory::GetVXPayrollTaxFormBusinessObject().Save(form);
}

HRESULT EFPFilingResponse::UpdateFilingHistory(const VXPayrollTaxForm& form) const {
    const auto templates = VXBusinessObjectFactory::GetVXPayrollTaxFormTemplateBusinessObject();
    VXPayrollTaxFormTemplate formTemplate;
    if (FAILED(templates.Load(form.GetFormTemplateId(), formTemplate)))
        Log::Information("Error getting tax form template for audit trail.");
    return WriteHistory(LiabilityPayment::EFPHistoryFiling, static_cast<std::uint32_t>(form.GetRecordId()),
                        form.GetSubmitMethod(), formTemplate.GetFormTemplateRulesId());
}

// The token rises only after both halves, because the process can end between them.
HRESULT EFPPaymentAndFilingResponse::UpdateTransaction(const IEFPTransactionResponseAdapter& response) {
    BeginResponse(response);
    const HRESULT payment = EFPPaymentResponse(GetEFPTransaction()).Apply(response);
    const HRESULT filing = EFPFilingResponse(GetEFPTransaction()).Apply(response);
    return FinishResponse({payment, filing});
}

} // namespace EFP
