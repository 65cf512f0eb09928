#pragma once
// The steps that the update by download, the update disk and payroll setup have in common.
#include "host/hostshell/permissions.h"
#include "host/small/editioninfo.h"
#include "host/wagecalc/filepayupdate.h"
#include "host/wagecalc/installers.h"
#include "service/validate.h"

#include <memory>

inline bool UserMayUpdate() { return FeaturePermissionAvailable(ProgramFeature::PayrollSetup, 1, true); }

inline bool IsSimplePayrollEdition() { return CActiveSKU().GetDetails().HasFeature("NUN_Corvane"); }

// Installs the tax table that has been downloaded. The validator keeps the outcome for ShowUpdateResult.
inline bool InstallDownloadedTable(PayrollValidator& validator, bool silent, bool fromInstaller) {
    const std::unique_ptr<VXPTaxComplianceInstaller> installer(VXPTaxComplianceFactory::GetComplianceInstaller());
    return validator.InstallTaxTable(silent, fromInstaller, *installer);
}

// Returns a negative status if there is a new component that could not be installed.
inline std::int32_t InstallNewEFileComponent() { return HasNewFilePayUpdate(true) ? DoFilePayUpdate(true, false) : 0; }

// Shows the message that ends an update, and runs the action that follows it.
inline void ShowUpdateResult(PayrollValidator& validator, bool force) {
    if (validator.DisplayUpdateResult(force)) validator.DoNextAction();
}
