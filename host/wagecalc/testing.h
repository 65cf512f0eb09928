#pragma once
// Answers that tests choose for what the payroll core works out by itself.
#include <cstdint>
#include <optional>

#pragma GCC visibility push(default)

struct WageTests {
    static void SetMandatoryFields(std::optional<bool> filled); // of every employee; nothing = by the fields
    static void SetAdjustingTxns(std::int32_t answer);          // 1 = done
    static void SetPayrollMenuState(std::int32_t state);
    static void Reset();

    // For the payroll core.
    static std::optional<bool> MandatoryFields();
    static std::int32_t AdjustingTxns();
    static std::int32_t PayrollMenuState();
};

#pragma GCC visibility pop
