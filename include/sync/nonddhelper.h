#pragma once
// Companies that send their payroll data without using direct deposit: whether the open company is one of them (stored
// in the company file), and the tracking lines about it.
#include "api.h"

#include <string>

class PAYROLL_API NonDDHelper {
public:
    static NonDDHelper& GetInstance();

    bool GetNonDDEligibilityStatus() const; // computes the status on first use
    void SetNonDDEligibilityStatus() const; // recomputes the status

    // The whole authorization header of the signed-in user, or "" if no user is signed in. It is a secret.
    std::string OAuth2HeaderForUser() const;

    void TrackForTargetBaseIdentification() const; // call after paychecks were created
    void UserRoleBasedTracking() const;            // call after the paycheck window was closed
};
