#pragma once
// Creates the list records that the payroll service needs: its vendor and the payroll items for state taxes.
#include "api.h"
#include "host/hostbase/enums.h"

#include <cstdint>

class CLogFile;

void CreatePayrollServiceVendor(); // the service's own name

// Further tests for the taxes that are made.
enum CreateStateTaxesType : std::int32_t {
    AllStateTaxes = 0,
    AcceptedStateTaxes = 1, // only laws that the tax table accepts
};
// The payroll items for a state's taxes, of the types in the list, ended by -1. Answers how many were missing; only
// with `create` they are made.
PAYROLL_API std::int16_t CreateStateTaxes(CLogFile* log, PayItemTypeType* types, VxEnumerations::StateType state,
                                          bool create, CreateStateTaxesType mode);
