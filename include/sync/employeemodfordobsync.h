#pragma once
// Employees whose date of birth the payroll service does not have yet.
#include "host/corekit/status.h"

namespace PaycheckManagement {

class EmployeeModForDOBSync {
public:
    static Util::Status PrepareDataForEmployeeMod() {
        return Util::Status::NothingToDo;
    } // marks a batch of them to send
};

} // namespace PaycheckManagement
