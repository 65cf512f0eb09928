#pragma once
// The validator: a payroll service object that is created for one task and deleted afterwards.
#include "api.h"
#include "host/corekit/tstring.h"
#include "host/hostbase/dates.h"
#include "service/servicelevel.h"

#include <cstdint>

// What the user is about to do with a bank account for direct deposit.
enum DDBankChangeType : std::int32_t { DDBankUnknown = 0, DDBankAdd = 1, DDBankChange = 2, DDBankRemove = 3 };

enum ServicePageKind : std::int32_t { ResetPinPage = 10, PayrollPage = 11, DdStatusPage = 12 };

class PAYROLL_API PayrollValidator {
public:
    virtual ~PayrollValidator() = default;
    static PayrollValidator* GetPayrollValidator(); // the caller deletes it

    virtual bool IsFileSample() const; // of the open company file
    // Gets the company's subscription number ("" if there is none) and, unless `type` is null, its service type.
    virtual void GetCompanySubscriptionID(char (&id)[100], CWendraAppNum::ServiceType* type,
                                          FSService service) const = 0;

    // Asks for the PIN and has the service check it. Returns true if the bank account may be changed.
    virtual bool AuthenticateIfValidPayrollUser(DDBankChangeType change);

    // --- pages of the service. These return whether the page was completed.
    virtual bool OpenServicePage(ServicePageKind kind, bool modal);
    virtual bool LaunchResetPinWorkFlow() { return OpenServicePage(ResetPinPage, true); }
    virtual bool ViewPayroll() { return OpenServicePage(PayrollPage, true); }
    virtual bool ViewDdStatus() { return OpenServicePage(DdStatusPage, true); }
    virtual DateType32 GetDdStatusPaycheckDate() const { return m_ddStatusPaycheckDate; }
    virtual void SetDdStatusPaycheckDate(DateType32 date) { m_ddStatusPaycheckDate = date; }
    static Util::TString GetSurchargeMonth() { return m_surchargeMonth; }

    // --- the follow-up action that the user chose on a page
    void SetNextAction(std::int32_t action) { m_NextAction = action; }
    virtual bool DoNextAction() { return false; } // returns whether an action ran

    virtual Util::TString GetVersionInfoSectionName() const = 0; // in the payroll status file

protected:
    PayrollValidator() = default;
    PayrollValidator(const PayrollValidator&) = default;
    PayrollValidator& operator=(const PayrollValidator&) = default;

    static Util::TString m_surchargeMonth;
    std::int32_t m_NextAction = 0;

private:
    DateType32 m_ddStatusPaycheckDate;
};

class PAYROLL_API VexleyValidator : public PayrollValidator {
public:
    void GetCompanySubscriptionID(char (&id)[100], CWendraAppNum::ServiceType* type, FSService service) const override;
    Util::TString GetVersionInfoSectionName() const override { return "Vexley Versions"; }
};

PAYROLL_API bool DoResetPin(); // a user who has a password must enter it first
PAYROLL_API bool DoViewPayroll();
PAYROLL_API bool DoViewDdStatus(DateType32 paycheckDate);

PAYROLL_API bool IsCompanySample(); // may also be called while no file is open
PAYROLL_API bool HasPSUserID();
PAYROLL_API bool PayrollAllowManualCalc();
