#pragma once
// Pays a federal tax payment on the page of the EFTPS. A payment that its page has acknowledged is remembered until the
// library unloads; for that one the user is shown the confirmation instead of the page.
#include "api.h"

#include <cstdint>
#include <string>

class TransTag;
class VXWebBrowser;

class CEFTPSPayment {
public:
    // Returns S_OK if the page was opened, S_FALSE if it is open already or the payment has been sent, and otherwise
    // E_FAIL.
    std::int32_t Send(TransTag* payment);
};

PAYROLL_API std::uint8_t SendEFTPSPayment(TransTag* payment); // false if Send fails
PAYROLL_API bool ShouldEnableEFTPSPayment();                  // always false

std::int32_t OnEFTPSBrowserEvent(std::int32_t event, const std::string& text, VXWebBrowser* window);
