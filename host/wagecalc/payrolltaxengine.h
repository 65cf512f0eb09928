#pragma once
// The payroll tax engine, which recomputes all taxes of an employee's period at once. There is none, and the tax table
// computes everything, unless one was set with SetPayrollTaxEngine.
#include "host/corekit/baltype.h"
#include "host/hostbase/dates.h"
#include "host/wagecalc/installers.h"

#include <array>
#include <cstdint>
#include <functional>
#include <vector>

#pragma GCC visibility push(default)

// One payroll item of the period that is computed.
struct VXPCalcPayrollItem {
    struct Quarter {
        BalType amount, wageBase;
    };

    explicit VXPCalcPayrollItem(std::int32_t record) : record(record) {}
    void SetQuarterData(std::int16_t quarter, BalType total, BalType wageBase) {
        quarters.at(static_cast<std::size_t>(quarter)) = {total, wageBase};
    }

    std::int32_t record;
    BalType amount, quantity;
    std::array<Quarter, 4> quarters; // the part of the year before the period
};

// In cents. The tax has the sign of the paycheck: it is negative if it is withheld.
struct VXPTaxResult {
    std::int32_t law = 0;
    std::int64_t tax = 0;
    std::int64_t wageBase = 0;
    std::int64_t incomeSubjectToTax = 0;
};

class VXPTaxCalculatorAdapter {
public:
    using Items = std::vector<VXPCalcPayrollItem>;
    using Results = std::vector<VXPTaxResult>;
    bool Calculate(DateType32 lastDay, std::int32_t employee, const Items& items, Results& results) const;
};

class VXPTaxCorrectionController {
public:
    bool CanTaxBeCorrectedForTaxAmount(std::int32_t law, DateType32 date) const;
    bool CanTaxBeCorrectedForWageBase(std::int32_t law, DateType32 date) const;
};

struct VXPTaxComplainceHelper {
    // With `compare`, the tax table computes too, and differences are to be logged.
    static void CheckPayrollTaxEngineUsage(bool& used, bool& compare);
};

struct PayrollTaxEngine {
    using Calculator = VXPTaxCalculatorAdapter;

    bool used = false;
    bool compare = false;
    // Returns false on failure. Without it there is no calculator.
    std::function<bool(DateType32 lastDay, std::int32_t employee, const Calculator::Items&, Calculator::Results&)>
        calculate;
    // Whether the law's wage base, or else its tax, may be corrected. Without it there is no controller.
    std::function<bool(std::int32_t law, bool wageBase, DateType32 date)> canCorrect;
};
void SetPayrollTaxEngine(PayrollTaxEngine engine);

#pragma GCC visibility pop
