#pragma once
// What tests set on and read back from payroll items, beyond the fields themselves and ListTests.
#include <cstdint>
#include <string>

#pragma GCC visibility push(default)

struct LedgerTests {
    static inline std::int32_t taxRateCalls = 0;            // of CPayItem::GetTaxRate
    static inline std::int32_t paymentTemplateResult = 0;   // negative: SetupPaymentTemplate fails with it
    static inline std::int32_t defaultTaxabilityResult = 0; // the same of SetDefaultTaxability
    static inline std::int32_t consistencyResult = 0;       // of a taxability list
    static inline std::string dependencies[2];              // both texts of a taxability list
    static void Reset() {
        taxRateCalls = paymentTemplateResult = defaultTaxabilityResult = consistencyResult = 0;
        dependencies[0] = dependencies[1] = "";
    }
};

#pragma GCC visibility pop
