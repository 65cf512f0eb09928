#pragma once
// The company's enrolment status for direct deposit and the tax service.
#include "api.h"
#include "host/hostbase/notify.h"
#include "host/hostbase/payloads.h"

#include <cstdint>

PAYROLL_API std::uint8_t IsDirectDepositActive(std::uint8_t acceptApplied); // optionally also if applied for
PAYROLL_API std::uint8_t IsDirectDepositApplied();                          // on its own, without the tax service
PAYROLL_API std::uint8_t IsDD4VActive();                                    // direct deposit for vendors
PAYROLL_API std::uint8_t IsDD4VOffered();
PAYROLL_API std::uint8_t IsDD4VPayBillsActive();
PAYROLL_API bool IsActiveEFileAndPay();
PAYROLL_API std::int32_t IsActiveAccountantUser();
PAYROLL_API std::int32_t IsAccountantUser();

// Clears the cached service record. The host calls this after closing a company file.
PAYROLL_API void CleanUpServiceObjects();

// Re-enables the service offer after a service's status has changed. There is at most one instance.
class PAYROLL_API CNotifyFlexSubsSvcStatusChangeHandler : public CNotify<CNotifyFlexSubsSvcStatusChange> {
public:
    static void Create();
    static void Delete();
    void OnNotify(const CNotifyFlexSubsSvcStatusChange* change) override;
};

PAYROLL_API std::uint8_t HasEverAddedVendorBankInfo();
PAYROLL_API void HandleAdminPasswordReset(); // called after the administrator's password was reset
// Clears the PIN reset keys: all stored ones if `fromQuery` is set, else those of the company's current users.
void ClearPinResetKeys(bool fromQuery);
