#pragma once
// The filing statuses of a state or local withholding tax. The tax table numbers the versions of each list, and an
// employee keeps the version from which the status was chosen.
#include "host/hostbase/dates.h"
#include "host/hostbase/enums.h"

#include <cstdint>

#pragma GCC visibility push(default)

class CStateWHFStatusPickList {
public:
    explicit CStateWHFStatusPickList(DateType32) {} // the tax table holds only the current version

    // These return the current version, or 0 if the tax table has no such tax.
    std::int32_t mSetState(VxEnumerations::StateType state) const;
    std::int32_t mSetState(std::int16_t locality) const;
};

#pragma GCC visibility pop
