#pragma once
// Enrolment in direct deposit and the tax service: how far the company is with it.
#include "api.h"
#include "host/hostbase/notify.h"
#include "host/hostbase/payloads.h"

#include <cstdint>

PAYROLL_API std::uint8_t IsDirectDepositActive(std::uint8_t acceptApplied); // or applied for, when that will do
PAYROLL_API std::uint8_t IsDirectDepositApplied();                          // on its own, without the tax service
PAYROLL_API std::uint8_t IsDD4VActive();                                    // direct deposit for vendors
PAYROLL_API std::uint8_t IsDD4VOffered();
PAYROLL_API std::uint8_t IsDD4VPayBillsActive();
PAYROLL_API bool IsActiveEFileAndPay();
PAYROLL_API std::int32_t IsActiveAccountantUser();
PAYROLL_API std::int32_t IsAccountantUser();

// Forgets the company's service record. For the program, after a company file was closed.
PAYROLL_API void CleanUpServiceObjects();

// Lets the offer of the service appear again once the state of a service has changed. There is at most one.
class PAYROLL_API CNotifyFlexSubsSvcStatusChangeHandler : public CNotify<CNotifyFlexSubsSvcStatusChange> {
public:
    static void Create();
    static void Delete();
    void OnNotify(const CNotifyFlexSubsSvcStatusChange* change) override;
};

PAYROLL_API std::uint8_t HasEverAddedVendorBankInfo();
PAYROLL_API void HandleAdminPasswordReset(); // for the program, after the administrator's password was reset
// The users' keys for a new PIN become invalid: all that are stored, or those of the company's present users.
void ClearPinResetKeys(bool fromQuery);
