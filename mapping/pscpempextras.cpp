// Applies the custom fields and compliance settings of a downloaded employee.
#include "mapping/pscpempextras.h"

#include "foundation/ofxtext.h"
#include "host/corekit/log.h"
#include "host/hostbase/transactions.h"
#include "host/hostshell/application.h"
#include "host/ledgerentries/customfields.h"
#include "host/ofxmodel/objects.h"
#include "host/wagecalc/employee.h"

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <optional>
#include <string>

namespace {

// Cuts the name to what a definition can hold, so that the same name finds that definition again.
std::string LabelFor(const OEString& name) {
    // The last byte of the array is left for the terminating null.
    constexpr std::int32_t room = sizeof CustomNameField::label - 1;
    std::int32_t characters = room;
    // The cut counts characters while the array holds bytes, so a label with multi-byte characters
    // can still be too long. The loop then allows one character less on each pass until the bytes
    // fit; at zero the label becomes empty, which ends it.
    std::string label = CutToWidth(name.View().substr(0, room + 1), characters);
    while (label.size() > std::size_t{room}) label = --characters > 0 ? CutToWidth(label, characters) : std::string();
    return label;
}

// The label plays no part here: a definition that nobody uses counts as free even if it still has
// a name, which UseDefinition then overwrites.
bool IsFree(const CustomNameField& field) { return !field.forCustomers && !field.forVendors && !field.forEmployees; }

// Returns the index of the definition with that name, or of a free one that gets the name, and puts it in use for
// employees.
std::optional<std::int32_t> UseDefinition(CustomNameFields& table, const OEString& name) {
    const std::string label = LabelFor(name);
    if (label.empty()) return std::nullopt; // the upload stops at a definition without a label
    const auto named = [&](const CustomNameField& field) { return label == field.label; };
    // The search by name covers unused definitions too and comes before the search for a free one.
    // A name that occurs twice in one download thus finds the definition it took the first time,
    // instead of using up a second one.
    CustomNameField* field = std::ranges::find_if(table.fields, named);
    if (field == std::end(table.fields)) {
        field = std::ranges::find_if(table.fields, IsFree);
        if (field == std::end(table.fields)) return std::nullopt;
        *std::ranges::copy(label, field->label).out = '\0';
    }
    // A definition found by name may so far serve only customers or vendors; their flags stay as
    // they are.
    field->forEmployees = 1;
    return static_cast<std::int32_t>(field - table.fields);
}

bool IsUsable(const OEEmployeeComplianceSetting& setting) {
    if (!setting.AllRequiredPresent()) return Log::CheckFailed("((OEDataObj*) pOfxSetting)->AllRequiredPresent()");
    return !IsOfxMarker(setting.GetDomain()) && !IsOfxMarker(setting.GetState()) && !IsOfxMarker(setting.GetName()) &&
           !IsOfxMarker(setting.GetValue());
}

bool SaveSetting(const OEEmployeeComplianceSetting& from, CPayrollEmployee& employee) {
    const VXComplianceItemSetting setting{
        .name = ReadOfxText(from.GetName()).View(),
        .value = ReadOfxText(from.GetValue()).View(),
        .rulesVersion = OfxStringToLong(from.GetRulesVersion()),
        .description = ReadOfxText(from.GetDescription()).View()};
    const OEString domain = ReadOfxText(from.GetDomain());
    const OEString state = ReadOfxText(from.GetState());
    return employee.SaveComplianceItemSetting(domain.View(), state.View(), setting, false).Succeeded();
}

} // namespace

bool OfxEmployeeModFillVXEmployeeCustomFields(const OEEmployeeMod* change, CPayrollEmployee& employee) {
    // This test comes before the one for multi-user mode, so a download without custom fields
    // succeeds in that mode too.
    if (change->GetNumCustomField() == 0) return true;
    if (MultiUserMode()) {
        Log::Error("PS_ERROR: Could not download employee custom fields in MU mode.\n");
        return false;
    }
    const WithoutLockAssertions quiet;
    CustomNameFields table{};
    if (!GetCustomNameFields(&table)) return Log::CheckFailed("hCNEdit");
    for (std::uint32_t i = 0; i < change->GetNumCustomField(); ++i) {
        const OECustomField& field = *change->GetCustomField(i);
        const OEString name = ReadOfxText(field.GetFieldName());
        // The index is used before the table is saved, so the value in the object has its
        // definition in the file only if the save below succeeds.
        if (const std::optional<std::int32_t> index = UseDefinition(table, name)) {
            employee.SetCustomFieldValue(*index, ReadOfxText(field.GetFieldValue()).View());
        } else {
            Log::Error("PS_ERROR: could not recover employee custom field: %s\n", name.GetText());
        }
    }
    table.changed = 1;
    if (!SaveCustomNameFields(&table)) return false;
    CustomFieldsRefresh();
    return true;
}

bool OfxEmployeeComplianceToVX(const OEEmployeeMod* change, CPayrollEmployee& employee) {
    const OEEmployeeCompliance* const compliance = change->GetEmployeeCompliance();
    if (!compliance) return true;
    if (!compliance->AllRequiredPresent())
        return Log::CheckFailed("((OEDataObj*) pOfxEmployeeCompliance)->AllRequiredPresent()");
    // Only a failed save clears this. Of three settings where the first is unusable and the second
    // cannot be saved, the third is still tried and the result is false; with the unusable one
    // alone it would be true.
    bool allSaved = true;
    for (std::uint32_t i = 0; i < compliance->GetNumOEEmployeeComplianceSetting(); ++i) {
        const OEEmployeeComplianceSetting& setting = *compliance->GetEmployeeComplianceSetting(i);
        if (!IsUsable(setting)) {
            Log::Trace("Skipping a COMPLIANCE SETTING in the incoming OFX as something is wrong with it.\n");
        } else if (!SaveSetting(setting, employee)) {
            allSaved = false;
        }
    }
    return allSaved;
}
