#pragma once
// The validator: a payroll service object that is created for one task and deleted afterwards.
#include "api.h"
#include "service/servicelevel.h"

class PAYROLL_API PayrollValidator {
public:
    virtual ~PayrollValidator() = default;
    static PayrollValidator* GetPayrollValidator(); // the caller deletes it

    virtual bool IsFileSample() const; // of the open company file
    // Gets the company's subscription number ("" if there is none) and, unless `type` is null, its service type.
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

PAYROLL_API bool IsCompanySample(); // may also be called while no file is open
PAYROLL_API bool HasPSUserID();
PAYROLL_API bool PayrollAllowManualCalc();
