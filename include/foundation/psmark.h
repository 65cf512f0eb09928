#pragma once
// What the next upload to the payroll service carries. Employees and payroll items have a send mark; a payroll
// transaction has an online state, an on-service flag and remembers whether it was ever sent.
#include "api.h"
#include "host/hostbase/dates.h"
#include "host/hostbase/enums.h"
#include "host/journalengine/views.h"
#include "service/fsfeatures.h"

#include <cstdint>
#include <set>

class CAbstractEdListElement;
class CAccnt;
class CCPayItem;
class CLogFile;
class CPayrollEmployee;
class OEPayrollTxMod;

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

// --- paychecks that wait
PAYROLL_API bool ExistPaychecksToSend();
PAYROLL_API void EmployeesThatHavePaychecksToSend(std::set<std::int32_t>& employees); // adds record numbers
PAYROLL_API bool ExistPendingPaychecks();
PAYROLL_API bool PromptPendingPaychecks(); // true = the user chose to update

// --- what the service needs in the company file
void CreatePayrollServiceVendor(); // the service's own name

// Further tests for the taxes that are made.
enum CreateStateTaxesType : std::int32_t {
    AllStateTaxes = 0,
    AcceptedStateTaxes = 1, // only laws that the tax table accepts
};
// The payroll items for a state's taxes, of the types in the list, ended by -1. Answers how many were missing; only
// with `create` they are made.
PAYROLL_API std::int16_t CreateStateTaxes(CLogFile* log, PayItemTypeType* types, VxEnumerations::StateType state,
                                          bool create, CreateStateTaxesType mode);

// --- exchange
bool PSIsTxFromService(const OEPayrollTxMod* transaction);
PAYROLL_API bool PSSendUpdateRequestOnly(bool quiet, bool longTimeout, bool disasterRecovery);
// Forgets what the service has confirmed, for a support agent who holds the support key.
PAYROLL_API void CheckForMod();
