#pragma once
// Creates the list records that the payroll service needs: its vendor and the payroll items for state taxes.
#include "api.h"
#include "host/hostbase/enums.h"

#include <cstdint>

class CLogFile;

// Adds the service to the name list unless the name is taken. Returns false if the list is in use or the write fails.
bool CreatePayrollServiceVendor();

// Which state taxes get a payroll item.
enum CreateStateTaxesType : std::int32_t {
    AllStateTaxes = 0,
    AcceptedStateTaxes = 1, // only laws that the tax table accepts
};
inline constexpr PayItemTypeType endOfItemTypes = -1;

// Counts the state's taxes that lack a payroll item, and with `create` creates the items. `types` ends with
// endOfItemTypes; null means all types.
PAYROLL_API std::int16_t CreateStateTaxes(CLogFile* log, PayItemTypeType* types, VxEnumerations::StateType state,
                                          bool create, CreateStateTaxesType mode);
