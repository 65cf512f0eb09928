#pragma once
// The installer of the compliance service and the payroll setup. Each of their file groups names the stage of the
// start-up at which it may be installed.
#include "api.h"
#include "host/corekit/tstring.h"
#include "host/wagecalc/installers.h"

class PAYROLL_API VXCPSInstaller final : public PayComponentUpdater {
public:
    // An empty `settingsFile` selects that of the compliance service.
    VXCPSInstaller(const Util::TString& dataFile, const Util::TString& settingsFile);

    void SetInstallMode(PayComponentStartType start) override; // adds the stages that this start allows
    bool InstallModeIsAllowed(const char* section) override;

    static bool hasCPSBeenStarted();
};
