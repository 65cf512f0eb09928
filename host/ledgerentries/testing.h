#pragma once
// Test controls for payroll items, in addition to those of ListTests.
#include <cstdint>
#include <string>

#pragma GCC visibility push(default)

struct LedgerTests {
    static inline std::int32_t taxRateCalls = 0;            // counts the calls of CPayItem::GetTaxRate
    static inline std::int32_t paymentTemplateResult = 0;   // if negative, SetupPaymentTemplate returns it
    static inline std::int32_t defaultTaxabilityResult = 0; // if negative, SetDefaultTaxability returns it
    static inline std::int32_t consistencyResult = 0;       // the result of CheckConsistency
    static inline std::string dependencies[2];              // the two texts of ListDependencies
    static void Reset() {
        taxRateCalls = paymentTemplateResult = defaultTaxabilityResult = consistencyResult = 0;
        dependencies[0] = dependencies[1] = "";
    }
};

#pragma GCC visibility pop
