#pragma once
// A company with active direct deposit, but neither the tax service nor the second paycheck-viewing service, sends
// its paychecks for direct deposit alone.
#include "api.h"
#include "host/corekit/tstring.h"

class PAYROLL_API DDSendHelper {
public:
    static bool IsDDSendAvailable();
    static bool IsFeatureEnableInTVQ(); // whether the experiment has this installation in it

    // Before the Send Center opens: marks employees and payroll items that have changed since the last such send.
    static void ForceMarkPayrollEntities();
    // After a payroll send; remembers when the first and the last one were.
    static void UpdateTimestampOnPayrollSend();
    static void TrackOperation(Util::TString operation, Util::TString parameters);
};
