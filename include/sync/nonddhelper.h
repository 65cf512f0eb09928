#pragma once
// Companies that are not paid by direct deposit and send their payroll data all the same.

class NonDDHelper {
public:
    static NonDDHelper& GetInstance() {
        static NonDDHelper helper;
        return helper;
    }
    bool GetNonDDEligibilityStatus() const { return false; }
};
