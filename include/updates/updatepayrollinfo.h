#pragma once
// Getting payroll updates: the channels are downloaded, the tax table, forms and e-file component are installed, and
// one message tells the user how it went.
#include "api.h"
#include "host/hostbase/dates.h"
#include "service/servicelevel.h"

#include <cstdint>

// `install` installs packages that wait from a background download. `force` asks the service even if it was asked in
// the last two days. Null `services` means the company's own. Returns whether the channels are up to date, and with
// `install` always false; a tax table that could not be installed shows only in the message.
PAYROLL_API std::uint8_t UpdatePayrollInfo(std::uint8_t install, std::uint8_t force, std::uint8_t,
                                           ServiceList* services, std::uint8_t fromInstaller);
PAYROLL_API std::uint8_t UpdatePayrollInfoEx(FSService service);  // first announces that the service has changed
PAYROLL_API std::uint8_t UpdatePayrollInfoLundaDisk();            // only notifies the listeners; returns true
PAYROLL_API std::uint8_t UpdateTaxTableOnly(std::uint8_t silent); // installs what was downloaded already

// Records the installed edition of the payroll channel in the company file. Ignores the date and returns true.
PAYROLL_API bool SetPayrollUpdateDate(const DateType32& date);

PAYROLL_API bool DisplayTTInfo(); // opens the page about the tax table

// A developer's switch: the statuses of an update can be edited before its message is chosen.
PAYROLL_API bool AllowPayrollUpdateMessageTweak();
