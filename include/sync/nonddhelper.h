#pragma once
// Companies that are not paid by direct deposit and send their payroll data all the same: whether the open company is
// one of them, which the company file keeps, and what its tracking lines tell.
#include "api.h"

#include <string>

class PAYROLL_API NonDDHelper {
public:
    static NonDDHelper& GetInstance();

    bool GetNonDDEligibilityStatus() const; // decides it when that was never done
    void SetNonDDEligibilityStatus() const; // recomputes the status

    // The whole authorization header of the signed-in user; "" = nobody is signed in. A secret.
    std::string OAuth2HeaderForUser() const;

    void TrackForTargetBaseIdentification() const; // after paychecks were made
    void UserRoleBasedTracking() const;            // after their window was closed
};
