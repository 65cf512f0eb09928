#pragma once
// The company's own fields of names: 30 definitions, each with a label and a flag for every kind of name that uses
// it. The values stand in the name records, by the definition's position.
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
bool SaveCustomNameFields(const CustomNameFields* fields); // at once, whatever becomes of the name being edited
void CustomFieldsRefresh();

class CCustomFieldDefs {
public:
    CCustomFieldDefs() { GetCustomNameFields(&m_fields); }
    // The dictionary index, which is the position; negative when the kind of name (3 = employees) doesn't use it.
    std::int32_t CustomDictIndexInUse(std::int16_t position, std::int16_t kind) const;
    Util::TString GetNameCustomDictLabel(std::int32_t index, bool = true) const;

private:
    CustomNameFields m_fields{};
};

#pragma GCC visibility pop
