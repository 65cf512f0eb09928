#pragma once
// The payroll items that workers compensation needs. Each is stored together with its service ID and send mark, so that
// no paycheck names an item that the payroll service does not get. A function that returns false has stored nothing.
#include "host/corekit/baltype.h"
#include "host/hostbase/dates.h"
#include "host/ledgerentries/name.h"

#include <cstdint>
#include <string>

// Creates the item that carries the premium, unless the company has it.
bool ProvideWorkersCompItem();

// What the user can enter about that item.
struct WorkersCompPolicy {
    CName taxAuthority;
    std::string stateId;
    std::string itemName;
    DateType32 expiry;
};
bool ChangeWorkersCompItem(std::int32_t record, const WorkersCompPolicy& policy);

// A number is appended to the name if it is taken.
bool CreateOvertimeItem(const char* name, BalType multiplier);
