#include "host/wagecalc/testing.h"

#include "host/small/statereset.h"

namespace {
struct Overrides {
    std::optional<bool> mandatoryFields;
    std::int32_t payrollMenuState = 0;
};
Overrides overrides;
} // namespace

void WageTests::SetMandatoryFields(std::optional<bool> filled) { overrides.mandatoryFields = filled; }
void WageTests::SetPayrollMenuState(std::int32_t state) { overrides.payrollMenuState = state; }
void WageTests::Reset() { overrides = {}; }

std::optional<bool> WageTests::MandatoryFields() { return overrides.mandatoryFields; }
std::int32_t WageTests::PayrollMenuState() { return overrides.payrollMenuState; }

const StateReset stateReset(WageTests::Reset);
