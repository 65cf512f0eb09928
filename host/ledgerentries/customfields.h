#pragma once
// The company's custom fields for names: 30 definitions, each with a label and a flag for every kind of name that uses
// it. The values are stored in the name records, indexed by the definition's position.
#include "host/corekit/tstring.h"

#include <cstdint>

#pragma GCC visibility push(default)

struct CustomNameField {
    char label[32];
    std::uint8_t forCustomers;
    std::uint8_t forVendors;
    std::uint8_t forEmployees;
};

struct CustomNameFields {
    static constexpr std::int32_t count = 30;
    std::uint16_t changed; // callers set it before they save
    CustomNameField fields[count];
};

bool GetCustomNameFields(CustomNameFields* fields);
// Saves immediately, even if the edit of the name is cancelled later.
bool SaveCustomNameFields(const CustomNameFields* fields);
void CustomFieldsRefresh();

class CCustomFieldDefs {
public:
    enum NameKind : std::int16_t { CustomerFields = 1, VendorFields = 2, EmployeeFields = 3 };

    CCustomFieldDefs() { GetCustomNameFields(&m_fields); }
    // Returns the dictionary index, which equals the position, or a negative value if that NameKind doesn't use the
    // field.
    std::int32_t CustomDictIndexInUse(std::int16_t position, std::int16_t kind) const;
    Util::TString GetNameCustomDictLabel(std::int32_t index, bool = true) const;

private:
    CustomNameFields m_fields{};
};

#pragma GCC visibility pop
