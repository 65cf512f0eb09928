#pragma once
// What the application remembers of the company's payroll subscription.
#include "host/corekit/tstring.h"

#include <cstdint>
#include <string>

#pragma GCC visibility push(default)

class CSubscriptionStatus {
public:
    static CSubscriptionStatus* GetInstance();

    void Rebuild() { ++m_rebuilds; } // called before a status change is announced
    Util::TString GetPayrollSubscriptionType() const { return m_type; }
    Util::TString GetPayrollSubscriptionID() const { return m_id; } // may be empty

    // For the program and tests.
    void Set(std::string type, std::string id);
    std::int32_t Rebuilds() const { return m_rebuilds; }

private:
    std::string m_type;
    std::string m_id;
    std::int32_t m_rebuilds = 0;
};

#pragma GCC visibility pop
