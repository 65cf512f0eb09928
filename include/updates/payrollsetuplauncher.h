#pragma once
// Payroll setup is an interview in a library of its own (host/small/onboarder.h). The launcher prepares the company,
// runs the interview and acts on its result.
#include "api.h"
#include "host/corekit/tstring.h"
#include "host/wagecalc/installers.h"

// Returns when the interview has ended; a command that it returns runs later, from the message loop. `entryPoint` may
// be null. With `authorize`, the cloud bridge must accept the user first.
PAYROLL_API void DoPayrollSetup(const char* entryPoint, bool authorize);

// The checks and preparations before an interview; false stops it. Without `adminMode` the user needs the payroll
// permissions, and need not be the administrator.
PAYROLL_API bool PrePayrollSetup(bool adminMode);

// Installs the compliance files that are due at this kind of start and shows the result. Returns whether it succeeded.
PAYROLL_API bool UpdateCPS(PayComponentStartType start);

PAYROLL_API void ClosePayrollSetup(); // asks the interview's window to close, if it is open
PAYROLL_API bool IsModalUPSOpen();    // whether an interview is running
PAYROLL_API bool IsCPSOpen();         // always false

struct FTUPayrollTrackingHelper {
    static void logArgumentsDiagnostics(bool firstUse, const Util::TString& result, const Util::TString& message,
                                        const Util::TString& tracking);
    static void logArgumentsCloud(const Util::TString& name, const Util::TString& value);
};
