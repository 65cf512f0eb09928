#pragma once
// What the application remembers of the company's payroll subscription.
#include "host/corekit/tstring.h"

#include <cstdint>
#include <string>

#pragma GCC visibility push(default)

class CSubscriptionStatus {
public:
    static CSubscriptionStatus* GetInstance();

    void Rebuild() { ++rebuilds_; } // before the news of a changed status goes out
    Util::TString GetPayrollSubscriptionType() const { return type_; }
    Util::TString GetPayrollSubscriptionID() const { return id_; } // may be empty

    // For the program and tests.
    void Set(std::string type, std::string id);
    std::int32_t Rebuilds() const { return rebuilds_; }

private:
    std::string type_;
    std::string id_;
    std::int32_t rebuilds_ = 0;
};

#pragma GCC visibility pop
