#pragma once
// The payroll items of the example companies.
#include "app/example/people.h"

namespace example {

Items MakeItems(const Accounts& accounts, const Company& company);

} // namespace example
