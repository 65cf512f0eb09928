#pragma once
// The two records in which the preferences are stored. A company has one of each.
#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/companysettings/singlerecord.h"
#include "host/hostbase/storeddate.h"

#include <string>
#include <vector>

template <>
struct StoredAs<CoPayAcct> {
    static constexpr FieldKind kind = FieldKind::Bytes;
};
template <>
struct StoredAs<AContact> {
    static constexpr FieldKind kind = FieldKind::Bytes;
};

struct AddressLine {
    std::string text;
};

struct PrefsRecord {
    using StateType = VxEnumerations::StateType;
    using CountryType = VxEnumerations::CountryType;
#define VALUE(Type, Name) Type Name{};
#define TEXT(Name, Width) std::string Name;
#include "host/companysettings/prefsfields.inc"
#undef VALUE
#undef TEXT
    std::vector<AddressLine> AddressLines;
    std::vector<EmpTemplate> Template; // none or one
    std::string EmailAddress;
    std::string PsTaxFormContact;
    std::string PsTaxFormPhone;
};

struct PayrollRecord {
#define VALUE(Type, Name) Type Name{};
#define COUNTER(Type, Name) Type Name{};
#define TEXT(Name, Width) std::string Name;
#define LINK(Class, Name) std::uint32_t Name = 0;
#include "host/companysettings/payrollfields.inc"
#undef VALUE
#undef COUNTER
#undef TEXT
#undef LINK
    std::uint32_t ServiceLiabAccnt = 0;
    std::string ServiceLiabAccntNameOnServer;
    std::uint32_t WcSetupStatus = 0;
};

const SingleRecord<PrefsRecord>& CompanyPrefs();
const SingleRecord<PayrollRecord>& PayrollPrefs();
