#pragma once
// Which state and local taxes apply to an employee, according to the tax table.
#include "api.h"
#include "host/hostbase/enums.h"

#include <cstdint>

struct TaxBaseNestedTypesProvider {
    using TaxLawID = std::int32_t;
};

// Whether the tax service requires the state's tax of that payroll item type. False for a company without the service.
PAYROLL_API bool IsRequiredTaxType(PayItemTypeType type, VxEnumerations::StateType state);

// Writes the laws of the local taxes for work in one state and residence in another, followed by 0. `laws` needs room
// for all local taxes of both states and the 0.
PAYROLL_API void GetApplicableOtherTaxesFromTaxTable(TaxBaseNestedTypesProvider::TaxLawID* laws,
                                                     VxEnumerations::StateType workState,
                                                     VxEnumerations::StateType residentState);

// Whether the locality is the one for local taxes that the user defines.
PAYROLL_API bool IsLocalityUserDefined(std::int16_t locality);
