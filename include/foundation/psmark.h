#pragma once
// What the next upload to the payroll service carries. Employees and payroll items have a send mark; a payroll
// transaction has an online state, an on-service flag and remembers whether it was ever sent.
#include "api.h"
#include "host/hostbase/dates.h"
#include "host/hostbase/enums.h"
#include "host/journalengine/views.h"
#include "service/fsfeatures.h"

#include <cstdint>

class CAbstractEdListElement;
class CAccnt;
class CCPayItem;
class CPayrollEmployee;

// What clearing takes away.
enum PayrollClearLevel : std::int32_t {
    ClearEverSent = 0, // also that a transaction was ever sent
    KeepEverSent = 1,
};

// --- one record that the user changes; its caller saves it
PAYROLL_API bool PSShouldMarkToSend(PSServiceType services);
PAYROLL_API void PSMarkToSend(CAbstractEdListElement* element);
// The employees and sent transactions that use a payroll item, after it was changed; this year's unless `allDates`.
PAYROLL_API bool PSMarkEmpAndTxForPayItem(CCPayItem& item, bool allDates);
PAYROLL_API void PSChangeServiceAccount(CAccnt& account); // before an edited account is saved

// --- everything, when a company joins or leaves the service. False = something could not be changed; what was done
// stays done.
bool MarkPayrollServiceItems(DateType32 from, bool clearAllItems, bool isEarlySignup = false,
                             PayrollClearLevel level = ClearEverSent);
// From the beginning of the year; of one employee when one is given.
bool MarkPayrollServiceTxs(DateType32 from, CPayrollEmployee* employee, bool clearAll, bool renumber,
                           PayrollClearLevel level);
bool ResetPayrollServiceTxInfo(DateType32 date); // takes back a first upload that failed

// --- one transaction, by its own line; false = missing, or in use elsewhere
bool MarkPayrollServiceTx(std::uint32_t line, TViewType view, bool renumber);
bool ClearPayrollServiceTx(std::uint32_t line, TViewType view, PayrollClearLevel level);

// --- support
// Forgets what the service has confirmed, for a support agent who holds the support key.
PAYROLL_API void CheckForMod();
