#pragma once
// Files a tax form electronically. Submit stores a tax form record with the status "VXSent" before it sends anything.
// If the form was rejected ("EFEReject"), the next Submit files it anew, with a record of its own.
//
// Submit fails unless the company file has a template with the form's rules ID. The host stores it first:
// VXPayrollTaxFormTemplate::SetFormTemplateRulesId, then VXPayrollTaxFormTemplateBusinessObject::Save.
#include "efile/efptransaction.h"
#include "host/filingbridge/filingrules.h"
#include "host/wagecalc/taxforms.h"

#include <cstdint>

namespace EFP {

// What the host supplies for a form. The texts and the number are sent unchanged.
struct FilingContent {
    HRESULT SetFormData(const std::uint8_t* bytes, std::int32_t length);
    void Fill(IEFPFilingAdapter& request, std::uint32_t filingId) const;

    Util::TString firstText, formId;
    DateType32 periodStart, periodEnd;
    Util::TString secondText;
    std::int32_t number = 0;
    ByteArray formData = {};
};

class PAYROLL_API EFPFiling : public EFPTransaction {
public:
    EFPFiling() = default;
    EFPFiling(const char* firstText, const char* formId, const DateType32& periodStart, const DateType32& periodEnd,
              const char* secondText, std::int32_t number);
    EFPFiling(const char* firstText, const char* formId, const DateType32& periodStart, const DateType32& periodEnd,
              const char* secondText, std::int32_t number, const std::uint8_t* bytes, std::int32_t length);

    HRESULT SetFormData(const std::uint8_t* bytes, std::int32_t length); // copies the bytes
    HRESULT SetTaxFormData();
    bool GetTaxFormTemplate(VXPayrollTaxFormTemplate& formTemplate) const;
    HRESULT SetFilingData(IEFPFilingAdapter& request) const;
    // Rolls back a filing that the engine has not taken. Succeeds if no record was stored.
    HRESULT DeleteTaxForm();

    const IAgencyAdapter& GetAgency() const { return m_agency; }
    Util::TString GetFormID() const { return m_content.formId; }
    IRulesFormTemplateAdapter& GetRulesFormTemplate() { return m_rules; }

private:
    friend class EFPPaymentAndFiling;

    HRESULT Initialize() override;
    HRESULT Preprocess() override;
    HRESULT SubmitRequest() override;
    bool TakeNewId();
    HRESULT ReadTaxForm();

    FilingContent m_content;
    IRulesFormTemplateAdapter m_rules;
    IAgencyAdapter m_agency;
    VXPayrollTaxForm m_taxForm;
    IEFPFilingAdapter m_request;
};

} // namespace EFP

// For developers: files the form that the debug settings TestFilingAgency, TestFilingForm, TestFilingText and
// TestFilingData (a file) describe. Does nothing without a form.
PAYROLL_API void TestFiling();
