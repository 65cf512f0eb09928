#pragma once
// The values that the states' compliance rules require for an employee, by name. They are stored separately from the
// employee's record.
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
