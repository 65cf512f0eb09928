/*
 * Loads the filing rules from a replaceable source on first use and answers lookups in them. The
 * facade's accessors load through Sync only when nothing is held yet, then return pointers into
 * that shared copy.
 */
#include "host/filingbridge/filingrules.h"

#include "host/small/statereset.h"

#include <algorithm>
#include <utility>

namespace {

std::function<FilingRules()> rulesSource;
std::optional<FilingRules> loaded;

// An unknown key returns E_FAIL and also resets the output, so no earlier record survives in it.
template <class T>
HRESULT LookUp(const std::map<Util::TString, T>& table, const Util::TString& key, T& out) {
    const auto found = table.find(key);
    out = found == table.end() ? T() : found->second;
    return found == table.end() ? E_FAIL : S_OK;
}

} // namespace

std::vector<Util::TString> ISubmitMethodAdapter::GetActivePaymentReasonCodeList() const {
    std::vector<Util::TString> keys;
    for (const IPaymentReasonAdapter& reason : activeReasons) keys.push_back(reason.key);
    return keys;
}

// Returns a copy of the first active reason with this key, or a default one if there is none.
IPaymentReasonAdapter ISubmitMethodAdapter::GetPaymentReason(const Util::TString& reasonKey) const {
    const auto found = std::ranges::find(activeReasons, reasonKey, &IPaymentReasonAdapter::key);
    return found == activeReasons.end() ? IPaymentReasonAdapter() : *found;
}

HRESULT IRulesFormTemplateAdapter::GetSubmitMethod(const Util::TString& name, IFormSubmitMethodAdapter& out) const {
    return LookUp(submitMethods, name, out);
}

HRESULT IFormRulesInfoAdapter::GetFormTemplateByFormID(const Util::TString& formId,
                                                       IRulesFormTemplateAdapter& out) const {
    return LookUp(templates, formId, out);
}

HRESULT IRulesInfoAdapter::GetAgency(const Util::TString& agencyId, IAgencyAdapter& out) const {
    return LookUp(agencies, agencyId, out);
}

void SetFilingRulesSource(std::function<FilingRules()> source) {
    rulesSource = std::move(source);
    // Makes the next access load from the new source. Pointers that the facade returned before are
    // invalid from here on.
    loaded.reset();
}

FileAndPayComFacade& FileAndPayComFacade::GetInstance() {
    static FileAndPayComFacade facade;
    return facade;
}

void FileAndPayComFacade::InitializeAllComObjects() {
    if (!loaded) FileAndPayRulesDataSync::GetInstance().Sync();
}

// The pointer is null if the rules have no forms, and lasts only until the next Sync or change of
// source.
IFormRulesInfoAdapter* FileAndPayComFacade::FormRulesInfoAdapterInstance() {
    InitializeAllComObjects();
    return loaded->forms ? &*loaded->forms : nullptr;
}

IRulesInfoAdapter* FileAndPayComFacade::RulesInfoAdapterInstance() {
    InitializeAllComObjects();
    return loaded->agencies ? &*loaded->agencies : nullptr;
}

FileAndPayRulesDataSync& FileAndPayRulesDataSync::GetInstance() {
    static FileAndPayRulesDataSync sync;
    return sync;
}

// Loads again even if rules are held. Without a source it stores default rules, so the accessors
// can dereference the result.
void FileAndPayRulesDataSync::Sync() { loaded = rulesSource ? rulesSource() : FilingRules(); }

// Drops the source as well as the loaded rules.
const StateReset stateReset([] { SetFilingRulesSource(nullptr); });
