#pragma once
// Rules on which records of a list the user may see. There are none unless some were set.
#include "host/corekit/tstring.h"

#include <cstdint>
#include <set>
#include <string>

#pragma GCC visibility push(default)

// The records that are refused in one list. With an empty set the rules apply but refuse nothing.
struct AccessRules {
    std::int32_t listType = 0; // an EdListKind; nameList for employees
    std::set<std::int32_t> refused;
    std::string reason;
    bool available = true; // if false, getInstance returns null
};

// What the records are wanted for: the `use` argument below.
enum AccessUse : std::int32_t { AccessToView = 1, AccessToSync = 3 };

class DLPEngine {
public:
    static bool ISDLPApplicableForType(std::int32_t listType, std::int32_t use, Util::TString* reason);
    static DLPEngine* getInstance();
    bool IsAccessAllowed(std::int32_t listType, std::int32_t record, std::int32_t use);

    static void SetRules(AccessRules rules); // {} = none
};

#pragma GCC visibility pop
