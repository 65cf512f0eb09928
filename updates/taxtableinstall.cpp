#include "updates/taxtableinstall.h"

#include "host/corekit/log.h"
#include "host/hostshell/permissions.h"
#include "host/small/statereset.h"
#include "host/wagecalc/installers.h"
#include "host/wagecalc/taxtable.h"
#include "resources/texts/updateresults.h"
#include "service/payrollstatus.h"
#include "service/putils.h"
#include "service/servicestates.h"
#include "service/serviceutils.h"
#include "service/validate.h"
#include "updates/payrollsetupinstaller.h"

#include <cstring>
#include <memory>
#include <string>
#include <utility>

namespace {

using Installer = std::unique_ptr<VXPTaxComplianceInstaller>;

DateType32 lastDateWarnedOf;

TTValidationStatus StatusOf(std::int32_t bits) {
    if (bits & CTaxTable::TooOld) return TTSTAT_TABLE_OLDPAYCHK;
    if (!(bits & CTaxTable::Usable)) return TTSTAT_TABLE_OUTOFDATE;
    if (bits & CTaxTable::InGracePeriod) return TTSTAT_TABLE_ONGRACE;
    return bits & CTaxTable::Current ? TTSTAT_TABLE_OK : TTSTAT_TABLE_OUTOFDATE;
}

std::int32_t InstallComponent(const Util::TString& dataFile, const Util::TString& settingsFile,
                              PayComponentStartType start) {
    VXCPSInstaller installer(dataFile, settingsFile);
    installer.SetInstallMode(start);
    installer.CreateFileGroups();
    installer.Update();
    return installer.GetStatus();
}

} // namespace

// --- installing

bool IsNewTaxTableNeeded() { return false; }

bool InstallTaxTable(bool silent) {
    const Installer installer(VXPTaxComplianceFactory::GetComplianceInstaller());
    return VexleyValidator().InstallTaxTable(silent, false, *installer);
}

bool PayrollValidator::InstallTaxTable(bool, bool fromInstaller, VXPTaxComplianceInstaller& installer) {
    m_NewTaxComplianceFiles = installer.NewTaxComplianceFilesAvailable();
    const std::int32_t status = installer.Install(fromInstaller, false);
    const bool sound =
        status == VXPTaxComplianceInstaller::Installed || status == VXPTaxComplianceInstaller::NothingWrong;
    m_TTValidationStatus = sound && ValidateTaxTableVersion() ? TTSTAT_UPDATED : TTSTAT_ERROR;
    return status == VXPTaxComplianceInstaller::Installed;
}

void PayrollValidator::GetTTValidationStatus(bool& newFiles) {
    newFiles = Installer(VXPTaxComplianceFactory::GetComplianceInstaller())->NewTaxComplianceFilesAvailable();
    if (!newFiles) m_TTValidationStatus = TTSTAT_UPTODATE;
    m_ChannelStatus = newFiles ? CHANSTAT_TTAVAIL : CHANSTAT_NONE;
}

bool PayrollValidator::IsNewTaxTable() {
    bool newFiles = false;
    GetTTValidationStatus(newFiles);
    return newFiles;
}

bool PayrollValidator::DoVXFormsUpdate() {
    const bool stateForms = IsStateFormsAvailable();
    DoVXFormsInstall(FormsOfProgram, stateForms, false);
    const std::int32_t result = DoVXFormsInstall(FormsOfDownload, stateForms, false);
    if (result == FormsViewerLoaded) Log::Trace("VX-Forms: Install aborted due to Viewer being loaded.");
    else if (result == FormsInstalled || result == FormsUnchanged) m_VXFormsValidationStatus = VXFSTAT_UPDATED;
    else m_VXFormsValidationStatus = VXFSTAT_ERROR;
    return false;
}

// What came with a patch is installed first, but only the downloads count for the result.
bool PayrollValidator::InstallCpsTaxFiles(PayComponentStartType start) {
    const Util::TString patch = GetPayrollChannelPath() + "PATCHSTAGING";
    const Util::TString setupSettings = GetPayrollChannelPath() + "SETUP\\UPS.INI";
    InstallComponent(patch + "\\CPS.DAT", "", start);
    const std::int32_t compliance = InstallComponent(GetDownloadStagingDir() + "\\CPS.DAT", "", start);
    InstallComponent(patch + "\\UPS.DAT", setupSettings, start);
    const std::int32_t setup = InstallComponent(GetDownloadStagingDir() + "\\UPS.DAT", setupSettings, start);
    const bool failed = compliance == PayComponentUpdater::Failed || setup == PayComponentUpdater::Failed;
    m_CPSValidationStatus = failed ? CPSPTE_STAT_ERROR : CPSPTE_STAT_UPDATED;
    return !failed;
}

// --- versions

std::uint32_t PayrollValidator::GetCurrentTaxTableVersion(char* text) const {
    const CTaxTable* const table = CTaxTable::GetTaxTable(false);
    const std::uint32_t version = table ? table->GetVersion() : 0;
    if (text) std::strcpy(text, version == 0 ? "" : std::to_string(version).c_str());
    return version;
}

bool PayrollValidator::ValidateTaxTableVersion() {
    std::int32_t announced = 0;
    PayrollStatus::GetPaystatValue(GetTaxTableSectionName(), "Version", announced);
    if (std::cmp_equal(GetCurrentTaxTableVersion(nullptr), announced)) return true;
    m_ChannelStatus = CHANSTAT_TTAVAIL;
    return false;
}

bool PayrollValidator::GetProductVersionInfo(std::int32_t number, Util::TString& first, Util::TString& second,
                                             Util::TString& third, Util::TString& fourth, Util::TString& fifth) const {
    Util::TString record;
    if (!PayrollStatus::GetPaystatString(GetVersionInfoSectionName(), "Version" + std::to_string(number), record))
        return false;
    std::int32_t index = 0;
    for (Util::TString* field : {&first, &second, &third, &fourth, &fifth})
        GetDelimitedField(record, index++, ',', *field, false);
    return true;
}

// --- the date of a paycheck

bool VexleyValidator::ValidateTaxTable(DateType32 date, bool& usable, bool setStatus, bool strict) {
    usable = true;
    const CTaxTable* const table = CTaxTable::GetTaxTable();
    if (!table) return true;
    const std::int32_t bits = table->GetTaxTableStatus(date);
    const bool valid = (bits & CTaxTable::Usable) && (bits & (CTaxTable::Current | CTaxTable::InGracePeriod));
    if ((bits & CTaxTable::TooOld) && strict) usable = false;
    else if (TaxServiceIsActive()) usable = valid;
    if (setStatus) m_TTValidationStatus = StatusOf(bits);
    return valid;
}

bool VexleyValidator::DisplayValidationResult(MessageReturnTag& answer) {
    if (m_TTValidationStatus == TTSTAT_TABLE_OLDPAYCHK) WarnMsgO({HERE}, text::PaycheckBeforeTaxTable);
    if (m_TTValidationStatus == TTSTAT_TABLE_ONGRACE) WarnMsgO({HERE}, text::TaxTableExpiresSoon);
    if (m_TTValidationStatus == TTSTAT_TABLE_OUTOFDATE) WarnMsgO({HERE}, text::TaxTableOutOfDate);
    answer = 0;
    return true;
}

bool ValidatePaycheckDate(bool& usable, bool show, DateType32 date, MessageReturnTag& answer, bool strict) {
    VexleyValidator validator;
    usable = true;
    if (validator.IsFileSample() || !ApproveLaunchFeature(ProgramFeature::Payroll, 0, false).ApproveAll().Succeeded())
        return true;
    if (!CTaxTable::GetTaxTable(show)) return true;
    validator.ValidateTaxTable(date, usable, true, strict);
    if (!show || (usable && date == lastDateWarnedOf)) return true;
    lastDateWarnedOf = date;
    return validator.DisplayValidationResult(answer) || validator.DoNextAction();
}

const StateReset stateReset([] { lastDateWarnedOf = NullDate; });
