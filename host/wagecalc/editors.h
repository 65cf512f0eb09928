#pragma once
// The application's editors for the payroll data of an employee.
#include <cstdint>

#pragma GCC visibility push(default)

enum EmpTaxTabIDType : std::int32_t { FederalTaxTab = 0, StateTaxTab = 1, LocalTaxTab = 2 };

struct VXPEditEmpTaxResult {
    bool changed = false;
    bool federalChanged = false;
    bool stateChanged = false;
};

#pragma GCC visibility pop
