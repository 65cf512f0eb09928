/*
 * Keeps one engine for the whole process and routes the usage query, the calculator and the
 * correction controller to it. The adapter classes hold no state of their own, so one created
 * earlier follows whichever engine is set later.
 */
#include "host/wagecalc/payrolltaxengine.h"

#include "host/small/statereset.h"

namespace {
PayrollTaxEngine theEngine;
}

void SetPayrollTaxEngine(PayrollTaxEngine engine) { theEngine = std::move(engine); }

void VXPTaxComplainceHelper::CheckPayrollTaxEngineUsage(bool& used, bool& compare) {
    used = theEngine.used;
    // Comparing needs an engine in use: compare set without used yields false.
    compare = theEngine.used && theEngine.compare;
}

std::unique_ptr<VXPTaxCalculatorAdapter> VXPTaxComplianceFactory::GetTaxCalculator() {
    return theEngine.calculate ? std::make_unique<VXPTaxCalculatorAdapter>() : nullptr;
}

std::unique_ptr<VXPTaxCorrectionController> VXPTaxComplianceFactory::GetTaxCorrectionController() {
    return theEngine.canCorrect ? std::make_unique<VXPTaxCorrectionController>() : nullptr;
}

bool VXPTaxCalculatorAdapter::Calculate(DateType32 lastDay, std::int32_t employee, const Items& items,
                                        Results& results) const {
    return theEngine.calculate && theEngine.calculate(lastDay, employee, items, results);
}

bool VXPTaxCorrectionController::CanTaxBeCorrectedForTaxAmount(std::int32_t law, DateType32 date) const {
    return theEngine.canCorrect && theEngine.canCorrect(law, false, date);
}

bool VXPTaxCorrectionController::CanTaxBeCorrectedForWageBase(std::int32_t law, DateType32 date) const {
    return theEngine.canCorrect && theEngine.canCorrect(law, true, date);
}

// An empty engine has no functions, so both factory methods then return null.
const StateReset stateReset([] { theEngine = {}; });
