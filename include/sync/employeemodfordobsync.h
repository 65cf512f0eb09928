#pragma once
// The payroll service learns the birth dates of existing employees only when they are sent again. This marks them a
// chunk at a time, the active ones first; the company file stores how far that has come.
#include "api.h"
#include "host/corekit/status.h"

#include <cstdint>

namespace PaycheckManagement {

class PAYROLL_API EmployeeModForDOBSync {
public:
    // Marks the next chunk, unless employees still wait to be sent. Fails if the employees cannot be queried.
    static Util::Status PrepareDataForEmployeeMod();

private:
    EmployeeModForDOBSync();
    Util::Status ProcessEmployeeMod() const;

    std::uint32_t m_threshold = 50; // employees in a chunk
};

} // namespace PaycheckManagement
