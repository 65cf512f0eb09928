#pragma once
// Companies that are not paid by direct deposit and send their payroll data all the same.
#include <string>

class NonDDHelper {
public:
    static NonDDHelper& GetInstance() {
        static NonDDHelper helper;
        return helper;
    }
    bool GetNonDDEligibilityStatus() const { return false; }
    std::string OAuth2HeaderForUser() const { return {}; } // a whole header line; a secret
};
