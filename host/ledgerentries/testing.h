#pragma once
// What tests set on and read back from payroll items, beyond the fields themselves and ListTests.
#include <cstdint>

#pragma GCC visibility push(default)

struct LedgerTests {
    static inline std::int32_t taxRateCalls = 0;             // of CPayItem::GetTaxRate
    static inline std::int32_t paymentTemplateResult = 0;    // negative: SetupPaymentTemplate fails with it
    static inline std::int32_t defaultTaxabilityResult = 0;  // the same of SetDefaultTaxability
    static void Reset() { taxRateCalls = paymentTemplateResult = defaultTaxabilityResult = 0; }
};

#pragma GCC visibility pop
