#pragma once
// How the company does its payroll, as the application's menus tell it.
#include <cstdint>

#pragma GCC visibility push(default)

class PayrollCDS {
public:
    std::int32_t GetPayrollMenuState() const; // 3 to 6 = by itself, without the tax service
};

#pragma GCC visibility pop
