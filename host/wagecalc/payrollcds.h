#pragma once
// The company's payroll mode, as the application's menus show it.
#include <cstdint>

#pragma GCC visibility push(default)

class PayrollCDS {
public:
    std::int32_t GetPayrollMenuState() const; // 3 to 6 = the company does its own payroll, without the tax service
};

#pragma GCC visibility pop
