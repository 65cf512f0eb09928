#pragma once
// Self-adjusting taxes on a new paycheck. Such a tax is rounded on the quarter's running wages, and the paycheck gets
// what the quarter still lacks. So rounding errors don't add up, and the tax stops at its wage limit.
#include "host/corekit/baltype.h"

#include <cstdint>
#include <optional>

#pragma GCC visibility push(default)

class CBeginBal;
class CPaycheck;

// Amounts in cents. The tax is positive, whoever pays it.
struct TaxedPay {
    std::int64_t income = 0;   // all that is subject to the tax
    std::int64_t wageBase = 0; // the part of it below the wage limit
    std::int64_t tax = 0;
};

// One tax of one employee in one quarter.
struct RunningTax {
    std::int64_t earlierIncome = 0; // of the year's earlier quarters
    TaxedPay quarter;

    // Adds the income of a paycheck to the quarter, and returns that paycheck's line. `rate` is a percentage.
    TaxedPay Add(std::int64_t income, BalType rate, std::optional<std::int64_t> limit);
};

enum class TaxRecalculation : std::uint8_t { Done, NoTaxTable, NoRate, NotRead, ExceedsPay };

// Calculates the self-adjusting taxes of a paycheck that is dated but not stored yet, by the tax table and the
// employee's year-to-date records. Any tax from which the employee is exempt becomes zero, and one that was zero but is
// due again gets the table's rate. The deposits go to the employee's present accounts. After a failure the paycheck
// must be discarded.
TaxRecalculation RecalculateTaxes(CPaycheck& paycheck);
// Gives the taxes of an opening balance that is not stored yet their wage bases, and leaves their amounts as they are.
TaxRecalculation CalculateWageBases(CBeginBal& balance);

#pragma GCC visibility pop
