#pragma once
// What the compliance rules of the states asked about an employee, as named values. They are stored by themselves,
// not with the employee's record.
#include "host/corekit/tstring.h"

#include <cstdint>
#include <vector>

#pragma GCC visibility push(default)

struct VXComplianceItemSetting {
    Util::TString name;
    Util::TString value;
    std::int32_t rulesVersion = 0;
    Util::TString description;
};

// The settings of one state in one domain.
struct VXComplianceItemSettingGroup {
    Util::TString state;
    Util::TString domain;
    std::vector<VXComplianceItemSetting> settings;
};

#pragma GCC visibility pop
