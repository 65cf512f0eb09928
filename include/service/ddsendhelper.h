#pragma once
// A company with active direct deposit, but neither the tax service nor the second paycheck-viewing service, sends
// its paychecks for direct deposit alone.
#include "api.h"
#include "host/corekit/tstring.h"

class PAYROLL_API DDSendHelper {
public:
    static bool IsDDSendAvailable();
    static bool IsFeatureEnableInTVQ(); // whether this installation takes part in the experiment

    // Before the Send Center opens: marks employees and payroll items that have changed since the last such send.
    static void ForceMarkPayrollEntities();
    // Called after a payroll send; records the times of the first and the latest send.
    static void UpdateTimestampOnPayrollSend();
    static void TrackOperation(Util::TString operation, Util::TString parameters);
};
