#pragma once
// Checks of an employee's other (local) taxes, which a host runs before a payroll. `names` is null or a text in a
// buffer of `otherTaxNamesSize` bytes; the names of the taxes that fail are appended as far as they fit. A check
// fails if it needs the tax table and there is none.
#include "api.h"

#include <cstddef>
#include <cstdint>

class CName;

inline constexpr std::size_t otherTaxNamesSize = 1024;

// Whether the employee has all the data that these taxes need. Only those that the service handles are checked. The
// names are separated by ", ".
PAYROLL_API std::uint8_t IsEmpOtherTaxComplete(const CName& employee, char* names);
// Whether all of them belong to the state in which the employee works. The names are separated by ", ".
PAYROLL_API std::uint8_t IsEmpOtherTaxValid(const CName& employee, char* names);
// Whether the employee has every assessment that this state requires. The names are separated by "~".
PAYROLL_API std::uint8_t IsEmpSuiAssSelected(const CName& employee, char* names);
