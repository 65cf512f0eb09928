#pragma once
// How paychecks are marked for the payroll service.

// After a support reset: the service's confirmations don't count any more. The company file keeps the same under
// "OnlinePayrollServiceInfoReset"; whoever changes one changes both.
namespace markingrules {
inline bool infoReset = false;
}
inline bool GetOnlinePayrollServiceInfoReset() { return markingrules::infoReset; }
inline void SetOnlinePayrollServiceInfoReset(bool reset) { markingrules::infoReset = reset; }
