#pragma once
// Marks what the next upload sends to the payroll service. Employees and payroll items have a send mark; a payroll
// transaction has an online state, an on-service flag and an ever-sent mark.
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

// Whether clearing a transaction also resets its ever-sent mark.
enum PayrollClearLevel : std::int32_t {
    ClearEverSent = 0,
    KeepEverSent = 1,
};

// --- one record that the user is editing; the caller saves it
PAYROLL_API bool PSShouldMarkToSend(PSServiceType services);
PAYROLL_API void PSMarkToSend(CAbstractEdListElement* element);
// Marks the employees and sent transactions that use a changed item; only this year's unless `allDates` is set.
PAYROLL_API bool PSMarkEmpAndTxForPayItem(CCPayItem& item, bool allDates);
PAYROLL_API void PSChangeServiceAccount(CAccnt& account); // before an edited account is saved

// --- all records, when a company joins or leaves the service. These return false if something could not be changed;
// the changes made until then are kept, except that a numbering is rolled back whole. A caller that has a host
// transaction open must roll it back itself.
bool MarkPayrollServiceItems(DateType32 from, bool clearAllItems, bool isEarlySignup = false,
                             PayrollClearLevel level = ClearEverSent);
// Covers the transactions from the start of the year of `from`, or of all years with `clearAll`. If `employee` is not
// null, it covers only those of that employee, and marks only those that were sent before.
bool MarkPayrollServiceTxs(DateType32 from, CPayrollEmployee* employee, bool clearAll, bool renumber,
                           PayrollClearLevel level);
bool ResetPayrollServiceTxInfo(DateType32 date); // undoes the marking of a first upload that failed

// --- one transaction, given by its main line; these return false if it is missing or locked by another user
bool MarkPayrollServiceTx(std::uint32_t line, TViewType view, bool renumber);
bool ClearPayrollServiceTx(std::uint32_t line, TViewType view, PayrollClearLevel level);

// --- support
// Discards the service's confirmations, if restrictions are suspended and the support key is held down.
PAYROLL_API void CheckForMod();
