#include "sync/disburseadvice.h"

#include "host/hostbase/switches.h"

bool IsDisburseAdviceDisabled() {
    return KillSwitchHelper::getInstance().IsFeatureEnabled("Payroll", "DisableDisburseAdvice");
}
