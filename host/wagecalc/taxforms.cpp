#include "host/wagecalc/taxforms.h"

#include "host/hostbase/storeddate.h"
#include "host/recordstore/element.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/statement.h"
#include "host/storehost/transactionguards.h"

#include <utility>

namespace {

constexpr std::int32_t statusWidth = 32;
constexpr std::int32_t confirmationWidth = 16;

const RecordTable<TaxFormRecord>& Forms() {
    using T = TaxFormRecord;
    static const RecordTable<T> table(
        "tax_form",
        {
            FieldOf("template", &T::formTemplateId),
            FieldOf("period_start", &T::periodStart),
            FieldOf("period_end", &T::periodEnd),
            FieldOf("due_date", &T::periodDueDate),
            FieldOf("submit_method", &T::submitMethod),
            FieldOf("description", &T::description),
            FieldOf("file_name", &T::taxFileName),
            FieldOf("server_id", &T::efpServerId),
            FieldOf("status", &T::efpFilingStatus),
            FieldOf("confirmation_code", &T::confirmationCode),
            FieldOf("agency_ack_num", &T::agencyAckNum),
        },
        {"server_id"});
    return table;
}

const RecordTable<TaxFormTemplateRecord>& Templates() {
    using T = TaxFormTemplateRecord;
    static const RecordTable<T> table(
        "tax_form_template",
        {
            FieldOf("rules_id", &T::rulesId),
            FieldOf("start_effective", &T::startEffective),
            FieldOf("end_effective", &T::endEffective),
            FieldOf("submit_method", &T::submitMethodRulesId),
            FieldOf("frequency", &T::frequencyRulesId),
        });
    return table;
}

[[maybe_unused]] const bool known = (Forms(), Templates(), true);

// Returns the result of `work`, or E_FAIL if no company file is open or it cannot be read.
template <class Work>
HRESULT InCompanyFile(Work work) try {
    return CompanyFile::Active() ? work() : E_FAIL;
} catch (const StoreError& error) {
    ReportFailedRead(error);
    return E_FAIL;
}

template <class Record>
HRESULT Store(const RecordTable<Record>& table, const Record& fields, std::int32_t& id) {
    return InCompanyFile([&] {
        if (id == 0) {
            id = static_cast<std::int32_t>(table.Insert(fields));
            return id != 0 ? S_OK : E_FAIL;
        }
        const auto record = static_cast<std::uint32_t>(id);
        RollbackOnExit transaction;
        Record before;
        const bool stored = transaction && table.Load(record, before) && table.Update(record, before, fields);
        return stored && transaction.Commit() ? S_OK : E_FAIL;
    });
}

// Loads the first record that `sql` selects for `key`.
template <class Record, class Key>
HRESULT Find(const RecordTable<Record>& table, const char* sql, Key key, Record& fields, std::int32_t& id) {
    return InCompanyFile([&] {
        Statement search(sql);
        if (!search.Bind(1, key).Step()) return TaxRecordNotFound;
        const auto record = static_cast<std::uint32_t>(search.Int(0));
        if (!table.Load(record, fields)) return E_FAIL;
        id = static_cast<std::int32_t>(record);
        return S_OK;
    });
}

} // namespace

void VXPayrollTaxForm::SetEfpFilingStatus(Util::TextView text) {
    m_fields.efpFilingStatus = CutToWidth(text, statusWidth);
}

void VXPayrollTaxForm::SetConfirmationCode(Util::TextView text) {
    m_fields.confirmationCode = CutToWidth(text, confirmationWidth);
}

HRESULT VXPayrollTaxFormBusinessObject::Save(VXPayrollTaxForm& form) const {
    return Store(Forms(), form.m_fields, form.m_recordId);
}

HRESULT VXPayrollTaxFormBusinessObject::Delete(std::int32_t id) const {
    const auto record = static_cast<std::uint32_t>(id);
    return InCompanyFile([&] { return !Forms().Exists(record) || Forms().Delete(record) ? S_OK : E_FAIL; });
}

HRESULT VXPayrollTaxFormBusinessObject::FindByEfpServerId(std::int32_t serverId, VXPayrollTaxForm& form) const {
    if (serverId == 0) return TaxRecordNotFound;
    return Find(
        Forms(), "SELECT rec FROM tax_form WHERE server_id = ? ORDER BY rec", serverId, form.m_fields, form.m_recordId);
}

HRESULT VXPayrollTaxFormBusinessObject::List(std::vector<VXPayrollTaxForm>& forms) const {
    forms.clear();
    return InCompanyFile([&] {
        std::vector<VXPayrollTaxForm> all;
        VXPayrollTaxForm form;
        for (std::uint32_t record = 0; (record = Forms().LoadNext(record, form.m_fields)) != 0;) {
            form.m_recordId = static_cast<std::int32_t>(record);
            all.push_back(form);
        }
        forms = std::move(all);
        return S_OK;
    });
}

HRESULT VXPayrollTaxFormTemplateBusinessObject::Save(VXPayrollTaxFormTemplate& formTemplate) const {
    return Store(Templates(), formTemplate.m_fields, formTemplate.m_recordId);
}

HRESULT VXPayrollTaxFormTemplateBusinessObject::Load(std::int32_t id, VXPayrollTaxFormTemplate& formTemplate) const {
    return Find(Templates(), "SELECT rec FROM tax_form_template WHERE rec = ?", id, formTemplate.m_fields,
                formTemplate.m_recordId);
}

HRESULT VXPayrollTaxFormTemplateBusinessObject::FindByRulesId(Util::TextView rulesId,
                                                              VXPayrollTaxFormTemplate& formTemplate) const {
    return Find(Templates(), "SELECT rec FROM tax_form_template WHERE rules_id = ? ORDER BY rec",
                std::string_view(rulesId), formTemplate.m_fields, formTemplate.m_recordId);
}
