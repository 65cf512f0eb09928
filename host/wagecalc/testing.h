#pragma once
// Lets tests override results that the payroll core normally computes.
#include <cstdint>
#include <optional>

#pragma GCC visibility push(default)

struct WageTests {
    static void SetMandatoryFields(std::optional<bool> filled); // for every employee; nullopt checks the real fields
    static void SetPayrollMenuState(std::int32_t state);
    static void Reset();

    // Called by the payroll core, not by tests.
    static std::optional<bool> MandatoryFields();
    static std::int32_t PayrollMenuState();
};

#pragma GCC visibility pop
