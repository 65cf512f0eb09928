#pragma once
#include "service/payrollstatus.h"

#include <string>

// Returns the company's realm ID for a tracking line, or "NoRealm" if it has none.
inline std::string TrackedRealm() {
    const std::string realm = PayrollStatus::GetRealmID();
    return realm.empty() ? "NoRealm" : realm;
}
