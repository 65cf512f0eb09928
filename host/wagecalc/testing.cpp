#include "host/wagecalc/testing.h"

#include "host/small/statereset.h"

namespace {
struct Answers {
    std::optional<bool> mandatoryFields;
    std::int32_t adjustingTxns = 1;
    std::int32_t payrollMenuState = 0;
};
Answers answers;
} // namespace

void WageTests::SetMandatoryFields(std::optional<bool> filled) { answers.mandatoryFields = filled; }
void WageTests::SetAdjustingTxns(std::int32_t answer) { answers.adjustingTxns = answer; }
void WageTests::SetPayrollMenuState(std::int32_t state) { answers.payrollMenuState = state; }
void WageTests::Reset() { answers = {}; }

std::optional<bool> WageTests::MandatoryFields() { return answers.mandatoryFields; }
std::int32_t WageTests::AdjustingTxns() { return answers.adjustingTxns; }
std::int32_t WageTests::PayrollMenuState() { return answers.payrollMenuState; }

const StateReset stateReset(WageTests::Reset);
