#pragma once
// The validator: the payroll service object that is made for one task and deleted afterwards.
#include "api.h"
#include "service/servicelevel.h"

class PAYROLL_API PayrollValidator {
public:
    virtual ~PayrollValidator() = default;
    static PayrollValidator* GetPayrollValidator(); // the caller deletes it

    virtual bool IsFileSample() const; // of the open company file
    // The number of the company's subscription, "" when there is none, and its service type if that is wanted.
    virtual void GetCompanySubscriptionID(char (&id)[100], CWendraAppNum::ServiceType* type,
                                          FSService service) const = 0;

protected:
    PayrollValidator() = default;
    PayrollValidator(const PayrollValidator&) = default;
    PayrollValidator& operator=(const PayrollValidator&) = default;
};

class PAYROLL_API VexleyValidator : public PayrollValidator {
public:
    void GetCompanySubscriptionID(char (&id)[100], CWendraAppNum::ServiceType* type, FSService service) const override;
};

PAYROLL_API bool IsCompanySample(); // also asked without an open file
PAYROLL_API bool HasPSUserID();
PAYROLL_API bool PayrollAllowManualCalc();
