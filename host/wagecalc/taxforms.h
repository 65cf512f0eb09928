#pragma once
// The tax forms that the company has filed electronically, and the templates that they refer to. The objects are copies
// of stored records; the business objects read and write them and return a negative value on failure.
#include "host/corekit/tstring.h"
#include "host/hostbase/dates.h"
#include "host/wagecalc/businessobjects.h"
#include "host/windows/results.h"

#include <cstdint>
#include <string>
#include <vector>

#pragma GCC visibility push(default)

// The result of a search that worked and found nothing. One that could not be made returns E_FAIL.
inline constexpr HRESULT TaxRecordNotFound = static_cast<HRESULT>(0x80043330u);

class AbstractDataObject {
public:
    std::int32_t GetRecordId() const { return m_recordId; } // 0 until it is saved

protected:
    std::int32_t m_recordId = 0;
};

struct TaxFormRecord {
    std::int32_t formTemplateId = 0;
    DateType32 periodStart, periodEnd, periodDueDate;
    std::string submitMethod, description, taxFileName;
    std::int32_t efpServerId = 0;
    std::string efpFilingStatus, confirmationCode, agencyAckNum;
};

class VXPayrollTaxForm : public AbstractDataObject {
public:
    std::int32_t GetFormTemplateId() const { return m_fields.formTemplateId; }
    void SetFormTemplateId(std::int32_t id) { m_fields.formTemplateId = id; }
    DateType32 GetPeriodStart() const { return m_fields.periodStart; }
    void SetPeriodStart(DateType32 date) { m_fields.periodStart = date; }
    DateType32 GetPeriodEnd() const { return m_fields.periodEnd; }
    void SetPeriodEnd(DateType32 date) { m_fields.periodEnd = date; }
    Util::TString GetSubmitMethod() const { return m_fields.submitMethod; }
    void SetSubmitMethod(Util::TextView text) { m_fields.submitMethod = text; }
    Util::TString GetDescription() const { return m_fields.description; }
    void SetDescription(Util::TextView text) { m_fields.description = text; }
    Util::TString GetTaxFileName() const { return m_fields.taxFileName; }
    std::int32_t GetEfpServerId() const { return m_fields.efpServerId; }
    void SetEfpServerId(std::int32_t id) { m_fields.efpServerId = id; }
    Util::TString GetEfpFilingStatus() const { return m_fields.efpFilingStatus; }
    void SetEfpFilingStatus(Util::TextView text); // keeps 32 characters
    Util::TString GetConfirmationCode() const { return m_fields.confirmationCode; }
    void SetConfirmationCode(Util::TextView text); // keeps 16 characters
    Util::TString GetAgencyAckNum() const { return m_fields.agencyAckNum; }
    void SetAgencyAckNum(Util::TextView text) { m_fields.agencyAckNum = text; }

private:
    friend class VXPayrollTaxFormBusinessObject;
    TaxFormRecord m_fields;
};

struct TaxFormTemplateRecord {
    std::string rulesId;
    DateType32 startEffective, endEffective;
    std::string submitMethodRulesId, frequencyRulesId;
};

class VXPayrollTaxFormTemplate : public AbstractDataObject {
public:
    Util::TString GetFormTemplateRulesId() const { return m_fields.rulesId; }
    void SetFormTemplateRulesId(Util::TextView text) { m_fields.rulesId = text; }
    void SetStartEffectiveDate(DateType32 date) { m_fields.startEffective = date; }
    void SetEndEffectiveDate(DateType32 date) { m_fields.endEffective = date; }
    void SetSubmitMethodRulesId(Util::TextView text) { m_fields.submitMethodRulesId = text; }
    void SetFrequencyRulesId(Util::TextView text) { m_fields.frequencyRulesId = text; }

private:
    friend class VXPayrollTaxFormTemplateBusinessObject;
    TaxFormTemplateRecord m_fields;
};

class VXPayrollTaxFormBusinessObject {
public:
    HRESULT Save(VXPayrollTaxForm& form) const; // fails for a form that has been deleted
    HRESULT Delete(std::int32_t id) const;      // a missing form is no error
    HRESULT FindByEfpServerId(std::int32_t serverId, VXPayrollTaxForm& form) const; // ID 0 finds none
    HRESULT List(std::vector<VXPayrollTaxForm>& forms) const;                       // in record order
};

class VXPayrollTaxFormTemplateBusinessObject {
public:
    HRESULT Save(VXPayrollTaxFormTemplate& formTemplate) const;
    HRESULT Load(std::int32_t id, VXPayrollTaxFormTemplate& formTemplate) const;
    HRESULT FindByRulesId(Util::TextView rulesId, VXPayrollTaxFormTemplate& formTemplate) const;
};

#pragma GCC visibility pop
