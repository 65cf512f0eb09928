/*
 * Loads and saves the definitions of a company's custom name fields as a single table record, and
 * answers questions about them. Get turns the stored list into the fixed array that callers use,
 * and Save turns the array back into a list. CCustomFieldDefs loads that array once, in its
 * constructor, so its answers don't follow a later save.
 */
#include "host/ledgerentries/customfields.h"

#include "host/corekit/text.h"
#include "host/hostbase/texts.h"
#include "host/storehost/recordtable.h"

#include <algorithm>
#include <string>
#include <vector>

namespace {
struct Definition {
    std::string label;
    std::uint8_t forCustomers = 0;
    std::uint8_t forVendors = 0;
    std::uint8_t forEmployees = 0;
};

struct Definitions {
    std::vector<Definition> fields;
};

const RecordTable<Definitions>& Table() {
    static const RecordTable<Definitions> table(
        "custom_name_fields",
        {
            ListFieldOf("fields", &Definitions::fields,
                        {
                            FieldOf("label", &Definition::label),
                            FieldOf("for_customers", &Definition::forCustomers),
                            FieldOf("for_vendors", &Definition::forVendors),
                            FieldOf("for_employees", &Definition::forEmployees),
                        }),
        });
    return table;
}
// Builds the table definition during static initialization instead of at its first use.
[[maybe_unused]] const bool known = (Table(), true);

constexpr std::uint32_t recordNumber = 1;

void Fill(CustomNameField& field, const Definition& definition) {
    CopyText(field.label, sizeof field.label, definition.label);
    field.forCustomers = definition.forCustomers;
    field.forVendors = definition.forVendors;
    field.forEmployees = definition.forEmployees;
}
} // namespace

bool GetCustomNameFields(CustomNameFields* fields) {
    if (!fields) return false;
    *fields = {};
    Definitions stored;
    if (!Table().Load(recordNumber, stored)) return true; // no custom fields are defined
    // With fewer stored entries, the remaining fields keep the zeros set above; entries beyond the
    // 30th are ignored.
    const std::size_t count = std::min<std::size_t>(stored.fields.size(), CustomNameFields::count);
    for (std::size_t i = 0; i < count; ++i) Fill(fields->fields[i], stored.fields[i]);
    return true;
}

bool SaveCustomNameFields(const CustomNameFields* fields) {
    if (!fields) return false;
    Definitions now;
    // All 30 fields are stored, including unlabeled ones, because an entry's position is the index
    // under which name records keep their values. Dropping an empty entry would shift the later
    // ones. The `changed` member is neither checked nor stored.
    for (const CustomNameField& field : fields->fields) {
        now.fields.push_back(
            {std::string(Util::FieldText(field.label)), field.forCustomers, field.forVendors, field.forEmployees});
    }
    Definitions before;
    if (Table().Load(recordNumber, before)) return Table().Update(recordNumber, before, now);
    return Table().Insert(now, recordNumber) != 0;
}

void CustomFieldsRefresh() {}

std::int32_t CCustomFieldDefs::CustomDictIndexInUse(std::int16_t position, std::int16_t kind) const {
    if (position < 0 || position >= CustomNameFields::count) return -1;
    const CustomNameField& field = m_fields.fields[position];
    const std::uint8_t uses[] = {field.forCustomers, field.forVendors, field.forEmployees};
    // The range test must come first, as it keeps `kind - CustomerFields` within the three flags;
    // kind 2 reads uses[1], the vendor flag.
    return kind >= CustomerFields && kind <= EmployeeFields && uses[kind - CustomerFields] ? position : -1;
}

Util::TString CCustomFieldDefs::GetNameCustomDictLabel(std::int32_t index, bool) const {
    return index >= 0 && index < CustomNameFields::count ? m_fields.fields[index].label : "";
}
