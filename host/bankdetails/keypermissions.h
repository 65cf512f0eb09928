#pragma once
// A user's credentials for the payroll service, stored under the user's ID.
#include "host/corekit/status.h"
#include "host/corekit/tstring.h"

#include <cstdint>
#include <string>

#pragma GCC visibility push(default)

struct KeyPermission {
    std::string pinResetKey; // lets the user choose a new service PIN
};

namespace DMKeyPermissions {

class IDBKeyPermissions {
public:
    Util::Status Load(std::uint32_t number); // returns Status::NotStored, a success, if there is no such record
    Util::TString GetPinResetKey() const { return m_now.pinResetKey; }
    void SetPinResetKey(Util::TextView key) { m_now.pinResetKey = key; }
    Util::Status Update(); // stores the record under the number loaded last

private:
    std::uint32_t m_number = 0;
    KeyPermission m_stored;
    KeyPermission m_now;
};

} // namespace DMKeyPermissions

#pragma GCC visibility pop
