#include "efile/efpfiling.h"

#include "efile/efpshared.h"
#include "host/corekit/log.h"
#include "host/wageassets/resources.h"
#include "host/windows/paths.h"
#include "resources/texts/submitmethods.h"

#include <algorithm>
#include <cctype>
#include <string>

namespace EFP {
namespace {

std::string FrequencyOf(const IRulesFormTemplateAdapter& rules) {
    std::string name = rules.frequencyName;
    for (char& letter : name) letter = static_cast<char>(std::toupper(static_cast<unsigned char>(letter)));
    return name;
}

} // namespace

HRESULT FilingContent::SetFormData(const std::uint8_t* bytes, std::int32_t length) {
    const IFormRulesInfoAdapter* forms = FileAndPayComFacade::GetInstance().FormRulesInfoAdapterInstance();
    return forms ? forms->CreateSafeArrayFromCharArray(bytes, length, formData) : E_POINTER;
}

void FilingContent::Fill(IEFPFilingAdapter& request, std::uint32_t filingId) const {
    request.clientFilingId = Util::FormatText("%ld", filingId);
    request.firstText = firstText;
    request.filingNumber = std::to_string(number);
    request.secondText = secondText;
    request.periodStart = periodStart;
    request.periodEnd = periodEnd;
    request.formData = formData;
}

EFPFiling::EFPFiling(const char* firstText, const char* formId, const DateType32& periodStart,
                     const DateType32& periodEnd, const char* secondText, std::int32_t number)
    : m_content{firstText, formId, periodStart, periodEnd, secondText, number} {}

EFPFiling::EFPFiling(const char* firstText, const char* formId, const DateType32& periodStart,
                     const DateType32& periodEnd, const char* secondText, std::int32_t number,
                     const std::uint8_t* bytes, std::int32_t length)
    : EFPFiling(firstText, formId, periodStart, periodEnd, secondText, number) {
    SetFormData(bytes, length); // without the form rules, Submit fails too
}

HRESULT EFPFiling::SetFormData(const std::uint8_t* bytes, std::int32_t length) {
    return m_content.SetFormData(bytes, length);
}

HRESULT EFPFiling::Initialize() {
    const IFormRulesInfoAdapter* forms = FileAndPayComFacade::GetInstance().FormRulesInfoAdapterInstance();
    const IRulesInfoAdapter* agencies = FileAndPayComFacade::GetInstance().RulesInfoAdapterInstance();
    if (!forms || !agencies) return E_POINTER;
    forms->GetFormTemplateByFormID(m_content.formId, m_rules); // an unknown form fails in Preprocess
    agencies->GetAgency(m_rules.agencyId, m_agency);

    // A filing that is submitted again keeps its ID, by which the engine takes it only once, unless it was rejected.
    if (FAILED(ReadTaxForm())) return E_FAIL;
    if (m_taxForm.GetEfpFilingStatus() == EFPStatusText(LiabilityPayment::EFPRejected)) m_taxForm = VXPayrollTaxForm();
    if (m_taxForm.GetRecordId() == 0 && !TakeNewId()) return E_FAIL;
    return EFPTransaction::Initialize();
}

bool EFPFiling::TakeNewId() {
    const std::optional<std::uint32_t> id = NewFilingId();
    SetLocalTransactionId(id.value_or(0));
    return id.has_value();
}

// Gets the present state of the record. A deleted one keeps its last state.
HRESULT EFPFiling::ReadTaxForm() {
    VXPayrollTaxForm stored;
    const HRESULT found = VXBusinessObjectFactory::GetVXPayrollTaxFormBusinessObject().FindByEfpServerId(
        m_taxForm.GetEfpServerId(), stored);
    if (SUCCEEDED(found)) m_taxForm = stored;
    return found == TaxRecordNotFound ? S_OK : found;
}

HRESULT EFPFiling::Preprocess() {
    Log::Information("Preprocessing filing");
    HRESULT result = SetTaxFormData();
    if (SUCCEEDED(result)) result = GetTransactionProcessor()->CreateEFPFiling(m_request);
    if (SUCCEEDED(result)) result = SetFilingData(m_request);
    return FAILED(result) ? result : EFPTransaction::Preprocess();
}

HRESULT EFPFiling::SetTaxFormData() {
    VXPayrollTaxFormTemplate formTemplate;
    if (!GetTaxFormTemplate(formTemplate)) return E_FAIL;
    if (GetTransactionID() == 0 && !TakeNewId()) return E_FAIL; // a host may store the form before Submit
    const auto forms = VXBusinessObjectFactory::GetVXPayrollTaxFormBusinessObject();
    const auto filingId = static_cast<std::int32_t>(GetTransactionID());

    // Responses find their form by the ID, so a repeated submission uses the record of the first one.
    VXPayrollTaxForm form;
    const HRESULT found = forms.FindByEfpServerId(filingId, form);
    if (found != TaxRecordNotFound) {
        if (FAILED(found) || form.GetFormTemplateId() != formTemplate.GetRecordId()) return E_FAIL;
        m_taxForm = form;
        return S_OK;
    }
    form.SetFormTemplateId(formTemplate.GetRecordId());
    form.SetPeriodStart(m_content.periodStart);
    form.SetPeriodEnd(m_content.periodEnd);
    form.SetSubmitMethod(ResourceText(text::SubmitMethodFiling));
    form.SetDescription(m_rules.description);
    form.SetEfpFilingStatus(EFPStatusText(LiabilityPayment::EFPSent));
    form.SetEfpServerId(filingId);
    m_taxForm = form;
    return forms.Save(m_taxForm);
}

bool EFPFiling::GetTaxFormTemplate(VXPayrollTaxFormTemplate& formTemplate) const {
    const auto templates = VXBusinessObjectFactory::GetVXPayrollTaxFormTemplateBusinessObject();
    const HRESULT found = templates.FindByRulesId(m_rules.rulesId, formTemplate);
    if (found != TaxRecordNotFound || !DebugSwitchIsOn("CreateTaxFormTemplate")) return SUCCEEDED(found);

    formTemplate = VXPayrollTaxFormTemplate();
    formTemplate.SetStartEffectiveDate(GetSystemDate());
    formTemplate.SetEndEffectiveDate(GetSystemDate());
    formTemplate.SetFormTemplateRulesId(m_rules.rulesId);
    formTemplate.SetSubmitMethodRulesId(EFileSubmitMethod);
    formTemplate.SetFrequencyRulesId(FrequencyOf(m_rules));
    return SUCCEEDED(templates.Save(formTemplate));
}

HRESULT EFPFiling::SetFilingData(IEFPFilingAdapter& request) const {
    request.agencyText1 = m_agency.text1;
    request.agencyText2 = m_agency.text2;
    request.rulesId = m_rules.rulesId;
    request.frequency = FrequencyOf(m_rules);
    m_content.Fill(request, GetTransactionID());
    return S_OK;
}

HRESULT EFPFiling::SubmitRequest() {
    ResetTokenIfRequested();
    Log::Information(
        "Syncing and submitting filing to EFE, token=%d, VX filing id=%d", GetEFPToken(), GetTransactionID());
    if (!FileAndPayVersionManager::GetInstance().IsCredentialStorageAvailable()) {
        return GetTransactionProcessor()->SyncSubmitFiling(
            GetServiceCredentials(), m_request, GetEFPToken(), GetTransactionResponseList());
    }
    IFormSubmitMethodAdapter method;
    if (const HRESULT result = m_rules.GetSubmitMethod(EFileSubmitMethod, method); result != S_OK) return result;
    const auto submit = [this](const auto& credentials, bool remember, auto& out) {
        return GetTransactionProcessor3()->SyncSubmitFilingWithCredential(
            GetServiceCredentials(), m_request, credentials, remember, GetEFPToken(), out);
    };
    return SubmitWithStoredSignIn(method.key, submit, GetTransactionResponseList());
}

HRESULT EFPFiling::DeleteTaxForm() {
    ReadTaxForm(); // the next Submit must know whether it was rejected
    return VXBusinessObjectFactory::GetVXPayrollTaxFormBusinessObject().Delete(m_taxForm.GetRecordId());
}

} // namespace EFP

void TestFiling() {
    constexpr std::int32_t periodDays = 30;
    constexpr std::size_t maxBytes = 400'000;
    const std::string formId = EFP::DebugSetting("TestFilingForm");
    if (formId.empty()) return;

    const DateType32 today = GetSystemDate();
    EFP::EFPFiling filing(EFP::DebugSetting("TestFilingAgency").c_str(), formId.c_str(), today,
                          DateAdd(today, periodDays), EFP::DebugSetting("TestFilingText").c_str(), 1);
    if (const auto data = ReadWholeFile(EFP::DebugSetting("TestFilingData").c_str())) {
        const auto length = static_cast<std::int32_t>(std::min(data->size(), maxBytes));
        filing.SetFormData(reinterpret_cast<const std::uint8_t*>(data->data()), length);
    }
    filing.Submit();
}
