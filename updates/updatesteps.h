#pragma once
// The steps that the update by download, the update disk and payroll setup have in common.
#include "host/hostshell/permissions.h"
#include "host/small/editioninfo.h"
#include "host/wagecalc/filepayupdate.h"
#include "service/validate.h"

inline bool UserMayUpdate() { return FeaturePermissionAvailable(ProgramFeature::PayrollSetup, 1, true); }

inline bool IsSimplePayrollEdition() { return CActiveSKU().GetDetails().HasFeature("NUN_Corvane"); }

inline void InstallNewEFileComponent() {
    if (HasNewFilePayUpdate(true)) DoFilePayUpdate(true, false);
}

// Shows the message that ends an update, and runs the action that follows from the user's choice.
inline void ShowUpdateResult(PayrollValidator& validator, bool force) {
    if (validator.DisplayUpdateResult(force)) validator.DoNextAction();
}
