#include "host/wagecalc/installers.h"

#include "host/corekit/inifile.h"
#include "host/corekit/log.h"
#include "host/corekit/settingstext.h"
#include "host/hostshell/delivery.h"
#include "host/hostshell/installfiles.h"
#include "host/small/statereset.h"
#include "host/wagecalc/taxtablefile.h"
#include "host/windows/paths.h"

namespace {

constexpr char payrollChannel[] = "Payroll";
constexpr char stagingFolder[] = "Components\\Payroll\\Staging";
constexpr char stagedTaxTable[] = "Components\\Payroll\\Staging\\TaxTable.ini";

// Returns nullopt unless the file is still the one that the publisher has signed.
std::optional<std::string> ReadStagedTable() {
    auto text = ReadWholeFile((AppFolder() + stagedTaxTable).c_str());
    if (text && !DeliveryService::HasDelivered(payrollChannel, {stagedTaxTable, *text})) return std::nullopt;
    return text;
}

std::uint32_t AnnouncedVersion() {
    const std::string statusFile = AppFolder() + "Components\\Payroll\\PAYSTAT.DAT";
    return _UtilGetPrivateProfileInt("Tax Table", "Version", 0, statusFile.c_str());
}

// Whether the installed file differs from the signed table of that version. The shipped table has no signed copy.
bool InstalledTableWasChanged(std::uint32_t version) {
    const auto text = ReadStagedTable();
    const auto table = text ? ParseTaxTable(*text) : std::nullopt;
    return table && table->version == version && ReadWholeFile((AppFolder() + installedTaxTable).c_str()) != text;
}

} // namespace

InstallerScript& GetInstallerScript() {
    static InstallerScript script;
    return script;
}

Util::TString GetDownloadStagingDir() { return AppFolder() + stagingFolder; }

// --- the tax table

VXPTaxComplianceInstaller* VXPTaxComplianceFactory::GetComplianceInstaller() { return new VXPTaxComplianceInstaller; }

bool VXPTaxComplianceInstaller::NewTaxComplianceFilesAvailable() const {
    const CTaxTable* const table = CTaxTable::GetTaxTable();
    const std::uint32_t announced = AnnouncedVersion();
    return (table ? table->GetVersion() : 0) != announced || InstalledTableWasChanged(announced);
}

std::int32_t VXPTaxComplianceInstaller::Install(bool, bool) {
    if (const auto scripted = GetInstallerScript().taxTableStatus) return *scripted;
    if (!NewTaxComplianceFilesAvailable()) return Installed;
    const InstallLock lock; // a package that another process installs changes both files that are read here
    const auto text = ReadStagedTable();
    auto table = text ? ParseTaxTable(*text) : std::nullopt;
    if (!table || table->version != AnnouncedVersion()) {
        Log::Error("The staged tax table is missing, changed, damaged or not of version %u", AnnouncedVersion());
        if (FAILED(DeliveryService::ResetChannel(payrollChannel))) Log::Error("The payroll channel could not be reset");
        return Failed;
    }
    if (const std::uint32_t error = PutInPlace(lock, {{installedTaxTable, *text}})) {
        Log::Error("The tax table could not be written: error %u", error);
        return Failed;
    }
    CTaxTable::Fill(std::move(*table));
    GetInstallerScript().installed.emplace_back("tax table");
    return Installed;
}

std::optional<std::uint32_t> TaxTableVersionOf(const std::string& package) {
    const auto text = DeliveryService::ReadPackedFile(package, payrollChannel, stagedTaxTable);
    const auto table = text ? ParseTaxTable(*text) : std::nullopt;
    return table ? std::optional(table->version) : std::nullopt;
}

// --- forms

bool HasNewVXFormsUpdate(bool, std::int16_t) { return GetInstallerScript().hasNewForms; }

std::int32_t DoVXFormsInstall(std::int16_t location, bool, bool) {
    GetInstallerScript().installed.push_back("forms " + std::to_string(location));
    return GetInstallerScript().formsResult;
}

bool CheckPayrollChannelDownloadMismatch(bool& federal, bool& viewer, bool& state, bool stateWanted) {
    const InstallerScript& script = GetInstallerScript();
    const bool stateMismatch = stateWanted && script.stateMismatch;
    federal = federal || script.federalMismatch;
    viewer = viewer || script.viewerMismatch;
    state = state || stateMismatch;
    return script.federalMismatch || script.viewerMismatch || stateMismatch;
}

// --- setup components

void PayComponentUpdater::CreateFileGroups() {
    m_groups.clear();
    m_status = NothingToInstall;
    if (FileAttributes(m_dataFile.c_str()) == noAttributes) {
        if (GetLastError() != ErrorFileNotFound && GetLastError() != ErrorPathNotFound) m_status = Failed;
        return;
    }
    const auto text = ReadWholeFile(m_dataFile.c_str());
    if (!text) m_status = Failed;
    const SettingsText file(text.value_or(""));
    for (const std::string_view section : file.Sections()) m_groups.emplace_back(section);
}

void PayComponentUpdater::Update() {
    for (const std::string& group : m_groups) {
        if (!InstallModeIsAllowed(group.c_str())) continue;
        GetInstallerScript().installed.push_back(group);
        m_status = Updated;
    }
}

const StateReset stateReset([] { GetInstallerScript() = {}; });
